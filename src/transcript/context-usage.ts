import { metaEntry, PI_ACP_META_KEY } from "./harness-meta.ts";
import { isPlainObject } from "./values.ts";

export interface ContextUsage {
  /** Tokens that the model's context holds. */
  size: number;
  /** Null when the agent says that it doesn't know. */
  used: number | null;
}

/** Each tells whether an agent has marked the figure as unknown. */
export const USAGE_UNKNOWN_READERS: readonly ((usage: unknown) => boolean)[] = [
  (usage) => metaEntry(usage, PI_ACP_META_KEY)?.contextTokensUnknown === true,
];

export function readContextUsage(value: unknown): ContextUsage | null {
  if (!isPlainObject(value)) return null;
  const { size, used } = value;
  if (typeof size !== "number" || !(size > 0)) return null;
  if (USAGE_UNKNOWN_READERS.some((isUnknown) => isUnknown(value))) return { size, used: null };
  return typeof used === "number" && used >= 0 ? { size, used } : null;
}
