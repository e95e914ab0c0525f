/** What people and the program write in prompts beyond Markdown: commands, mentioned files, notes for the agent. */
import type { MarkdownIt, StateCore, Token } from "markdown-it";

export interface MarkdownFeatures {
  slashCommand?: boolean;
  atFile?: boolean;
  contextInfo?: boolean;
}

interface AppToken {
  type: string;
  /** Without this character in it a text isn't searched. */
  trigger: string;
  /** Finds what goes before the token, its content and, if it has one, its label. */
  pattern: RegExp;
}

/** In the order in which they are looked for: a note may hold what looks like the others. */
const APP_TOKENS: Record<keyof MarkdownFeatures, AppToken> = {
  contextInfo: {
    type: "context_info",
    trigger: "<",
    pattern: /(^|\s)(<system-reminder aria-label="([^"]*)">.*?<\/system-reminder>)/g,
  },
  atFile: {
    type: "at_file",
    trigger: "@",
    pattern: /(^|\s)@([A-Za-z0-9._~/-]+(?:#L\d+)?)(?=\s|$)/g,
  },
  slashCommand: {
    type: "slash_command",
    trigger: "/",
    pattern: /(^|\s)\/([A-Za-z0-9][\w-]*(?::[\w-]+)*)(?=\s|$)/g,
  },
};

export function addAppTokens(parser: MarkdownIt, features: MarkdownFeatures): void {
  let previous = "inline";
  for (const [feature, token] of Object.entries(APP_TOKENS)) {
    if (!features[feature as keyof MarkdownFeatures]) continue;
    parser.core.ruler.after(previous, token.type, (state) => splitTexts(state, token));
    previous = token.type;
  }
}

function splitTexts(state: StateCore, { type, trigger, pattern }: AppToken): void {
  for (const block of state.tokens) {
    if (block.type !== "inline" || !block.content.includes(trigger)) continue;
    block.children = (block.children ?? []).flatMap((child) => {
      if (child.type !== "text") return [child];
      const pieces: Token[] = [];
      const add = (kind: string, content: string, label?: string) => {
        const piece = new state.Token(kind, "", 0);
        Object.assign(piece, { content, level: child.level, meta: label === undefined ? null : { label } });
        pieces.push(piece);
      };
      let end = 0;
      for (const match of child.content.matchAll(pattern)) {
        const [whole, before = "", content = "", label] = match;
        const text = child.content.slice(end, match.index) + before;
        if (text) add("text", text);
        add(type, content, label);
        end = match.index + whole.length;
      }
      if (end === 0) return [child];
      if (end < child.content.length) add("text", child.content.slice(end));
      return pieces;
    });
  }
}

const FOOTNOTE_REFERENCE = /\[\^([^\] \n]+)\]/y;

export function addFootnoteReferences(parser: MarkdownIt): void {
  parser.inline.ruler.after("escape", "footnote_ref", (state, silent) => {
    FOOTNOTE_REFERENCE.lastIndex = state.pos;
    const match = FOOTNOTE_REFERENCE.exec(state.src);
    if (!match) return false;
    if (!silent) state.push("footnote_ref", "", 0).meta = { label: match[1] };
    state.pos += match[0].length;
    return true;
  });
}
