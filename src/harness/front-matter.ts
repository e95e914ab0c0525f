import { parse, stringify } from "yaml";

const HEAD = /^\uFEFF?---[^\S\n]*\r?\n(.*?)\r?\n---[^\S\n]*(?:\r?\n|$)/s;

export interface FrontMatter {
  /** What it says of itself; empty where there is nothing that can be read. */
  head: Record<string, unknown>;
  body: string;
}

/** Skills and specialists are Markdown files that begin with a few values in YAML. */
export function readFrontMatter(text: string): FrontMatter {
  const [whole = "", yaml = ""] = HEAD.exec(text) ?? [];
  return { head: readHead(yaml), body: text.slice(whole.length) };
}

/** The comment stands in the head, where neither agents nor their models read it. */
export function writeFrontMatter({ head, body }: FrontMatter, comment: string): string {
  return `---\n# ${comment}\n${stringify(head, { lineWidth: 0 })}---\n${body}`;
}

function readHead(yaml: string): Record<string, unknown> {
  try {
    const head: unknown = parse(yaml);
    return head !== null && typeof head === "object" && !Array.isArray(head) ? { ...head } : {};
  } catch {
    return readPlainLines(yaml);
  }
}

/** People write descriptions with colons and no quotes, and agents let them. */
function readPlainLines(yaml: string): Record<string, string> {
  const lines = yaml.matchAll(/^([\w-]+):[^\S\n]*(.*(?:\n[^\S\n]+.*)*)/gm);
  return Object.fromEntries([...lines].map(([, name = "", value = ""]) => [name, value.trim()]));
}
