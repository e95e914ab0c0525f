/*
 * Finds the highlighting rules for a language name and loads them on demand. The table holds
 * functions around dynamic imports, so a grammar is fetched only once loadGrammar has picked its
 * entry. Names are matched exactly, capitals included; useLineTokens therefore lowers them first.
 */
import type { LanguageRegistration } from "shiki/core";

type Grammar = () => Promise<{ default: LanguageRegistration[] }>;

/**
 * These have names because more than one key below points to each of them.
 */
const bash: Grammar = () => import("shiki/langs/bash.mjs");
const cpp: Grammar = () => import("shiki/langs/cpp.mjs");
const javascript: Grammar = () => import("shiki/langs/javascript.mjs");
const make: Grammar = () => import("shiki/langs/make.mjs");
const markdown: Grammar = () => import("shiki/langs/markdown.mjs");
const python: Grammar = () => import("shiki/langs/python.mjs");
const rust: Grammar = () => import("shiki/langs/rust.mjs");
const typescript: Grammar = () => import("shiki/langs/typescript.mjs");
const yaml: Grammar = () => import("shiki/langs/yaml.mjs");

/** By the names that people write behind a fence; everything else is plain text. */
const LANGUAGE_GRAMMARS: Record<string, Grammar> = {
  typescript,
  ts: typescript,
  javascript,
  js: javascript,
  jsx: () => import("shiki/langs/jsx.mjs"),
  tsx: () => import("shiki/langs/tsx.mjs"),
  json: () => import("shiki/langs/json.mjs"),
  log: () => import("shiki/langs/log.mjs"),
  bash,
  sh: bash,
  shell: bash,
  shellscript: bash,
  zsh: bash,
  diff: () => import("shiki/langs/diff.mjs"),
  toml: () => import("shiki/langs/toml.mjs"),
  ini: () => import("shiki/langs/ini.mjs"),
  dockerfile: () => import("shiki/langs/dockerfile.mjs"),
  make,
  makefile: make,
  go: () => import("shiki/langs/go.mjs"),
  rust,
  rs: rust,
  c: () => import("shiki/langs/c.mjs"),
  cpp,
  "c++": cpp,
  css: () => import("shiki/langs/css.mjs"),
  html: () => import("shiki/langs/html.mjs"),
  python,
  py: python,
  java: () => import("shiki/langs/java.mjs"),
  sql: () => import("shiki/langs/sql.mjs"),
  yaml,
  yml: yaml,
  markdown,
  md: markdown,
  xml: () => import("shiki/langs/xml.mjs"),
};

/** Answers nothing for text without a language that we know. */
export async function loadGrammar(language: string): Promise<LanguageRegistration[] | undefined> {
  // The name can be any text, so only the table's own keys count. For "constructor" a bare lookup
  // would find the function inherited from Object and call it as a loader; hasOwn answers false.
  const load = Object.hasOwn(LANGUAGE_GRAMMARS, language) && LANGUAGE_GRAMMARS[language];
  // On undefined, teach answers false and the lines never go to the thread. A failed import
  // rejects instead.
  return load ? (await load()).default : undefined;
}
