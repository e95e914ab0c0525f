/** What the pages and the thread that colours their code say to each other. */
import type { LanguageRegistration } from "shiki/core";

export type CodeColorScheme = "light" | "dark" | "jupyter-light" | "jupyter-dark";

export interface CodeToken {
  content: string;
  /** Absent for plain text. */
  color?: string;
}
export type CodeLineTokens = CodeToken[];

export type ToColourer =
  | { say: "grammar"; language: string; grammar: LanguageRegistration[] }
  /** A new text, or one whose lines are others from `start` on. */
  | {
      say: "lines";
      text: number;
      version: number;
      language: string;
      scheme: CodeColorScheme;
      start: number;
      lines: string[];
      /** Somebody looks at the lines before this one. */
      wanted: number;
    }
  | { say: "want"; text: number; wanted: number }
  | { say: "end"; text: number };

export interface FromColourer {
  text: number;
  version: number;
  start: number;
  tokens: CodeLineTokens[];
}
