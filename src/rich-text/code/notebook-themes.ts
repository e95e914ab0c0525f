/*
 * Builds a light and a dark shiki theme from one table of colours, so that both cover the same
 * scopes.
 */
import type { ThemeRegistration } from "shiki/core";

type Colours = [scopes: string[], light: string, dark: string];

/**
 * A scope also covers the longer ones beneath it: "keyword.control" takes in
 * "keyword.control.flow". Of the operators only the logical ones are listed, so
 * "keyword.operator.arithmetic" keeps the plain foreground.
 */
const KEYWORDS = [
  "keyword.control",
  "keyword.other",
  "keyword.operator.logical",
  "storage.type",
  "storage.modifier",
];

/** As people know their notebooks. */
const COLOURS: Colours[] = [
  [["comment", "punctuation.definition.comment"], "#408080", "#6e9b9b"],
  [KEYWORDS, "#008000", "#7ee787"],
  [["support.function.builtin", "support.type", "support.class"], "#008000", "#7ee787"],
  [["constant.language"], "#8888ff", "#a5b4ff"],
  [["constant.numeric", "constant.character.escape"], "#008800", "#8fe9a0"],
  [["string", "punctuation.definition.string"], "#ba2121", "#ff9492"],
  [["string.regexp", "constant.regexp"], "#bb6688", "#e59bb8"],
  [["entity.name.function", "entity.name.type", "entity.name.class"], "#0000ff", "#79c0ff"],
  [["entity.name.function.decorator", "meta.decorator", "punctuation.decorator"], "#aa22ff", "#d2a8ff"],
  [["entity.name.tag"], "#117700", "#7ee787"],
  [["entity.other.attribute-name"], "#0000cc", "#79c0ff"],
  [["invalid", "invalid.illegal"], "#ff0000", "#ff7b72"],
];

/**
 * The worker's THEMES refers to both by these names. They are built while the module loads, so
 * COLOURS must stand above them.
 */
export const NOTEBOOK_LIGHT = theme("jupyter-light", "light", "#000000", "#ffffff");
export const NOTEBOOK_DARK = theme("jupyter-dark", "dark", "#d4d4d4", "#0d1117");

function theme(name: string, type: "light" | "dark", fg: string, bg: string): ThemeRegistration {
  const settings = COLOURS.map(([scope, light, dark]) => ({
    scope,
    settings: { foreground: type === "light" ? light : dark },
  }));
  // The entry without a scope is the default for what no other rule matches: in the light theme a
  // string gets #ba2121, unmatched text #000000.
  return { name, type, fg, bg, settings: [{ settings: { foreground: fg, background: bg } }, ...settings] };
}
