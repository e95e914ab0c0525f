/** What the editor can show of an expression: a time of day, every day, on some weekdays or on one day of the month. */
import type { TFunction } from "i18next";
import { pickString } from "#transcript/tool-calls/readers.ts";

export interface CronSchedule {
  freq: ScheduleFrequency;
  /** 0 is Sunday. */
  weekdays: number[];
  day: number;
  hour: number;
  minute: number;
}

/**
 * The type, the editor's choices and the translation keys under `schedule.freq` all follow from
 * this list.
 */
export const SCHEDULE_FREQUENCIES = ["daily", "weekly", "monthly"] as const;
export type ScheduleFrequency = (typeof SCHEDULE_FREQUENCIES)[number];
/**
 * Monday first for display only. The numbers themselves still count from Sunday as 0.
 */
export const WEEKDAY_DISPLAY_ORDER = [1, 2, 3, 4, 5, 6, 0];
export const DEFAULT_CRON_SCHEDULE: CronSchedule = {
  freq: "daily",
  weekdays: [],
  day: 1,
  hour: 9,
  minute: 0,
};
/**
 * Must divide 60 evenly for each hour to offer the same minutes. With 5 there are 288 steps in a
 * day.
 */
const TIME_STEP_MINUTES = 5;

/**
 * Weekly on [5, 1] at 9:00 becomes "0 9 * * 1,5", monthly on day 15 becomes "0 9 15 * *". Weekly
 * without any weekday is written with "*", which means every day and is read back as daily. The
 * weekdays are sorted in a copy, so the caller's array stays as it is.
 */
export function scheduleToCron({ freq, weekdays, day, hour, minute }: CronSchedule): string {
  if (freq === "monthly") return `${minute} ${hour} ${day} * *`;
  const days = freq === "weekly" && weekdays.length > 0 ? weekdays.toSorted((a, b) => a - b).join() : "*";
  return `${minute} ${hour} * * ${days}`;
}

/** Null when the editor can't show the expression. */
export function parseCronExpression(expr: string): CronSchedule | null {
  // Exactly five fields are accepted. Missing ones fail the checks below, and a sixth lands in
  // `rest` and is refused too.
  const [minuteField = "", hourField = "", dayField = "", month, weekdayField = "", ...rest] = expr
    .trim()
    .split(/\s+/);
  const minute = parseCronField(minuteField, 0, 59);
  const hour = parseCronField(hourField, 0, 23);
  if (minute === null || hour === null || month !== "*" || !weekdayField || rest.length > 0) return null;
  const time = { ...DEFAULT_CRON_SCHEDULE, hour, minute };
  if (dayField === "*" && weekdayField === "*") return time;
  if (weekdayField === "*") {
    const day = parseCronField(dayField, 1, 31);
    return day === null ? null : { ...time, freq: "monthly", day };
  }
  // An expression that limits both the day of the month and the weekday has no counterpart in
  // `CronSchedule`, so it gives null.
  const weekdays = dayField === "*" ? parseCronWeekdays(weekdayField) : null;
  return weekdays && { ...time, freq: "weekly", weekdays };
}

function parseCronField(field: string, from: number, to: number): number | null {
  const value = /^(0|[1-9]\d*)$/.test(field) ? Number(field) : Number.NaN;
  return value >= from && value <= to ? value : null;
}

function parseCronWeekdays(field: string): number[] | null {
  const days = field.split(",").map((day) => parseCronField(day, 0, 7));
  if (days.includes(null)) return null;
  // Cron allows 7 for Sunday as well as 0. The remainder makes them one, and the set drops the
  // double: "7,0,1" gives [0, 1].
  return [...new Set(days.map((day) => Number(day) % 7))].sort((a, b) => a - b);
}

export function formatScheduleTime(hour: number, minute: number): string {
  return `${twoDigits(hour)}:${twoDigits(minute)}`;
}

/** Also the present time, when it lies between two steps. */
export function scheduleTimeOptions(hour: number, minute: number): string[] {
  const steps = Array.from({ length: (24 * 60) / TIME_STEP_MINUTES }, (_, step) => {
    const minutes = step * TIME_STEP_MINUTES;
    return formatScheduleTime(Math.floor(minutes / 60), minutes % 60);
  });
  // The set keeps a time that is already a step from appearing twice. Sorting as text gives the
  // order of the day because both parts have two digits: 09:07 lands between 09:05 and 09:10.
  return [...new Set([...steps, formatScheduleTime(hour, minute)])].sort();
}

/** On the clocks of this machine. */
export function formatCronTime(time: number | null | undefined): string {
  if (time === null || time === undefined) return "—";
  const date = new Date(time);
  // `getMonth` counts from 0, hence the 1 added.
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join("-");
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(":")}`;
}

type Translate = TFunction<"plugin-cron">;

/** One line about when a task runs, from what an agent has asked for. */
export function describeScheduleInput(input: unknown, t: Translate): string | undefined {
  // A cron expression goes before a single time if both are given. What can't be parsed, in either
  // case, is shown as the agent wrote it, and with neither there is no line at all.
  const expr = pickString(input, ["cron_expr"])?.trim();
  if (expr) {
    const schedule = parseCronExpression(expr);
    return schedule ? describeSchedule(schedule, t) : expr;
  }
  const onceAt = pickString(input, ["once_at"])?.trim();
  if (!onceAt) return undefined;
  const time = Date.parse(onceAt);
  return t("schedule.once", { at: Number.isNaN(time) ? onceAt : formatCronTime(time) });
}

function describeSchedule({ freq, weekdays, day, hour, minute }: CronSchedule, t: Translate): string {
  const summary = { freq: t(`schedule.freq.${freq}`), time: formatScheduleTime(hour, minute) };
  if (freq === "daily") return t("schedule.summary", summary);
  const detail = freq === "weekly" ? weekdayNames(weekdays, t) : t("schedule.dayOfMonth", { day });
  return t("schedule.summaryWithDetail", { ...summary, detail });
}

function weekdayNames(weekdays: number[], t: Translate): string {
  // Filtering the display order, not the given days, puts the names in that order: [0, 1] reads
  // Monday, then Sunday.
  return WEEKDAY_DISPLAY_ORDER.filter((day) => weekdays.includes(day))
    .map((day) => t(`schedule.weekday.${day}`))
    .join(t("schedule.weekdaySeparator"));
}

function twoDigits(value: number): string {
  return String(value).padStart(2, "0");
}
