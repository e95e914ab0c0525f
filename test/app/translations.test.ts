/*
 * Holds the tables of both languages against each other, against the source of the screens and
 * against the failure codes of the service. The tables are flattened once into maps with keys such
 * as `agent:chat.send`, and most of the tests read those. What the screens ask for is found by
 * parsing their source: each request becomes a set of patterns, of which one has to fit a known
 * key. Nothing is rendered, so a key that only comes about at run time is matched by its fixed
 * parts.
 */
import { globSync, readFileSync } from "node:fs";
import { type ESTree, parseSync, Visitor } from "vite";
import { expect, test } from "vitest";
import { gatherTexts, tables } from "#app/translations/tables.ts";
import type { Texts } from "#ui/locale-bundle.ts";

/** What a text depends on is the screen's business, so these hold by design. */
const PLACEHOLDERS_IN_ENGLISH_ONLY = ["refine:curds.filter.filter"];
/** Words that only some plug-ins need. Those that are here now don't. */
const SAID_BY_PLUGINS_TO_COME = ["versionTooOld", "versionDetail", "viewerUnavailable"];
/**
 * i18next chooses the ending by the count, so code asks for the key without it. It is cut off
 * wherever keys are compared with code or with Chinese.
 */
const PLURAL = /_(one|other|plural)$/;

const texts = { en: flatten(tables.en), cn: flatten(tables.cn) };

test("both languages have the same texts with the same gaps to fill", () => {
  expect(facts(texts.cn)).toEqual(facts(texts.en));

  // Reduces each text to its key and the sorted names of its gaps, so "{{total}}, {{done}}" and
  // "{{done}} / {{total}}" both give "done,total" and word order is free.
  function facts(table: Map<string, string>) {
    const entries = [...table].map(([key, text]) => {
      const gaps = PLACEHOLDERS_IN_ENGLISH_ONLY.includes(key) ? [] : [...text.matchAll(/\{\{(\w+)\}\}/g)];
      return [key.replace(PLURAL, ""), [...new Set(gaps.map(([, name]) => name))].sort().join()];
    });
    // Plural forms fall together under one key, and the last one counts. Sorting compares
    // "key,gaps" as text, so a form without a gap, "n,", comes before "n,count", and the one with
    // the gap wins.
    return Object.fromEntries(entries.sort());
  }
});

test("each text is in its own language, and only English tells one from many", () => {
  const chinese = /\p{Script=Han}/u;
  for (const [key, text] of texts.en) {
    // The second argument names the key when the check fails.
    expect(text.trim(), key).not.toBe("");
    expect(text, key).not.toMatch(chinese);
    if (key.endsWith("_one")) expect(texts.en.has(key.replace(PLURAL, "_other")), key).toBe(true);
  }
  for (const [key, text] of texts.cn) {
    expect(key).not.toMatch(PLURAL);
    // A Chinese sentence that was forgotten is a long one without a Chinese letter.
    if (text.replace(/\{\{\w+\}\}/g, "").length > 24) expect(text, key).toMatch(chinese);
  }
});

test("every text that a screen asks for exists", () => {
  const known = [...texts.en.keys()].map((key) => key.replace(PLURAL, ""));
  // Each request is a list of patterns, any of which will do. If none fits, the last word before
  // the closing `$` is taken from the pattern and looked up among the exceptions.
  const missing = globSync("src/**/*.{ts,tsx}").flatMap((file) =>
    askedFor(file)
      .filter((keys) => !keys.some((key) => known.some((each) => key.test(each))))
      .filter(
        (keys) =>
          !keys.some(({ source }) => SAID_BY_PLUGINS_TO_COME.includes(/\w+(?=\$$)/.exec(source)?.[0] ?? "")),
      )
      .map((keys) => `${file}: ${keys.join(" or ")}`),
  );
  expect(missing).toEqual([]);
});

test("the service has no failure that pages have no words for", () => {
  // Reads what follows `code: ` up to a comma or the end of the line and takes each quoted name
  // with an underscore in it, so a condition with two codes gives both.
  const codes = globSync("src/{server,harness}/**/*.ts").flatMap((file) =>
    [...readFileSync(file, "utf8").matchAll(/\bcode: ([^,\n]*)/g)].flatMap(([, code = ""]) =>
      [...code.matchAll(/"([a-z]+(?:_[a-z]+)+)"/g)].map(([, name]) => `failures:${name}`),
    ),
  );
  // Without this the test would also pass if the pattern or the folders no longer found anything.
  expect(codes.length).toBeGreaterThan(40);
  expect(codes.filter((code) => !texts.en.has(code))).toEqual([]);
});

test("several folders fill one namespace, but a text told twice is a fault", () => {
  const bundle = (en: Texts) => ({ ns: "agent", en, cn: {} });
  const composer = bundle({ chat: { send: "Send" } });
  expect(gatherTexts([composer, bundle({ chat: { stop: "Stop" } })]).en).toEqual({
    agent: { chat: { send: "Send", stop: "Stop" } },
  });
  // The first repeats a text, the second puts a text where there is a group already. Both must
  // fail, even though the first says the very same words.
  for (const again of [{ chat: { send: "Send" } }, { chat: "Chat" }])
    expect(() => gatherTexts([composer, bundle(again)])).toThrow(/agent:chat(\.send)? is told twice/);
});

/**
 * The keys that a screen hands to `t`, and those that it keeps in a table for that. What the screen fills in stands for
 * anything. Each may be in any of the namespaces that the screen reads.
 */
function askedFor(file: string): RegExp[][] {
  const source = readFileSync(file, "utf8");
  if (!source.includes("useTranslation(")) return [];
  // Filled during the same walk that collects the requests, so `useTranslation` has to stand
  // before the calls of `t` in the file. With no namespace a request has no pattern and is
  // reported as missing.
  const namespaces = new Set<string>();
  const asked: RegExp[][] = [];
  const ask = (pattern: string) =>
    asked.push(
      pattern.includes(":")
        ? [new RegExp(`^${pattern}$`)]
        : [...namespaces].map((namespace) => new RegExp(`^${namespace}:${pattern}$`)),
    );
  const { program } = parseSync(file, source);
  new Visitor({
    CallExpression({ callee, arguments: [first] }) {
      if (callee.type !== "Identifier" || !first) return;
      if (callee.name === "useTranslation") {
        // Any other is that of the plug-in on screen.
        namespaces.add(first.type === "Literal" ? String(first.value) : "plugin-[^:]+");
      } else if (callee.name === "t") {
        for (const pattern of patterns(first)) ask(pattern);
      }
    },
  }).visit(program);
  // A namespace that is itself a pattern, as for plug-ins, has no table and adds no groups.
  const groups = [...namespaces].flatMap((name) => Object.keys(tables.en[name] ?? {}));
  // With a group `chat`, the literal "chat.send" counts as a key, while a plain word without a dot
  // doesn't.
  const isKept = new RegExp(`^(${groups.join("|")})(\\.\\w+)+$`);
  new Visitor({
    Property({ value }) {
      // It may be the first half of several.
      if (value.type === "Literal" && isKept.test(String(value.value))) ask(`${exactly(value.value)}.*`);
    },
  }).visit(program);
  return asked;
}

/** The texts that an expression can come out as. */
function patterns(expression: ESTree.Node): string[] {
  switch (expression.type) {
    case "Literal":
      return [exactly(expression.value)];
    case "TemplateLiteral":
      // What is filled in must be at least one character: `state.${name}.title` becomes
      // `state\..+\.title`.
      return [expression.quasis.map(({ value }) => exactly(value.cooked)).join(".+")];
    case "ConditionalExpression":
      return [...patterns(expression.consequent), ...patterns(expression.alternate)];
    // A variable or a call gives no pattern here; keys kept in a table are found by the walk over
    // properties instead.
    default:
      return [];
  }
}

/**
 * Escapes the signs that mean something in a pattern, so the dot in a key stands for a dot only.
 */
function exactly(text: unknown): string {
  return String(text).replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}

function flatten(table: Texts): Map<string, string> {
  const found = new Map<string, string>();
  for (const [namespace, inner] of Object.entries(table)) collect(inner, `${namespace}:`);
  return found;

  // Goes down until it meets a text. Right after the namespace no dot is added, so `agent:` and
  // `chat` give `agent:chat`, and `send` below it gives `agent:chat.send`.
  function collect(entry: string | Texts, key: string) {
    if (typeof entry === "string") found.set(key, entry);
    else
      for (const [name, inner] of Object.entries(entry))
        collect(inner, key.endsWith(":") ? key + name : `${key}.${name}`);
  }
}
