/*
 * Manages scheduled tasks: it turns requests into stored jobs, reckons their next times and leaves
 * the running itself to the runs. The store holds the state; the one thing kept here is the alarm,
 * which exists from start on. A change of times is written first and then resets the alarm, which
 * reads the earliest next time from the store. When a run begins, the runs call back into
 * createConversation here for the conversation it takes place in.
 */
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { CreateConversationBody, Workspace } from "#service-api/conversations.ts";
import type { CronJob, CronRun, CronTrigger } from "#service-api/crons.ts";
import { type Alarm, startAlarm } from "./alarm.ts";
import { type CronRunsOptions, createCronRuns } from "./runs.ts";
import type { CronStore, StoredJob } from "./store.ts";
import { nextTime } from "./timetable.ts";

export type Crons = ReturnType<typeof createCrons>;

type Place = Pick<CreateConversationBody["extra"], "workspace" | "workspaceId">;

export interface CronsOptions extends Pick<CronRunsOptions, "liveConversation" | "onEvent" | "log"> {
  store: CronStore;
  /** Undefined for a project that was deleted. */
  findProject(id: string): Workspace | undefined;
  findProjectByFolder(path: string): Workspace | undefined;
  /** The place of a conversation, for another one beside it; fails for one that is gone. */
  placeOf(conversationId: string): Place;
  createConversation(conversation: { name: string; extra: CreateConversationBody["extra"] }): { id: string };
  agentIds(): string[];
}

export interface CronInput {
  name: string;
  prompt: string;
  trigger: CronTrigger;
  agentId: string;
  /** Its project becomes the task's, too. */
  conversationId?: string | undefined;
  workspaceId?: string | undefined;
  createdBy?: "user" | "agent" | undefined;
}

/**
 * The agent can't be changed, and a project can be replaced but not taken away.
 */
export type CronPatch = Partial<Pick<CronInput, "name" | "prompt" | "trigger" | "workspaceId">>;

/** The tasks that the user and his agents have set up for later. */
export function createCrons(options: CronsOptions) {
  const { store, findProject, findProjectByFolder, placeOf, agentIds } = options;
  // createConversation comes after the spread, so the runs get the function below, which takes a
  // job, and not the one from the options.
  const runs = createCronRuns({ ...options, createConversation });
  let alarm: Alarm | undefined;

  function existing(id: string): StoredJob {
    const job = store.find(id);
    if (!job) throw new ServiceFailure(404, "This task no longer exists.", { code: "cron_gone" });
    return job;
  }

  /** A project that was deleted and added again is the same one to the task. */
  function projectOf({ workspaceId, folder }: StoredJob): Workspace | undefined {
    if (!workspaceId) return undefined;
    return findProject(workspaceId) ?? (folder ? findProjectByFolder(folder) : undefined);
  }

  // Project and agent are checked when the task runs, since both may have gone after it was set
  // up. These failures aren't a 503, so the runs count them towards pausing the task.
  function createConversation(job: StoredJob): string {
    const project = projectOf(job);
    if (job.workspaceId && !project)
      throw new ServiceFailure(404, "This project no longer exists.", { code: "project_gone" });
    if (!agentIds().includes(job.agentId))
      throw new ServiceFailure(404, "This agent no longer exists.", { code: "agent_gone" });
    // A project gives its present path and id, which may differ from those in the job. Otherwise
    // the job's folder serves, and without one noProject is set.
    const place = project
      ? { workspace: project.path, workspaceId: project.id }
      : { workspace: job.folder ?? "", ...(!job.folder && { noProject: true }) };
    const { name, agentId, trigger } = job;
    const { id } = options.createConversation({
      name,
      extra: {
        ...place,
        backend: agentId,
        cronId: job.id,
        ...(trigger.type === "cron" && { cronTz: trigger.tz }),
      },
    });
    return id;
  }

  function toCronJob(job: StoredJob): CronJob {
    const { id, name, prompt, trigger, agentId, status, consecutiveFailures, nextRunAt } = job;
    const project = projectOf(job);
    return {
      id,
      name,
      prompt,
      trigger,
      agentId,
      status,
      running: store.isRunning(job.number),
      consecutiveFailures,
      workspaceMissing: job.workspaceId !== null && !project,
      nextRunAt,
      workspaceName: project?.name ?? null,
      workspacePath: project?.path ?? job.folder,
      lastRun: store.latestRun(job.number) ?? null,
      lastMissed: store.latestMissed(job.number) ?? null,
    };
  }

  // The order matters: reset reads the next time from the store, so the change has to be there
  // already. The job is then read again, so the answer shows what was saved.
  function change(job: StoredJob, patch: Parameters<CronStore["update"]>[1]): CronJob {
    store.update(job.number, patch);
    alarm?.reset();
    return toCronJob(existing(job.id));
  }

  /** The first time from now on. One that has just passed is made up for at once. */
  const timesFromNow = (trigger: CronTrigger) => ({
    nextRunAt: trigger.type === "once" ? trigger.at : nextTime(trigger, Date.now()),
    reckonedAt: Date.now(),
  });

  return {
    list: (): CronJob[] => store.all().map(toCronJob),

    create({ conversationId, workspaceId, createdBy = "user", ...task }: CronInput): CronJob {
      // A project that is named outright wins. The conversation isn't looked up then, so one that
      // is gone doesn't make this fail.
      const place = conversationId && !workspaceId ? placeOf(conversationId) : undefined;
      const job = store.insert({
        ...task,
        workspaceId: workspaceId ?? place?.workspaceId ?? null,
        folder: place?.workspaceId ? null : place?.workspace || null,
        createdBy,
        ...timesFromNow(task.trigger),
      });
      alarm?.reset();
      return toCronJob(job);
    },

    update(id: string, patch: CronPatch): CronJob {
      const job = existing(id);
      // A paused task takes the new trigger but stays paused, and resume reckons its times. One
      // that is done becomes active again.
      const isNewTime = patch.trigger && job.status !== "paused";
      return change(job, {
        ...patch,
        ...(patch.workspaceId && { folder: null }),
        ...(isNewTime && { status: "active", ...timesFromNow(patch.trigger as CronTrigger) }),
      });
    },

    remove(id: string): void {
      store.remove(existing(id).number);
      alarm?.reset();
    },

    pause(id: string): CronJob {
      const job = existing(id);
      if (job.status !== "active") return toCronJob(job);
      // A run that is due but hasn't begun would otherwise still start at a later look. One that
      // is going on is left to end.
      store.withdrawDue(job.number);
      // Zero failures mark a pause by request; a pause after failures keeps its count.
      return change(job, { status: "paused", consecutiveFailures: 0, nextRunAt: null });
    },

    /** What has made it fail is taken for mended. */
    resume(id: string): CronJob {
      const job = existing(id);
      if (job.status !== "paused") return toCronJob(job);
      // A single time that passed during the pause becomes the next time again, and the alarm
      // rings at once. The runs then begin it or, when it is more than 24 hours late, note it as
      // missed.
      return change(job, { status: "active", consecutiveFailures: 0, ...timesFromNow(job.trigger) });
    },

    /** Runs it now and answers the conversation. */
    trigger(id: string): { conversationId: string } {
      const job = existing(id);
      // This also counts a run that is due but hasn't begun. The status isn't asked, so paused and
      // done tasks can be run this way.
      if (store.isRunning(job.number))
        throw new ServiceFailure(409, "This task is running already.", { code: "cron_running" });
      return { conversationId: runs.beginNow(job) };
    },

    /** Should the user add it again, it is known by its folder. */
    noteProjectDeleted: ({ id, path }: Pick<Workspace, "id" | "path">) => store.leaveProject(id, path),

    runs: (id: string): CronRun[] => store.runs(existing(id).number),

    /** Runs what is due, from now until `stop`. */
    start(): void {
      // Has to come before the alarm, which looks at once: that look may mark runs as running, and
      // endBroken would then fail them as broken off.
      runs.endBroken();
      alarm = startAlarm({ nextTime: store.nextTime, onTime: runs.look });
    },
    stop(): void {
      alarm?.stop();
      runs.stop();
    },
  };
}
