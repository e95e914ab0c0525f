/*
 * Lets the user change the name, prompt and rhythm of a scheduled task. The outer component opens
 * while it has a task and remembers the last one; the form copies that task into its own state and
 * sends a patch when saved. A cron expression is turned into a schedule for the editor and back
 * into an expression on saving. One-shot tasks have no schedule editor, so only their words can be
 * changed here.
 */
import { type FormEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import type { CronJob } from "#service-api/crons.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { Textarea } from "#ui/textarea.tsx";
import { useCronMutations } from "./cron-client.tsx";
import { parseCronExpression, scheduleToCron } from "./schedule.ts";
import { ScheduleEditor } from "./schedule-editor.tsx";

/** Open while it is given a task. */
export function CronEditDialog({ job, onClose }: { job: CronJob | undefined; onClose: () => void }) {
  const { t } = useTranslation("plugin-cron");
  // While the dialog fades out it still shows what it was about.
  const [shown, setShown] = useState(job);
  // Setting state during render makes React render again at once with the new task. The comparison
  // keeps this from looping, and an `undefined` job leaves the last one standing.
  if (job && job !== shown) setShown(job);
  return (
    <Dialog open={Boolean(job)} onOpenChange={(open) => !open && onClose()} title={t("edit.title")}>
      {shown && <CronForm job={shown} onClose={onClose} />}
    </Dialog>
  );
}

function CronForm({ job, onClose }: { job: CronJob; onClose: () => void }) {
  const { t } = useTranslation("plugin-cron");
  const { update } = useCronMutations();
  // Read only when the form mounts, so a newer copy of the task from a refetch doesn't overwrite
  // what the user has typed.
  const [name, setName] = useState(job.name);
  const [prompt, setPrompt] = useState(job.prompt);
  const { trigger } = job;
  const expression = trigger.type === "cron" ? trigger.expr : null;
  // Null leaves the expression alone.
  const [present] = useState(() => expression && parseCronExpression(expression));
  // Starts as `null` for a one-shot task and for an expression that `parseCronExpression` gives no
  // schedule for; in the second case the editor receives the raw expression instead.
  const [schedule, setSchedule] = useState(present || null);
  // A weekly schedule without a weekday would never have a day to run on, so saving is disabled
  // until one is picked.
  const lacksDay = schedule?.freq === "weekly" && schedule.weekdays.length === 0;

  function save(event: FormEvent) {
    event.preventDefault();
    const words = { name: name.trim(), prompt: prompt.trim() };
    const wanted = schedule && scheduleToCron(schedule);
    // Compares two expressions that were both written by `scheduleToCron`. Against the stored
    // text, a mere difference in notation would count as a change. Where no schedule could be read
    // at first, any that the user picks is new.
    const isChanged = wanted && wanted !== (present && scheduleToCron(present));
    // Spreading the old trigger keeps its time zone. If the rhythm is unchanged the trigger stays
    // out of the patch, and the stored expression isn't rewritten.
    const patch = isChanged && trigger.type === "cron" ? { trigger: { ...trigger, expr: wanted } } : {};
    // Closes only on success, after the list has been refreshed. On failure the dialog stays open
    // with the user's input, and `useCronMutations` shows the message.
    update.mutate({ id: job.id, patch: { ...words, ...patch } }, { onSuccess: onClose });
  }

  return (
    <form className="contents" onSubmit={save}>
      <DialogBody>
        <Field label={t("edit.name")}>
          <TextInput value={name} onValueChange={setName} />
        </Field>
        <Field label={t("edit.prompt")}>
          <Textarea rows={4} value={prompt} onValueChange={setPrompt} />
        </Field>
        {trigger.type === "cron" && (
          <ScheduleEditor
            value={schedule}
            onChange={setSchedule}
            expression={present ? null : trigger.expr}
            timeZone={trigger.tz}
          />
        )}
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t("edit.cancel")}</Button>
        <Button
          type="submit"
          variant="primary"
          busy={update.isPending}
          disabled={!name.trim() || !prompt.trim() || lacksDay}
        >
          {t("edit.save")}
        </Button>
      </DialogFooter>
    </form>
  );
}
