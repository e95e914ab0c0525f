/*
 * Checks which wording formatEditedTime picks for an edit, given the time of the edit and the
 * present time.
 */
import { expect, test } from "vitest";
import { formatEditedTime } from "#ui/edited-time.ts";

/**
 * Replaces the translation: the key loses its prefix and the values follow, as in "hoursAgo 23"
 * for 23 hours and 59 minutes.
 */
const show = (key: string, values?: Record<string, number>) =>
  [key.replace("session.editedTime.", ""), ...Object.values(values ?? {})].join(" ");

// 2024-03-13 is a Wednesday.
test.for([
  ["2024-03-13 10:00:00", "2024-03-13 09:59:01", "minutesAgo 1"],
  ["2024-03-13 10:00:00", "2024-03-13 10:00:05", "minutesAgo 1"],
  ["2024-03-13 10:00:00", "2024-03-13 08:59:00", "hoursAgo 1"],
  ["2024-03-13 10:00:00", "2024-03-12 10:01:00", "hoursAgo 23"],
  ["2024-03-12 10:00:00", "2024-03-11 08:00:00", "yesterday"],
  ["2024-03-13 10:00:00", "2024-03-11 09:00:00", "thisWeek"],
  ["2024-03-17 10:00:00", "2024-03-11 09:00:00", "thisWeek"],
  ["2024-03-11 10:00:00", "2024-03-09 10:00:00", "thisMonth"],
  ["2024-03-13 10:00:00", "2024-02-28 10:00:00", "thisYear"],
  ["2024-01-13 10:00:00", "2023-12-28 10:00:00", "yearsAgo 1"],
])("at %s, %s reads %s", ([now, edited, text]) => {
  // The rows name the present first, the function takes the edit first. An edit five seconds ahead
  // still reads as one minute ago.
  expect(formatEditedTime(Date.parse(edited as string), show, Date.parse(now as string))).toBe(text);
});
