/**
 * Turns a timestamp into a translated label that grows coarser with age: counted minutes, counted
 * hours, then calendar steps in local time. The checks run from newest to oldest, and each relies
 * on the earlier ones having returned.
 */
type Translate = (key: string, values?: Record<string, number>) => string;

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;

/** When something was last edited, as short as a list has room for */
export function formatEditedTime(time: number, translate: Translate, now: number = Date.now()): string {
  const passed = now - time;
  if (passed < HOUR_MS) {
    return translate("session.editedTime.minutesAgo", {
      minutes: Math.max(1, Math.floor(passed / MINUTE_MS)),
    });
  }
  if (passed < DAY_MS) {
    return translate("session.editedTime.hoursAgo", { hours: Math.floor(passed / HOUR_MS) });
  }

  const today = new Date(now);
  const [year, month, day] = [today.getFullYear(), today.getMonth(), today.getDate()];
  // getDay() gives Sunday as 0; the shift makes Monday 0 and Sunday 6, so a Wednesday yields (3 +
  // 6) % 7 = 2.
  const daysSinceMonday = (today.getDay() + 6) % 7;
  const edited = new Date(time);
  // On the 1st, day - 1 is 0, which Date rolls back to the last day of the previous month.
  if (time >= new Date(year, month, day - 1).getTime()) return translate("session.editedTime.yesterday");
  if (time >= new Date(year, month, day - daysSinceMonday).getTime())
    return translate("session.editedTime.thisWeek");
  if (edited.getFullYear() !== year) {
    return translate("session.editedTime.yearsAgo", { years: year - edited.getFullYear() });
  }
  return translate(
    edited.getMonth() === month ? "session.editedTime.thisMonth" : "session.editedTime.thisYear",
  );
}
