/*
 * Shows the scheduled tasks of one status as cards, on which the user can pause, resume, run, edit
 * or delete them. The list fetches the jobs, filters them by status and draws one row for each. A
 * row sends its changes itself, by job id, but hands editing up to the list, which holds the job
 * being edited and a single dialog for all rows. What went wrong with the last run and which runs
 * were missed stand as extra lines in the row.
 */
import { Clock, Ellipsis, Pause, Pencil, Play, Trash2, Zap } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { providerWords } from "#agent/view/transcript/provider-words.ts";
import type { CronJob, CronRun } from "#service-api/crons.ts";
import { failureText } from "#service-client/client/failure-text.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Card, IconTile } from "#ui/card.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { useCronJobs, useCronMutations } from "./cron-client.tsx";
import { CronEditDialog } from "./cron-edit-dialog.tsx";
import { formatCronTime } from "./schedule.ts";

export function CronJobList({
  statusFilter,
  onOpenConversation,
}: {
  statusFilter: CronJob["status"];
  onOpenConversation?: ((id: string) => void) | undefined;
}) {
  const { t } = useTranslation("plugin-cron");
  // A fetch error takes the place of the list only while there are no jobs at all. When a later
  // fetch fails, the jobs that are already there stay on screen.
  const { data: jobs, error, isFetching, refetch } = useCronJobs();
  // As it was when the user began to edit it: the list is fetched again while he types.
  const [edited, setEdited] = useState<CronJob>();
  // Stays undefined until the jobs have come, so the empty state, which needs a length of exactly
  // 0, doesn't appear while they load.
  const shown = jobs?.filter(({ status }) => status === statusFilter);
  return (
    <>
      {!jobs && error && (
        <EmptyState icon={Clock} title={t("listFailed")} description={getErrorMessage(error)}>
          <Button busy={isFetching} onClick={() => void refetch()}>
            {t("retry")}
          </Button>
        </EmptyState>
      )}
      {shown?.length === 0 && <EmptyState icon={Clock} title={t("empty")} />}
      <ul className="flex flex-col gap-3">
        {shown?.map((job) => (
          <li key={job.id}>
            <CronJobRow job={job} onEdit={() => setEdited(job)} onOpenConversation={onOpenConversation} />
          </li>
        ))}
      </ul>
      <CronEditDialog job={edited} onClose={() => setEdited(undefined)} />
    </>
  );
}

/**
 * The badge's words and its tone come from different facts: `running` decides the words, `status`
 * the tone. A paused job whose run is still going on reads as running, but in the muted tone, and
 * its button still offers to resume it.
 */
function CronJobRow({
  job,
  onEdit,
  onOpenConversation,
}: {
  job: CronJob;
  onEdit: () => void;
  onOpenConversation?: ((id: string) => void) | undefined;
}) {
  const { t } = useTranslation("plugin-cron");
  const { pause, resume, trigger, remove } = useCronMutations();
  const { id, name, status, running, consecutiveFailures, workspaceMissing, nextRunAt, lastRun, lastMissed } =
    job;
  // Null drops the project and its separator from the line with the next run.
  const project = cronWorkspaceLabel(job, t);

  async function askToRemove() {
    // Resolves once the user has answered. Nothing is deleted unless the answer is yes.
    const confirmed = await askToConfirm({
      title: t("action.delete"),
      description: t("deleteConfirm", { name }),
      confirmLabel: t("action.delete"),
      cancelLabel: t("edit.cancel"),
      destructive: true,
    });
    if (confirmed) remove.mutate(id);
  }

  const runNow = () =>
    trigger.mutate(id, {
      // The conversation is opened only when the answer names one and the caller has passed a
      // handler. Otherwise the run starts and the user stays where he is.
      onSuccess: ({ conversationId }) => conversationId && onOpenConversation?.(conversationId),
    });

  return (
    <Card className="flex gap-3 p-3">
      <IconTile icon={Clock} />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="flex min-h-[18px] flex-wrap items-center gap-x-2 gap-y-1">
          <div className="flex min-w-0 items-center gap-2">
            <TruncatedText className="min-w-0 font-medium">{name}</TruncatedText>
            <Badge tone={status === "active" ? "brand" : "muted"}>
              {t(running ? "status.running" : `status.${status}`)}
            </Badge>
          </div>
          {status === "paused" && consecutiveFailures > 0 && (
            <Badge tone="destructive">{t("pausedByFailures")}</Badge>
          )}
          {workspaceMissing && <Badge tone="destructive">{t("workspaceMissing")}</Badge>}
        </div>
        <TruncatedText className="text-muted-foreground text-xs tabular-nums">
          {`${t("nextRun")}: ${formatCronTime(nextRunAt)}${project ? ` · ${project}` : ""}`}
        </TruncatedText>
        {lastRun?.status === "failed" && <Failure run={lastRun} />}
        {lastMissed && <Missed run={lastMissed} />}
      </div>
      <div className="flex shrink-0 gap-1">
        {status === "active" && (
          <IconButton icon={Pause} label={t("action.pause")} onClick={() => pause.mutate(id)} />
        )}
        {status === "paused" && (
          <IconButton icon={Play} label={t("action.resume")} onClick={() => resume.mutate(id)} />
        )}
        <Menu align="end" trigger={<IconButton icon={Ellipsis} label={t("action.more")} />}>
          <MenuItem icon={Zap} disabled={running} onSelect={runNow}>
            {t("action.runNow")}
          </MenuItem>
          <MenuItem icon={Pencil} onSelect={onEdit}>
            {t("action.edit")}
          </MenuItem>
          <MenuSeparator />
          <MenuItem icon={Trash2} tone="destructive" onSelect={() => void askToRemove()}>
            {t("action.delete")}
          </MenuItem>
        </Menu>
      </div>
    </Card>
  );
}

/**
 * A failure with a code is worded from its code and values. Without a code only the raw error text
 * is left, which goes through `providerWords`. A run without an error text counts as having an
 * empty one, so both get a string.
 */
function Failure({ run: { error = "", code, values } }: { run: CronRun }) {
  const { t } = useTranslation("plugin-cron");
  const reason = code ? failureText({ error, code, values }) : providerWords(error);
  return <p className="text-destructive text-xs wrap-anywhere">{t("lastRun.failed", { reason })}</p>;
}

function Missed({ run: { status, dueAt, lastDueAt } }: { run: CronRun }) {
  const { t } = useTranslation("plugin-cron");
  const first = formatCronTime(dueAt);
  // `lastDueAt` is set when the record covers a span: then the text names the first and the last
  // time. Without it, the one due time stands alone.
  const times = lastDueAt ? t("lastRun.times", { first, last: formatCronTime(lastDueAt) }) : first;
  // The run's status picks the sentence, so each status that can come as `lastMissed` needs its
  // own key under `lastRun`.
  return <p className="text-warning text-xs tabular-nums">{t(`lastRun.${status}`, { times })}</p>;
}

/** Nothing for a project of which only the folder is known. */
function cronWorkspaceLabel(
  { workspaceName, workspacePath }: CronJob,
  t: (key: string) => string,
): string | null {
  // Three cases: a name is shown as it is, a path without a name gives null, and neither of them
  // gives the words for no workspace.
  return workspaceName ?? (workspacePath ? null : t("noWorkspace"));
}
