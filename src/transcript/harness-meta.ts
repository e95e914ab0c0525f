import { isPlainObject, nonEmptyString } from "./values.ts";

/** The keys under which each agent keeps its own additions in `_meta`. */
export const CLAUDE_CODE_AGENT_ID = "claudeCode";
export const OPENCODE_AGENT_ID = "opencode";
export const PI_ACP_META_KEY = "piAcp";
export const HARNESS_META_KEYS = [OPENCODE_AGENT_ID, CLAUDE_CODE_AGENT_ID, PI_ACP_META_KEY] as const;

export const TERMINAL_OUTPUT_META_KEY = "terminal_output";

/** What the user said to a call that asked first; written by the service, since agents report a refusal as a failure. */
export const USER_ANSWER_META_KEY = "orvekAnswer";

export function wasRefused(toolCall: unknown): boolean {
  return metaEntry(toolCall, USER_ANSWER_META_KEY)?.refused === true;
}

/** The entry that `record._meta` holds under `key`, when it is a record. */
export function metaEntry(record: unknown, key: string): Record<string, unknown> | undefined {
  if (!isPlainObject(record) || !isPlainObject(record._meta)) return undefined;
  const entry = record._meta[key];
  return isPlainObject(entry) ? entry : undefined;
}

export function readHarnessMeta(record: unknown, key: string, field: string): string | undefined {
  return nonEmptyString(metaEntry(record, key)?.[field]);
}

/** The tool call whose sub-agent said this. */
export function readParentToolUseId(record: unknown): string | undefined {
  for (const key of HARNESS_META_KEYS) {
    const parent = readHarnessMeta(record, key, "parentToolUseId");
    if (parent) return parent;
  }
  return undefined;
}

export function readPiParentToolUseId(record: unknown): string | undefined {
  return readHarnessMeta(record, PI_ACP_META_KEY, "parentToolUseId");
}

export function readTerminalOutputData(toolCall: unknown): string | undefined {
  return readHarnessMeta(toolCall, TERMINAL_OUTPUT_META_KEY, "data");
}
