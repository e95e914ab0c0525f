/*
 * Draws an agent's calls to the cron tools inside the conversation. The label and the creation
 * card are built from the input of the call, so they can tell what was asked for before there is
 * an answer. The answer itself is shown for the other calls, and for a creation that failed or
 * whose input says too little.
 */
import { Clock } from "lucide-react";
import { useTranslation } from "react-i18next";
import { contentEntriesBody } from "#agent/view/tool-calls/bodies.tsx";
import { ToolCallLabel } from "#agent/view/tool-calls/labels.tsx";
import { pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { AttachmentCard } from "#ui/attachment-card.tsx";
import { describeScheduleInput } from "./schedule.ts";

export function CronToolLabel({ verbKey, view }: { verbKey: string; view: ToolCallView }) {
  const { t } = useTranslation("plugin-cron");
  // Calls that carry no name are labelled with the task's id.
  return <ToolCallLabel verb={t(verbKey)} name={pickString(view.rawInput, ["name", "id"])?.trim()} />;
}

export function CronAnswer({ view }: { view: ToolCallView }) {
  return contentEntriesBody(view);
}

/** The new task with its schedule, so that the user sees at once whether he was understood. */
export function CronCreateCard({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("plugin-cron");
  const name = pickString(view.rawInput, ["name"])?.trim();
  const schedule = describeScheduleInput(view.rawInput, t);
  // With neither name nor schedule the card would have nothing to say.
  if (!name && !schedule) return <CronAnswer view={view} />;
  const { status } = view;
  // Shown as the card's "uploading" state. Any status besides these two and "failed" counts as
  // done.
  const isGoingOn = status === "pending" || status === "in_progress";
  return (
    <div className="flex flex-col gap-2 py-px">
      <AttachmentCard
        className="w-fit min-w-48 max-w-full bg-muted"
        icon={Clock}
        name={name || t("verb.create")}
        detail={schedule}
        state={status === "failed" ? "error" : isGoingOn ? "uploading" : "done"}
      />
      {status === "failed" && <CronAnswer view={view} />}
    </div>
  );
}
