/** When a task's time comes, on the clocks that it means. */
import { Cron } from "croner";
import type { CronTrigger } from "#service-api/crons.ts";

const FIELDS = {
  minute: "minute",
  hour: "hour",
  day: "day of the month",
  month: "month",
  dayOfWeek: "day of the week",
};

/** The first time after the given one. */
export function nextTime(trigger: CronTrigger, after: number): number | null {
  if (trigger.type === "once") return trigger.at > after ? trigger.at : null;
  return patternOf(trigger).nextRun(new Date(after))?.getTime() ?? null;
}

/** The latest time before the given one. */
export function timeBefore(trigger: CronTrigger, before: number): number | null {
  if (trigger.type === "once") return trigger.at < before ? trigger.at : null;
  return patternOf(trigger).previousRuns(1, new Date(before))[0]?.getTime() ?? null;
}

export function isTimeZone(name: string): boolean {
  try {
    Intl.DateTimeFormat("en", { timeZone: name });
    return true;
  } catch {
    return false;
  }
}

/** What is wrong with an expression, for whoever has written it. */
export function faultOfExpression(expr: string): string | undefined {
  const names = Object.values(FIELDS);
  if (expr.trim().split(/\s+/).length !== names.length)
    return `A cron expression has ${names.length} fields: ${names.join(", ")}. For example "0 9 * * 1-5".`;
  const checked = Cron.validate(expr, { mode: "5-part" });
  if (!checked.valid) {
    const { field = "", value } = checked;
    return field in FIELDS
      ? `"${value}" is no ${FIELDS[field as keyof typeof FIELDS]}.`
      : "This is no cron expression.";
  }
  if (nextTime({ type: "cron", expr, tz: "UTC" }, Date.now()) === null) return "There is no such day.";
  return undefined;
}

/** A time that the clocks leave out in spring comes right after the gap, one that they repeat in autumn comes once. */
function patternOf({ expr, tz }: Extract<CronTrigger, { type: "cron" }>): Cron {
  return new Cron(expr, { timezone: tz, mode: "5-part", fixedTimeRule: "no-wildcard" });
}
