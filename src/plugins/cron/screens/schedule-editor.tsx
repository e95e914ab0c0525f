/*
 * Lets the user choose how often and when a task runs, without writing a cron expression. The
 * editor keeps no schedule of its own: each field reports a whole new schedule through `onChange`,
 * and the caller passes it back as `value`. Which fields appear depends on the frequency, and with
 * a null value only the choice of frequency is left.
 */
import { Calendar } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { Field } from "#ui/field.tsx";
import { MultiSelect } from "#ui/multi-select.tsx";
import { Popover } from "#ui/popover.tsx";
import { Select } from "#ui/select.tsx";
import { ToggleGroup } from "#ui/toggle-group.tsx";
import {
  type CronSchedule,
  DEFAULT_CRON_SCHEDULE,
  formatScheduleTime,
  SCHEDULE_FREQUENCIES,
  type ScheduleFrequency,
  scheduleTimeOptions,
  WEEKDAY_DISPLAY_ORDER,
} from "./schedule.ts";

/**
 * Offers 1 to 31 whatever the month, as strings because the toggle group works with strings.
 */
const DAYS = Array.from({ length: 31 }, (_, index) => String(index + 1));

export function ScheduleEditor({
  value,
  onChange,
  expression,
  timeZone,
}: {
  /** Null leaves the task its expression. */
  value: CronSchedule | null;
  /**
   * Gets null when the user goes back to the expression, otherwise a complete schedule.
   */
  onChange: (schedule: CronSchedule | null) => void;
  /** One that can't be edited here. It is a choice of its own, as it stands. */
  expression: string | null;
  timeZone: string;
}) {
  const { t } = useTranslation("plugin-cron");
  // Later parts win: defaults, then the present value, then the change. From a null value,
  // choosing "weekly" gives 09:00 with no weekdays. Fields that the new frequency doesn't use are
  // kept, so going from weekly to daily and back brings the same weekdays again.
  const change = (part: Partial<CronSchedule>) => onChange({ ...DEFAULT_CRON_SCHEDULE, ...value, ...part });
  const frequencies: { value: ScheduleFrequency | "expression"; label: string }[] = SCHEDULE_FREQUENCIES.map(
    (freq) => ({ value: freq, label: t(`schedule.freq.${freq}`) }),
  );
  // Put first, under its own text. `map` has made a new array, so the shared list of frequencies
  // isn't changed. When `value` is null, the select needs this entry to have something to show as
  // chosen.
  if (expression) frequencies.unshift({ value: "expression", label: expression });
  // The zone is named only when it differs from that of this machine. It belongs beside the time,
  // or beside the frequency when there is no time field.
  const isElsewhere = timeZone !== Intl.DateTimeFormat().resolvedOptions().timeZone;
  return (
    <>
      <Field label={t("schedule.repeat")} hint={!value && isElsewhere && timeZone}>
        <Select
          options={frequencies}
          value={value?.freq ?? "expression"}
          onValueChange={(next) => (next === "expression" ? onChange(null) : change({ freq: next }))}
        />
      </Field>
      {value?.freq === "weekly" && (
        <Field label={t("schedule.weekdays")}>
          <MultiSelect
            options={WEEKDAY_DISPLAY_ORDER.map((day) => ({
              value: String(day),
              label: t(`schedule.weekday.${day}`),
            }))}
            value={WEEKDAY_DISPLAY_ORDER.filter((day) => value.weekdays.includes(day)).map(String)}
            onValueChange={(days) => change({ weekdays: days.map(Number) })}
            placeholder={t("schedule.weekdaysPlaceholder")}
          />
        </Field>
      )}
      {value?.freq === "monthly" && <DayOfMonth day={value.day} onChange={(day) => change({ day })} />}
      {value && (
        <Field label={t("schedule.time")} hint={isElsewhere && timeZone}>
          <Select
            options={scheduleTimeOptions(value.hour, value.minute).map((time) => ({
              value: time,
              label: time,
            }))}
            value={formatScheduleTime(value.hour, value.minute)}
            onValueChange={(time) => {
              // Turns "09:05" into 9 and 5, the reverse of `formatScheduleTime`.
              const [hour, minute] = time.split(":").map(Number);
              change({ hour, minute });
            }}
          />
        </Field>
      )}
    </>
  );
}

function DayOfMonth({ day, onChange }: { day: number; onChange: (day: number) => void }) {
  const { t } = useTranslation("plugin-cron");
  const [isOpen, setIsOpen] = useState(false);
  const text = t("schedule.dayOfMonth", { day });
  return (
    <Field label={t("schedule.day")}>
      <Popover
        open={isOpen}
        onOpenChange={setIsOpen}
        aria-label={t("schedule.day")}
        trigger={
          <Button icon={Calendar} aria-label={`${t("schedule.day")}: ${text}`} className="w-fit">
            {text}
          </Button>
        }
      >
        <ToggleGroup
          aria-label={t("schedule.day")}
          className="grid grid-cols-7 bg-transparent"
          options={DAYS.map((value) => ({ value, label: value }))}
          value={String(day)}
          onValueChange={(next) => {
            // One click both chooses the day and closes the popover, which is why its open state
            // is held here.
            onChange(Number(next));
            setIsOpen(false);
          }}
        />
      </Popover>
    </Field>
  );
}
