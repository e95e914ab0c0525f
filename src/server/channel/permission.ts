/*
 * Builds what a chat shows for an agent's permission request, and the closing words once that
 * request is settled. Nothing is remembered between the two, so the caller has to keep the options
 * until the answer comes.
 */
import type { PermissionOption, PermissionRequestPayload } from "#service-api/messages.ts";
import { type AskedFor, readAskedFor } from "#transcript/tool-calls/asked-for.ts";
import { permissionWords } from "./bot-words.ts";
import type { ChatOutcome, ChatRequest } from "./chat-platform.ts";

/** Enough to judge by, and short enough for a phone. */
const ASKED_FOR_LENGTH = 2000;

/** What an agent wants to do, word for word. */
export function permissionRequest({ requestId, toolCall, options }: PermissionRequestPayload): ChatRequest {
  return {
    requestId,
    heading: permissionWords.open,
    words: wordsOf(readAskedFor({ ...toolCall, toolKind: toolCall?.kind })),
    options: options.map((option) => ({
      id: option.optionId,
      label: labelOf(option, options),
      isProposed: option.kind === "allow_once",
    })),
  };
}

/** Without an option the request was withdrawn. */
export function permissionOutcome(options: PermissionOption[], optionId: string | undefined): ChatOutcome {
  // An id that matches none of the options counts as withdrawn too, just like a missing one.
  const chosen = options.find((option) => option.optionId === optionId);
  if (!chosen) return { heading: permissionWords.withdrawn, tone: "neutral" };
  return chosen.kind.startsWith("allow")
    ? { heading: permissionWords.allowed, tone: "good" }
    : { heading: permissionWords.rejected, tone: "bad" };
}

function labelOf({ kind, name }: PermissionOption, options: PermissionOption[]) {
  const isOneOfSeveral = options.filter((option) => option.kind === kind).length > 1;
  // The fixed words win unless several options share the kind and this one has a name; then names
  // tell them apart. A kind without fixed words also falls back to the name.
  return (!(isOneOfSeveral && name) && permissionWords.options[kind]) || { en: name, zh: name };
}

/** Whoever allows something must see it. */
function wordsOf({ title, detail, inputs = [], diffs }: AskedFor): string[] {
  // The path is left out where the title already says it.
  const changes = diffs.map(({ path, oldText, newText }) =>
    [path !== title && path, marked("- ", oldText), marked("+ ", newText)].filter(Boolean).join("\n"),
  );
  const given = inputs.map(({ name, value }) => [name, value].filter(Boolean).join(": ")).join("\n");
  // Each block is shortened by itself, so a long detail can't push the changes out.
  return [title, detail, given, ...changes].flatMap((words) => (words ? shorten(words) : []));
}

/**
 * Trailing space goes first, or a last line break would get a mark of its own: "a\nb\n" becomes "-
 * a\n- b".
 */
function marked(mark: string, text: string | null | undefined): string {
  return text?.trim() ? text.trimEnd().replace(/^/gm, mark) : "";
}

function shorten(text: string): string {
  return text.length > ASKED_FOR_LENGTH ? `${text.slice(0, ASKED_FOR_LENGTH)}…` : text;
}
