/** Reads what agents put into their tool calls; each has its own names for the same thing. */
import { isPlainObject, nonEmptyString } from "../values.ts";

export interface ToolCallDiff {
  type: "diff";
  path?: string;
  /** Absent for a new file. */
  oldText?: string | null;
  newText?: string | null;
  /** The line of the file with which both begin, where the agent tells it. */
  line?: number;
}

export type ToolCallContent =
  | { type: "content"; content: { type: string; text?: string; [key: string]: unknown } }
  | ToolCallDiff
  | { type: "terminal"; [key: string]: unknown };

export interface ToolCallView {
  kind: string;
  status?: string;
  title?: string;
  content?: ToolCallContent[];
  rawInput?: unknown;
  locations?: { path: string; line?: number }[];
  toolCallId: string;
  /** The agent's own name of the tool, where it tells one. */
  toolName?: string;
  terminalOutput?: string;
  /** The call is still at work. Added by the card. */
  streaming?: boolean;
}

export function isPending(view: ToolCallView): boolean {
  return view.status === "pending" || view.status === "in_progress";
}

/** All text that the call has answered. */
export function contentText(content: ToolCallContent[] | undefined): string | undefined {
  const texts = (content ?? []).flatMap((entry) => {
    const text = entry.type === "content" && entry.content?.type === "text" && entry.content.text;
    return typeof text === "string" ? [text] : [];
  });
  return texts.length > 0 ? texts.join("\n\n") : undefined;
}

export function diffsOf(content: ToolCallContent[] | undefined): ToolCallDiff[] {
  return (content ?? []).filter((entry): entry is ToolCallDiff => entry.type === "diff");
}

/** The line of its file with which a diff begins; null when the agent gives only a piece of the file and not its place. */
export function firstLineOf(
  diff: ToolCallDiff,
  { rawInput, locations }: Pick<ToolCallView, "rawInput" | "locations">,
): number | null {
  const told =
    diff.line ?? locations?.find(({ path, line }) => line && (!diff.path || path === diff.path))?.line;
  if (told || !diff.oldText) return told ?? 1;
  // Who names the words to replace gives just these.
  return JSON.stringify(rawInput ?? "").includes(JSON.stringify(diff.oldText)) ? null : 1;
}

/** The first of the keys under which the input holds a text. */
export function pickString(rawInput: unknown, keys: readonly string[]): string | undefined {
  if (!isPlainObject(rawInput)) return undefined;
  for (const key of keys) {
    const text = nonEmptyString(rawInput[key]);
    if (text) return text;
  }
  return undefined;
}

export function pickPath(rawInput: unknown, locations?: ToolCallView["locations"]): string | undefined {
  return pickString(rawInput, ["path", "abs_path", "file_path", "filePath"]) ?? locations?.[0]?.path;
}

export function pickCommand(rawInput: unknown): string | undefined {
  return pickString(rawInput, ["command", "cmd"]) ?? commandLine(rawInput);
}

/** Whether the call starts a program, whatever else its agent calls that. */
export function isCommandLine(rawInput: unknown): boolean {
  return commandLine(rawInput) !== undefined;
}

/** Some agents name a program and its arguments one by one, mostly a shell with the real command. */
function commandLine(rawInput: unknown): string | undefined {
  const words = isPlainObject(rawInput) ? rawInput.command : undefined;
  if (!Array.isArray(words) || words.length === 0) return undefined;
  const [program, option, script] = words.map(String);
  const isScript =
    words.length === 3 && /(^|[/\\])(ba|z|da)?sh$/.test(program ?? "") && /^-l?c$/.test(option ?? "");
  return isScript ? script : words.map(quoted).join(" ");
}

function quoted(word: unknown): string {
  return /^[\w@%+=:,./-]+$/.test(String(word)) ? String(word) : `'${String(word).replaceAll("'", `'\\''`)}'`;
}

/** The input of a tool that nobody knows, for the reader's eye. */
export function formatInput(rawInput: unknown): string | undefined {
  if (typeof rawInput === "string") return rawInput || undefined;
  const isEmpty = rawInput === undefined || rawInput === null || JSON.stringify(rawInput) === "{}";
  return isEmpty ? undefined : JSON.stringify(rawInput, null, 2);
}

/** One thing that a tool is given. */
export interface ToolInput {
  name: string;
  value: string;
}

/** What an agent's helper adds to its request, for us to tell who asks. */
const ABOUT_THE_REQUEST = ["forwarded", "requesterAgentName", "permissionScope"];

/** All that a tool is given, each by its name. */
export function readInputs(rawInput: unknown): ToolInput[] {
  if (!isPlainObject(rawInput)) {
    const value = formatInput(rawInput);
    return value ? [{ name: "", value }] : [];
  }
  return Object.entries(rawInput)
    .filter(([name]) => !ABOUT_THE_REQUEST.includes(name))
    .map(([name, value]) => ({
      name: name.replaceAll("_", " "),
      value: typeof value === "string" ? value : JSON.stringify(value, null, 2),
    }));
}

export const SEARCH_KEYS = ["query", "q", "search"] as const;
export const ADDRESS_KEYS = ["url", "uri", "href"] as const;
/** Where an edit's input carries the file's text. */
export const TEXT_FIELD_KEYS = ["content", "text", "file_text", "new_string", "newString"] as const;
