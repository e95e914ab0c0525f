import { countOf, type Given, listItems, named, pascal, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged, privatePositiveInteger } from "../../calls/paging.ts";
import { allSettledWithConcurrency, askAside, byError, type SideFailure } from "../../calls/side-queries.ts";
import { type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import { type PrivateWaitOptions, waitForState } from "../../calls/waiting.ts";
import { VantrelError } from "../../core/errors.ts";
import type { Wire } from "../../core/values.ts";
import { answeredId, configurationError, type PrivateScope, PrivateService } from "../service.ts";
import type { PrivateResourceSpec } from "./resource-specs.ts";

const FIELDS = {
  jobId: text("JobId"),
  name: text("Name"),
  status: text("Status"),
  framework: text("Framework"),
  command: text("Command"),
  workspaceId: text("WorkspaceId"),
  projectId: text("ProjectId"),
  logicComputeGroupId: text("LogicComputeGroupId"),
  createdAt: text("CreatedAt"),
  finishedAt: text("FinishedAt"),
};

const OPTIONAL = pascal(
  "description",
  "autoFaultTolerance",
  "taskPriority",
  "maxRunningTimeMs",
  "reserveOnFailMs",
  "reserveOnSuccessMs",
  "tbSummaryPath",
  "enableNotification",
  "datasetInfo",
  "enableTroubleshoot",
  "faultToleranceMaxRetry",
  "faultToleranceRetryIntervalSec",
  "excludeNodes",
  "isPublicpathReadonly",
  "specifiedNodes",
  "preCheckItems",
  "runtimeAttributes",
);

const LIST = {
  ...pascal("keyword", "framework", "status", "createdBy", "node", "sorters", "jobIds"),
  statuses: "StatusList",
  ...pascal("projectIds", "ownerProjectIds", "nodeId", "createdAtBegin", "createdAtEnd"),
};

const SUCCEEDED = ["job_succeeded", "job_success_reserving"];
const FAILED = ["job_failed", "job_create_failed", "job_fail_reserving", "job_stopped"];

const MOST_ROWS = { eventPageSize: 100, instancePageSize: 20, instanceEventPageSize: 100, logPageSize: 100 };
const MOST_INSTANCE_IDS = 10;
const INSTANCES_AT_ONCE = 3;

export type PrivateTrainJob = Read<typeof FIELDS> & {
  readonly raw: Wire;
  refresh(): Promise<PrivateTrainJob>;
  waitReady(options?: TrainWaitOptions): Promise<PrivateTrainJob>;
  waitCompleted(options?: TrainWaitOptions): Promise<PrivateTrainJob>;
  stop(): Promise<PrivateTrainJob>;
  delete(): Promise<void>;
  inspect(options?: TrainInspectOptions): ReturnType<PrivateTrainService["inspect"]>;
};

export interface PrivateTrainCreation extends PrivateScope, Given<typeof OPTIONAL> {
  name: string;
  framework: string;
  command: string;
  imageAddress: string;
  imageType?: string;
  /** Its id, or its record as it was listed. */
  resourceSpec: string | PrivateResourceSpec;
  replicas?: number;
  sharedMemoryGi?: number;
  envs?: Record<string, unknown>;
}

interface TrainWaitOptions extends PrivateWaitOptions {
  /** False answers a failed job instead of failing. */
  throwOnFailure?: boolean;
}

type ListOptions = Given<typeof LIST> & PageOptions & Pick<PrivateScope, "workspaceId">;

interface TrainInspectOptions {
  eventPage?: number;
  eventPageSize?: number;
  instancePage?: number;
  instancePageSize?: number;
  includeInstanceEvents?: boolean;
  instanceIds?: readonly string[];
  instanceEventPage?: number;
  instanceEventPageSize?: number;
  includeLogs?: boolean;
  logPage?: number;
  logPageSize?: number;
}

export class PrivateTrainService extends PrivateService {
  async create(input: PrivateTrainCreation): Promise<PrivateTrainJob> {
    const { resourceSpec, envs } = input;
    const group = this.requireScope("logicComputeGroupId", input.logicComputeGroupId);
    const specId = typeof resourceSpec === "string" ? resourceSpec : resourceSpec?.specId;
    if (!specId) throw configurationError("创建 Private Train Job 必须提供有效的 resourceSpec/SpecId");
    const specGroup = typeof resourceSpec === "string" ? "" : resourceSpec.logicComputeGroupId;
    if (specGroup && specGroup !== group)
      throw configurationError("resourceSpec 不属于所选 logicComputeGroupId");
    const answer = await this.api.train.createJob({
      Name: input.name,
      WorkspaceId: this.requireScope("workspaceId", input.workspaceId),
      ProjectId: this.requireScope("projectId", input.projectId),
      LogicComputeGroupId: group,
      Framework: input.framework,
      Command: input.command,
      FrameworkConfig: [
        {
          Image: input.imageAddress,
          ImageType: input.imageType ?? "SOURCE_PUBLIC",
          InstanceCount: input.replicas ?? 1,
          ShmGi: input.sharedMemoryGi ?? 0,
          SpecId: specId,
        },
      ],
      ...(envs && { Envs: Object.entries(envs).map(([Name, Value]) => ({ Name, Value })) }),
      ...named(OPTIONAL, input),
    });
    const jobId = answeredId(answer, "JobId", "CreateJob");
    const tellsJob = [answer.Name, answer.Status, answer.Framework, answer.Command].some(Boolean);
    return tellsJob ? this.#job(answer) : afterCreation(jobId, () => this.get(jobId));
  }

  async get(jobId: string): Promise<PrivateTrainJob> {
    return this.#job(await this.api.train.getJob({ JobId: jobId }));
  }

  async list(options: ListOptions = {}): Promise<{ jobs: PrivateTrainJob[]; total: number }> {
    const answer = await this.api.train.listJobs({
      ...paged("privateTrainJobs", options),
      WorkspaceId: this.requireScope("workspaceId", options.workspaceId),
      ...named(LIST, options),
    });
    return { jobs: itemsOf(answer).map((raw) => this.#job(raw)), total: countOf(answer.TotalCount) };
  }

  async listMine(options: ListOptions = {}): ReturnType<PrivateTrainService["list"]> {
    return this.list({ ...options, createdBy: await this.ownUserId() });
  }

  async stop(jobId: string): Promise<PrivateTrainJob> {
    await this.api.train.stopJob({ JobId: jobId });
    return this.get(jobId);
  }

  async delete(jobId: string): Promise<void> {
    await this.api.train.deleteJob({ JobId: jobId });
  }

  waitReady(jobId: string, options?: TrainWaitOptions): Promise<PrivateTrainJob> {
    return this.#wait(jobId, "ready", options);
  }

  waitCompleted(jobId: string, options?: TrainWaitOptions): Promise<PrivateTrainJob> {
    return this.#wait(jobId, "completed", options);
  }

  async inspect(jobId: string, options: TrainInspectOptions = {}) {
    const eventPage = inspectPage(options, "eventPage", "eventPageSize");
    const instancePage = inspectPage(options, "instancePage", "instancePageSize");
    const logPage = inspectPage(options, "logPage", "logPageSize");
    const job = await this.get(jobId);
    const home = {
      WorkspaceId: this.requireScope("workspaceId", job.workspaceId),
      ProjectId: this.requireScope("projectId", job.projectId),
    };
    const beside = await askAside({
      events: () => this.#listEvents("job", jobId, eventPage),
      instances: () => this.api.train.listJobInstances({ JobId: jobId, ...instancePage }),
      workdir: () => this.api.train.getJobWorkdir(home),
    });
    const instances = itemsOf(beside.answers.instances);
    const names = textsOf(instances, "Name");
    const instanceEvents = options.includeInstanceEvents
      ? await this.#collectInstanceEvents(inspectInstanceEventIds(jobId, names, options.instanceIds), options)
      : { events: [], failures: [] };
    const logs = await askAside({
      logs:
        options.includeLogs && instances.length > 0
          ? () => this.api.train.getJobLog({ JobId: jobId, ...logPage, Filter: { PodNames: names } })
          : undefined,
    });
    return {
      job,
      events: itemsOf(beside.answers.events),
      eventTotal: countOf(beside.answers.events?.TotalCount),
      instances,
      instanceTotal: countOf(beside.answers.instances?.TotalCount),
      instanceEvents: instanceEvents.events,
      workdir: beside.answers.workdir?.Data ?? null,
      logs: listItems(logs.answers.logs, ["Logs"]),
      logTotal: countOf(logs.answers.logs?.Total),
      partialErrors: [...beside.failures, ...instanceEvents.failures, ...logs.failures].map(byError),
    };
  }

  async #collectInstanceEvents(ids: readonly string[], options: TrainInspectOptions) {
    const page = inspectPage(options, "instanceEventPage", "instanceEventPageSize");
    const outcomes = await allSettledWithConcurrency(ids, INSTANCES_AT_ONCE, async (instanceId) => {
      const answer = await this.#listEvents("instance", instanceId, page);
      return { instanceId, events: itemsOf(answer), total: countOf(answer.TotalCount) };
    });
    return {
      events: outcomes.flatMap((outcome) => (outcome.status === "fulfilled" ? [outcome.value] : [])),
      failures: outcomes.flatMap((outcome, index): SideFailure[] =>
        outcome.status === "rejected" ? [[`instanceEvents:${ids[index]}`, outcome.reason]] : [],
      ),
    };
  }

  #listEvents(kind: "job" | "instance", id: string, page: Wire): Promise<Wire> {
    return this.api.train.listJobEvents({
      ...page,
      Filter: { ObjectType: kind, ObjectIds: [id] },
      Sorter: [{ Field: "last_timestamp", Sort: "ascend" }],
    });
  }

  #wait(
    jobId: string,
    target: "ready" | "completed",
    options: TrainWaitOptions = {},
  ): Promise<PrivateTrainJob> {
    const messages = {
      aborted: "Train Job 等待已取消",
      timedOut: "等待 Train Job 状态超时",
      details: { jobId },
    };
    return waitForState(options, 5000, messages, async () => {
      const job = await this.get(jobId);
      const status = job.status.toLowerCase();
      const hasSucceeded = SUCCEEDED.includes(status);
      if (target === "ready" ? status === "job_running" : hasSucceeded) return job;
      if (!hasSucceeded && !FAILED.includes(status)) return undefined;
      if (target === "completed" && options.throwOnFailure === false) return job;
      throw new VantrelError("JOB_FAILED", `Train Job ${jobId} 未达到 ${target}，当前状态 ${status}`, {
        details: job.raw,
      });
    });
  }

  #job(raw: Wire): PrivateTrainJob {
    const fields = read(FIELDS, raw);
    const { jobId } = fields;
    return snapshot(
      { ...fields, raw },
      {
        refresh: () => this.get(jobId),
        waitReady: (options?: TrainWaitOptions) => this.waitReady(jobId, options),
        waitCompleted: (options?: TrainWaitOptions) => this.waitCompleted(jobId, options),
        stop: () => this.stop(jobId),
        delete: () => this.delete(jobId),
        inspect: (options?: TrainInspectOptions) => this.inspect(jobId, options),
      },
    );
  }
}

function itemsOf(answer: Wire | undefined): Wire[] {
  return listItems(answer, ["Items"]);
}

type PageName = "eventPage" | "instancePage" | "instanceEventPage" | "logPage";

/** An inspection is for one look: pages that are too large are refused, so that nobody takes a part for the whole. */
function inspectPage(options: TrainInspectOptions, page: PageName, size: `${PageName}Size`): Wire {
  const most = MOST_ROWS[size];
  const PageNum = privatePositiveInteger(options[page] ?? 1, page, "必须为正整数");
  const PageSize = privatePositiveInteger(options[size] ?? most, size, "必须为正整数");
  if (PageSize > most)
    throw configurationError(`${size} 不能超过 ${most}`, { field: size, max: most, value: PageSize });
  return { PageNum, PageSize };
}

function inspectInstanceEventIds(jobId: string, names: readonly string[], requested: readonly string[] = []) {
  const distinct = (ids: readonly string[]) => [...new Set(ids.map((id) => id.trim()).filter(Boolean))];
  const ids = distinct(requested);
  if (ids.length > MOST_INSTANCE_IDS) {
    throw configurationError(`单次 inspect 最多查询 ${MOST_INSTANCE_IDS} 个训练实例事件`, {
      maxInstanceIds: MOST_INSTANCE_IDS,
    });
  }
  const own = distinct(names);
  if (ids.length === 0) return own.slice(0, MOST_INSTANCE_IDS);
  const instanceIds = ids.filter((id) => !own.includes(id));
  if (instanceIds.length > 0) {
    throw configurationError(`以下实例不属于 Train Job ${jobId} 的当前实例页：${instanceIds.join(", ")}`, {
      jobId,
      instanceIds,
    });
  }
  return ids;
}
