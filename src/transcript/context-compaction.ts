/*
 * Turns the compaction entry in a tool call's `_meta` into a typed record; the same two name lists
 * shape the type and choose the fields to copy.
 */
import { metaEntry } from "./harness-meta.ts";
import { pickFields } from "./values.ts";

export const CONTEXT_COMPACTION_META_KEY = "contextCompaction";
export const COMPACTION_NUMBER_FIELDS = ["preTokens", "postTokens", "durationMs"] as const;
/**
 * Typed as strings below, not as booleans.
 */
export const COMPACTION_FLAG_FIELDS = ["trigger", "error", "skipped"] as const;

export type ContextCompaction = { version: number } & {
  [K in (typeof COMPACTION_NUMBER_FIELDS)[number]]?: number;
} & { [K in (typeof COMPACTION_FLAG_FIELDS)[number]]?: string };

/** Present on the tool calls that stand for a compaction of the agent's context. */
export function readContextCompaction(raw: unknown): ContextCompaction | undefined {
  const record = metaEntry(raw, CONTEXT_COMPACTION_META_KEY);
  // An empty entry still passes and gives version 1.
  if (!record) return undefined;
  return {
    version: typeof record.version === "number" ? record.version : 1,
    ...pickFields(record, COMPACTION_FLAG_FIELDS, COMPACTION_NUMBER_FIELDS),
  };
}
