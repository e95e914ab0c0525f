/*
 * Turns an unknown value into a list of sub-agents with known statuses, and tells which statuses
 * count as active.
 */
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import { isPlainObject, nonEmptyString, pickFields } from "./values.ts";

export const SUBAGENT_STATUSES: readonly SubAgentFleetItem["status"][] = [
  "queued",
  "running",
  "completed",
  "failed",
  "stopped",
  "unknown",
];
export const SUBAGENT_OPTIONAL_FIELDS = ["type", "toolCallId", "activity"] as const;

export function normalizeSubAgentFleet(value: unknown): SubAgentFleetItem[] {
  if (!Array.isArray(value)) return [];
  return value.filter(isPlainObject).flatMap((item) => {
    const id = nonEmptyString(item.id);
    // An item without an id is dropped, while repeated ids all stay.
    if (!id) return [];
    // An unfamiliar status keeps its item but makes it "unknown", which isSubAgentActive counts as
    // not active.
    const status = SUBAGENT_STATUSES.find((known) => known === item.status) ?? "unknown";
    return { id, status, ...pickFields(item, SUBAGENT_OPTIONAL_FIELDS, []) };
  });
}

export function isSubAgentActive(item: Pick<SubAgentFleetItem, "status">): boolean {
  return item.status === "queued" || item.status === "running";
}
