import type { ContextUsage } from "#transcript/context-usage.ts";
import type { Tone } from "#ui/tone.ts";

export type ContextUsageLevel = "unknown" | "normal" | "warning" | "high" | "critical";

/** From this share on, in per cent, the level holds. */
const LEVELS: readonly [from: number, level: ContextUsageLevel][] = [
  [95, "critical"],
  [90, "high"],
  [75, "warning"],
  [0, "normal"],
];

export const LEVEL_TONES: Record<ContextUsageLevel, Tone> = {
  unknown: "muted",
  normal: "info",
  warning: "warning",
  high: "high",
  critical: "destructive",
};

/** From here on it is worth while to make room. */
export const COMPACT_FROM_PERCENT = 75;

/** How full the agent's context is; without a percentage when the agent doesn't know. */
export function describeContextUsage({ used, size }: ContextUsage): {
  level: ContextUsageLevel;
  percent?: number;
} {
  if (used === null) return { level: "unknown" };
  const percent = Math.min(100, (used / size) * 100);
  return { percent, level: LEVELS.find(([from]) => percent >= from)?.[1] ?? "normal" };
}

/** Rounded down to one decimal, so that a full context never looks fuller than it is. */
export function formatTokenCount(count: number): string {
  if (count >= 1_000_000) return `${Math.floor(count / 100_000) / 10}M`;
  if (count >= 1000) return `${Math.floor(count / 100) / 10}k`;
  return String(count);
}
