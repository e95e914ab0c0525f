/*
 * Reads, creates, copies, stops, deletes and waits on Slurm batch jobs through the platform's HPC
 * API. Records from the wire pass through the FIELDS table into snapshots, whose methods call back
 * into the service with the job's id. Creation settles scope, spec, memory, retention and counts
 * before the request goes out, and copying is a creation filled in from an existing job. The
 * status lists decide both whether a stop or a deletion may be sent and when a wait ends. Events,
 * logs, metrics and inspection are handed on to the neighbouring modules.
 */
import { compactRecord, countOf, type Given, listItems, named, pascal } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged, privatePositiveInteger } from "../../calls/paging.ts";
import { askAside, byMessage } from "../../calls/side-queries.ts";
import { at, flag, list, number, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import { type PrivateWaitOptions, waitForState } from "../../calls/waiting.ts";
import { VantrelError } from "../../core/errors.ts";
import type { LocalPathPolicy } from "../../core/local-path-policy.ts";
import { filledText, isRecord, recordOf, type Wire } from "../../core/values.ts";
import type { PrivateApi } from "../api.ts";
import type { PrivateVantrelContext } from "../context.ts";
import { answeredId, configurationError, type PrivateScope, PrivateService } from "../service.ts";
import {
  getHpcLogs,
  getHpcMetrics,
  getHpcMetricsBatch,
  type HpcInspectOptions,
  type HpcLogQuery,
  type HpcMetricQuery,
  inspectHpcJob,
  listHpcEvents,
  listHpcInstanceEvents,
  listHpcInstances,
  type MetricTimeRange,
} from "./hpc-inspection.ts";
import { downloadHpcLogs, type LogDownloadOptions } from "./hpc-log-download.ts";
import type { PrivateResourceSpec, PrivateResourceSpecsService } from "./resource-specs.ts";

/**
 * These two constants must stand above FIELDS, whose initializer calls them while the module
 * loads. group and firstTrue are function declarations, so they are hoisted and can stay at the
 * bottom.
 */
const filled = (fallback: string, ...places: string[]) => firstTrue<string>("string", fallback, places);
/**
 * Zero counts as absent: CpuCount 0 in the price and Cpu 16 in the cluster spec give 16, and 0
 * comes out only when no place has more.
 */
const nonZero = (...places: string[]) => firstTrue<number>("number", 0, places);

/**
 * PrivateHpcJob is derived from this table, so a key added or renamed here changes the public
 * type. copy, the status checks and the waits read jobs by these names.
 */
const FIELDS = {
  jobId: text("JobId"),
  name: text("JobName", "Name"),
  status: text("Status"),
  workspaceId: text("WorkspaceId"),
  projectId: text("ProjectId"),
  logicComputeGroupId: text("LogicComputeGroupId"),
  image: text("SlurmClusterSpec.Image"),
  imageType: text("SlurmClusterSpec.ImageType"),
  entrypoint: text("SbatchScript.Entrypoint"),
  resourceSpec: group({
    specId: filled(
      "",
      "ResourceSpecPrice.QuotaId",
      "ResourceSpecPrice.SpecId",
      "SlurmClusterSpec.PredefQuotaId",
    ),
    cpuCount: nonZero("ResourceSpecPrice.CpuCount", "SlurmClusterSpec.Cpu"),
    gpuCount: nonZero("ResourceSpecPrice.GpuCount"),
    memoryGi: nonZero("ResourceSpecPrice.MemorySizeGib", "SlurmClusterSpec.MemGi"),
  }),
  instanceCount: number("SlurmClusterSpec.InstanceCount"),
  numberOfTasks: number("SbatchScript.NumberOfTasks"),
  cpusPerTask: number("SbatchScript.CpusPerTask"),
  memoryPerCpu: text("SbatchScript.MemoryPerCpu"),
  memoryPerNode: text("SbatchScript.MemoryPerNode"),
  jobMaxTime: text("SbatchScript.JobMaxTime"),
  enableHyperThreading: flag("SbatchScript.EnableHyperThreading"),
  workingDirectory: text("WorkingDir"),
  creator: group({ id: text("CreatedBy.Id"), name: text("CreatedBy.Name") }),
  priority: number("TaskPriority", "Priority"),
  ttlAfterJobFinishSeconds: number("TtlAfterJobFinishSeconds"),
  enableNotification: flag("EnableNotification"),
  // Renames the wire keys for callers; the same records stay available under their wire names as
  // datasetInfo.
  datasets: (job: Wire) =>
    listItems(job.DatasetInfo).map(({ DatasetId: datasetId, VersionId: versionId, Path: path }) =>
      compactRecord({ datasetId, versionId, path }),
    ),
  runtimeAttributes: list({ key: text("Key"), values: at<string[]>([], "Values") }, "RuntimeAttributes"),
  isPublicpathReadonly: flag("IsPublicpathReadonly"),
  createdAt: text("CreatedAt", "Timeline.CreatedAt"),
  startedAt: text("StartAt", "Timeline.StartedAt"),
  finishedAt: text("FinishedAt", "Timeline.FinishedAt"),
  stoppedAt: text("StoppedAt", "Timeline.StoppedAt"),
};

const CONFIG = {
  workspaceId: text("WorkspaceId"),
  predefNodeSpec: text("PredefNodeSpec"),
  autoStopRuleset: text("AutoStopRuleset"),
  enableAutoStop: flag("EnableAutoStop"),
  enableMaxRunningTime: flag("EnableMaxRunningTime"),
  maxRunningTimeDays: number("MaxRunningTimeDays"),
  maxRunningTimeHours: number("MaxRunningTimeHours"),
  maxRunningTimeMinutes: number("MaxRunningTimeMinutes"),
};

/**
 * The table both types the options of list (through Given) and picks what named puts into the
 * request. listMine depends on createdBy being in it.
 */
const LIST = pascal("keyword", "status", "createdBy", "node", "sorters", "projectIds", "ownerProjectIds");
/**
 * taskPriority is no flag, but it is sent in the same way: the table only says which options are
 * passed on, and JobOptions gives this one its number type.
 */
const FLAGS = pascal("enableHyperThreading", "isPublicpathReadonly", "taskPriority");
/**
 * Shared by create, which checks these counts, and copy, which carries them over from the source
 * job. The literal types let both index their input by field.
 */
const COUNTS = ["instanceCount", "numberOfTasks", "cpusPerTask"] as const;

/**
 * This list and the next have no status in common. A job in FAILED_RETAINING or
 * SUCCEEDED_RETAINING can be stopped but not yet deleted.
 */
const STOPPABLE_STATUSES = ["QUEUEING", "CREATING", "RUNNING", "FAILED_RETAINING", "SUCCEEDED_RETAINING"];
const DELETABLE_STATUSES = ["CREATE_FAILED", "SUCCEEDED", "FAILED", "STOPPED"];
/**
 * A retained job has already finished its work, so a wait for completion does not sit through the
 * retention.
 */
const SUCCEEDED = ["SUCCEEDED", "SUCCEEDED_RETAINING"];
/**
 * STOPPED belongs here, so waiting for a job that somebody stops ends as a failure. A status in
 * neither this list nor SUCCEEDED keeps a wait going.
 */
const FAILED = ["CREATE_FAILED", "FAILED", "FAILED_RETAINING", "STOPPED"];

/**
 * The keys are also the units that retentionAfterFinish accepts, so a new unit needs only an entry
 * here.
 */
const UNIT_SECONDS = { minute: 60, hour: 3600, day: 86_400 };
/**
 * Gi and Mi are binary, G and M decimal: 4Gi is 4096 mebibytes, while 4G is about 3814.7.
 */
const UNIT_MEBIBYTES = { Gi: 1024, G: 1e9 / 2 ** 20, Mi: 1, M: 1e6 / 2 ** 20 };

/**
 * A job shows the state at the time it was read. refresh, stop and the waits resolve to a newly
 * read job, so callers should go on with the returned one.
 */
export type PrivateHpcJob = Read<typeof FIELDS> & {
  readonly raw: Wire;
  readonly datasetInfo: Wire[];
  refresh(): Promise<PrivateHpcJob>;
  stop(): Promise<PrivateHpcJob>;
  waitRunning(options?: PrivateWaitOptions): Promise<PrivateHpcJob>;
  waitCompleted(options?: HpcWaitOptions): Promise<PrivateHpcJob>;
  inspect(options?: HpcInspectOptions): ReturnType<PrivateHpcJobsService["inspect"]>;
  delete(): Promise<void>;
};

/**
 * waitRunning does not offer this option, and #wait heeds it only when the target is completion.
 */
interface HpcWaitOptions extends PrivateWaitOptions {
  /** False answers a failed job instead of failing. */
  throwOnFailure?: boolean;
}

/**
 * The retention can be given as a value with a unit or directly in seconds;
 * resolveRetentionSeconds refuses both together.
 */
interface JobOptions extends PrivateScope, Given<typeof FLAGS> {
  taskPriority?: number;
  imageType?: string;
  instanceCount?: number;
  numberOfTasks?: number;
  cpusPerTask?: number;
  retentionAfterFinish?: { value: number; unit: keyof typeof UNIT_SECONDS };
  ttlAfterFinishSeconds?: number;
  runtimeAttributes?: readonly { key: string; values: readonly string[] }[];
}

export interface PrivateHpcCreation extends JobOptions {
  name: string;
  image: string;
  entrypoint: string;
  memoryPerCpu: string;
  /** Its id, or its record as it was listed. */
  resourceSpec: string | PrivateResourceSpec;
}

type ListOptions = Given<typeof LIST> & PageOptions & Pick<PrivateScope, "workspaceId">;

/** Slurm batch jobs. */
export class PrivateHpcJobsService extends PrivateService {
  readonly resourceSpecs: PrivateResourceSpecsService;

  constructor(api: PrivateApi, context: PrivateVantrelContext, resourceSpecs: PrivateResourceSpecsService) {
    super(api, context);
    this.resourceSpecs = resourceSpecs;
  }

  /**
   * Whatever is refused here is refused before createJob is called, so a configuration error means
   * that no job was made. The checks that need no listing of specs come first, apart from the
   * counts.
   */
  async create(input: PrivateHpcCreation): Promise<PrivateHpcJob> {
    const scope = this.resolveScope(input);
    const { resourceSpec, taskPriority } = input;
    const specId = specIdOf(resourceSpec);
    if (!specId) throw configurationError("创建 Private HPC Job 必须提供有效的 resourceSpec/SpecId");
    // Only a listed record names its compute group; for a plain id, membership is settled by the
    // listing further down.
    if (isRecord(resourceSpec) && resourceSpec.logicComputeGroupId !== scope.logicComputeGroupId)
      throw configurationError("resourceSpec 不属于所选 logicComputeGroupId");
    const memoryPerCpu = filledText(input.memoryPerCpu);
    if (!memoryPerCpu) throw configurationError("当前 Private CreateJob 只支持 memoryPerCpu，必须提供该字段");
    // Called for its errors alone: "4GB" or "0Gi" stops here, before the specs are requested.
    parseMemoryMi(memoryPerCpu);
    const retention = resolveRetentionSeconds(input);
    // The listing uses the job's own scope and priority, so a spec that is missing from it is
    // refused even if its id is valid elsewhere.
    const specs = await this.resourceSpecs.list({ ...scope, purpose: "hpc", taskPriority });
    if (!specs.some((spec) => spec.specId === specId)) {
      throw configurationError("resourceSpec 不属于当前 scope 的 HPC 资源规格", {
        specId,
        logicComputeGroupId: scope.logicComputeGroupId,
      });
    }
    // An omitted count passes. copy turns the zeros of its source into omitted counts because of
    // this check.
    for (const field of COUNTS) {
      if (input[field] !== undefined) privatePositiveInteger(input[field], field, "必须为正整数");
    }
    // Retention goes out in seconds whichever option gave it, and the FLAGS options are added by
    // named under their wire names.
    const answer = await this.api.hpc.createJob(
      compactRecord({
        Name: input.name,
        WorkspaceId: scope.workspaceId,
        ProjectId: scope.projectId,
        LogicComputeGroupId: scope.logicComputeGroupId,
        SpecId: specId,
        Image: input.image,
        Entrypoint: input.entrypoint,
        MemoryPerCpu: memoryPerCpu,
        ImageType: filledText(input.imageType),
        InstanceCount: input.instanceCount,
        TtlAfterFinishSeconds: retention,
        NumberOfTasks: input.numberOfTasks,
        CpusPerTask: input.cpusPerTask,
        ...named(FLAGS, input),
        RuntimeAttributes: input.runtimeAttributes?.map(({ key, values }) => ({ Key: key, Values: values })),
      }),
    );
    const { SubCode: subCode, SubMsg: subMessage } = answer;
    const jobId = answeredId(answer, "JobId", "CreateJob", { subCode, subMessage });
    // From here on the job exists, so an error while reading it back does not mean that nothing
    // was created. afterCreation therefore gets the id separately from the read.
    return afterCreation(jobId, () => this.get(jobId));
  }

  /** Only what a creation can express is copied: no datasets, no working directory, no longest run time. */
  async copy({
    copyFromJobId,
    ...changes
  }: Partial<PrivateHpcCreation> & { copyFromJobId: string }): Promise<PrivateHpcJob> {
    const source = await this.get(copyFromJobId);
    // Only a missing change falls back to the source. An empty text in the changes is kept by ??
    // and then refused by the next test.
    const memoryPerCpu = changes.memoryPerCpu ?? source.memoryPerCpu;
    if (!memoryPerCpu) {
      throw configurationError(
        "源 HPC Job 未返回 memoryPerCpu；当前 CreateJob 不支持从 memoryPerNode 可靠换算，无法复制",
      );
    }
    // Zero in the source stands for "not set", and create would refuse it as a count. A source
    // with 2 instances and 0 CPUs per task yields 2 and undefined.
    const aboveZero = (count: number) => (count > 0 ? count : undefined);
    const counts = COUNTS.map((field) => [field, changes[field] ?? aboveZero(source[field])]);
    // Going through create puts the copy under the same checks, including the listing of specs:
    // moving to another compute group while keeping the source's spec works only if that group
    // offers it too. A changed retentionAfterFinish blanks ttlAfterFinishSeconds, since create
    // refuses the pair.
    return this.create({
      name: filledText(changes.name) ?? `${source.name}-copy`,
      image: filledText(changes.image) ?? source.image,
      entrypoint: filledText(changes.entrypoint) ?? source.entrypoint,
      imageType: changes.imageType ?? source.imageType,
      memoryPerCpu,
      resourceSpec:
        changes.resourceSpec && specIdOf(changes.resourceSpec)
          ? changes.resourceSpec
          : source.resourceSpec.specId,
      workspaceId: changes.workspaceId ?? source.workspaceId,
      projectId: changes.projectId ?? source.projectId,
      logicComputeGroupId: changes.logicComputeGroupId ?? source.logicComputeGroupId,
      ...Object.fromEntries(counts),
      retentionAfterFinish: changes.retentionAfterFinish,
      ttlAfterFinishSeconds: changes.retentionAfterFinish
        ? undefined
        : (changes.ttlAfterFinishSeconds ?? aboveZero(source.ttlAfterJobFinishSeconds)),
      enableHyperThreading: changes.enableHyperThreading ?? source.enableHyperThreading,
      isPublicpathReadonly: changes.isPublicpathReadonly ?? source.isPublicpathReadonly,
      taskPriority: changes.taskPriority ?? source.priority,
      runtimeAttributes: changes.runtimeAttributes ?? source.runtimeAttributes,
    });
  }

  async get(jobId: string): Promise<PrivateHpcJob> {
    return this.#job(await this.api.hpc.getJob({ JobId: jobId }));
  }

  async list(options: ListOptions = {}): Promise<{ jobs: PrivateHpcJob[]; total: number }> {
    const answer = await this.api.hpc.listJobs({
      WorkspaceId: this.requireScope("workspaceId", options.workspaceId),
      ...paged("privateHpcJobs", options),
      ...named(LIST, options),
    });
    // The total is taken from the answer's TotalCount, not from the number of jobs on this page.
    return {
      jobs: listItems(answer, ["Items"]).map((raw) => this.#job(raw)),
      total: countOf(answer.TotalCount),
    };
  }

  /**
   * The caller's own id is spread last and so replaces any createdBy in the options. A missing
   * workspace fails before the user id is looked up.
   */
  async listMine(options: ListOptions = {}): ReturnType<PrivateHpcJobsService["list"]> {
    const workspaceId = this.requireScope("workspaceId", options.workspaceId);
    return this.list({ ...options, workspaceId, createdBy: await this.ownUserId() });
  }

  /**
   * Reads the status, sends the stop and reads the job again. It does not wait for STOPPED, so the
   * returned job may still show an earlier status.
   */
  async stop(jobId: string): Promise<PrivateHpcJob> {
    await this.#requireStatus(jobId, STOPPABLE_STATUSES, "停止");
    await this.api.hpc.stopJob({ JobId: jobId });
    return this.get(jobId);
  }

  /**
   * A running job has to be stopped first, and must have reached a deletable status by the time of
   * this call.
   */
  async delete(jobId: string): Promise<void> {
    await this.#requireStatus(jobId, DELETABLE_STATUSES, "删除");
    await this.api.hpc.deleteJob({ JobId: jobId });
  }

  /**
   * Only RUNNING satisfies this wait. A job that has already succeeded can no longer reach it, so
   * that fails with HPC_JOB_FAILED as well.
   */
  waitRunning(jobId: string, options?: PrivateWaitOptions): Promise<PrivateHpcJob> {
    return this.#wait(jobId, "running", options);
  }

  waitCompleted(jobId: string, options?: HpcWaitOptions): Promise<PrivateHpcJob> {
    return this.#wait(jobId, "completed", options);
  }

  async getWorkingDirectory({ workspaceId, projectId }: PrivateScope = {}): Promise<string | null> {
    const answer: unknown = await this.api.hpc.getUserProjectWorkingDir({
      WorkspaceId: this.requireScope("workspaceId", workspaceId),
      ProjectId: this.requireScope("projectId", projectId),
    });
    // The answer may be the directory itself or a record holding it under Data. Empty text and
    // other types become null, so callers have one case to test.
    const directory = isRecord(answer) ? answer.Data : answer;
    return typeof directory === "string" && directory ? directory : null;
  }

  async getWorkspaceConfig(workspaceId?: string): Promise<Read<typeof CONFIG>> {
    const body = { WorkspaceId: this.requireScope("workspaceId", workspaceId) };
    return read(CONFIG, await this.api.hpc.getHpcConfigByWorkspaceId(body));
  }

  /** All that one wants to know before creating a job. */
  async prepare({ taskPriority, ...given }: PrivateScope & { taskPriority?: number } = {}) {
    // A scope that cannot be resolved fails the whole call; the four questions below may fail one
    // by one.
    const scope = this.resolveScope(given);
    const { answers, failures } = await askAside({
      workspaceConfig: () => this.getWorkspaceConfig(scope.workspaceId),
      scheduleConfig: () => this.api.hpc.getHpcScheduleConfig({ WorkspaceId: scope.workspaceId }),
      workingDirectory: () => this.getWorkingDirectory(scope),
      resourceSpecs: () => this.resourceSpecs.list({ ...scope, purpose: "hpc", taskPriority }),
    });
    // A failed question leaves null, or an empty list for the specs, and is reported in
    // partialErrors. An empty resourceSpecs therefore means "none offered" only if its question
    // did not fail.
    return {
      scope,
      workspaceConfig: answers.workspaceConfig ?? null,
      scheduleConfig: answers.scheduleConfig ?? null,
      workingDirectory: answers.workingDirectory ?? null,
      resourceSpecs: answers.resourceSpecs ?? [],
      partialErrors: failures.map(byMessage),
    };
  }

  listEvents(query: Parameters<typeof listHpcEvents>[1]) {
    return listHpcEvents(this.api, query);
  }

  listInstances(query: Parameters<typeof listHpcInstances>[1]) {
    return listHpcInstances(this.api, query);
  }

  listInstanceEvents(query: Parameters<typeof listHpcInstanceEvents>[1]) {
    return listHpcInstanceEvents(this.api, query);
  }

  getLogs(query: HpcLogQuery) {
    return getHpcLogs(this.api, query);
  }

  getResourceMetrics(query: HpcMetricQuery) {
    return getHpcMetrics(this, query);
  }

  getResourceMetricsBatch(query: { jobIds: string[]; timeRange: MetricTimeRange; metricTypes?: string[] }) {
    return getHpcMetricsBatch(this.api, query);
  }

  /**
   * Receives the service itself, not just its API client, as getResourceMetrics and downloadLogs
   * do; the download, for one, calls get on it.
   */
  inspect(jobId: string, options?: HpcInspectOptions) {
    return inspectHpcJob(this, jobId, options);
  }

  downloadLogs(jobId: string, path: string, policy: LocalPathPolicy, options?: LogDownloadOptions) {
    return downloadHpcLogs(this, jobId, path, policy, options);
  }

  /**
   * The status is read afresh instead of being taken from a snapshot the caller holds. Anything
   * outside the list is refused, an unknown or empty status included.
   */
  async #requireStatus(jobId: string, allowed: readonly string[], deed: string): Promise<void> {
    const { status } = await this.get(jobId);
    if (!allowed.includes(status))
      throw configurationError(`HPC Job ${jobId} 当前状态 ${status} 不允许${deed}`);
  }

  #wait(
    jobId: string,
    target: "running" | "completed",
    options: HpcWaitOptions = {},
  ): Promise<PrivateHpcJob> {
    const messages = { aborted: "HPC Job 等待已取消", timedOut: "等待 HPC Job 状态超时", details: { jobId } };
    // The callback decides each round: a job ends the wait, undefined asks for another round, and
    // an error ends it as a failure.
    return waitForState(options, 5000, messages, async () => {
      const job = await this.get(jobId);
      const status = job.status.toUpperCase();
      const hasSucceeded = SUCCEEDED.includes(status);
      if (target === "running" ? status === "RUNNING" : hasSucceeded) return job;
      // QUEUEING or CREATING ends up here for either target, and RUNNING does when the target is
      // completion.
      if (!hasSucceeded && !FAILED.includes(status)) return undefined;
      if (target === "completed" && options.throwOnFailure === false) return job;
      // Reached by a failed or stopped job, and by a succeeded one when the target was RUNNING.
      throw new VantrelError("HPC_JOB_FAILED", `HPC Job ${jobId} 未达到 ${target}，当前状态 ${status}`, {
        details: { jobId, status },
      });
    });
  }

  /**
   * Jobs from get and list are both built here. The methods are bound to the id found in the
   * record, not to the one that was asked for.
   */
  #job(raw: Wire): PrivateHpcJob {
    const fields = read(FIELDS, raw);
    const { jobId } = fields;
    return snapshot(fields, {
      raw,
      datasetInfo: listItems(raw.DatasetInfo),
      refresh: () => this.get(jobId),
      stop: () => this.stop(jobId),
      waitRunning: (options?: PrivateWaitOptions) => this.waitRunning(jobId, options),
      waitCompleted: (options?: HpcWaitOptions) => this.waitCompleted(jobId, options),
      inspect: (options?: HpcInspectOptions) => this.inspect(jobId, options),
      delete: () => this.delete(jobId),
    });
  }
}

function specIdOf(spec: string | PrivateResourceSpec | undefined): string | undefined {
  return filledText(typeof spec === "string" ? spec : spec?.specId);
}

/** The text itself is sent; this only says whether the platform will understand it. */
export function parseMemoryMi(memory: string): number {
  // The pattern allows no sign, space or other unit. Without a match the destructuring of []
  // leaves unit undefined, which the next line reports. "1.5Gi" splits into 1.5 and Gi and gives
  // 1536.
  const [, amount, unit] = /^(\d+(?:\.\d+)?)(Gi|G|Mi|M)$/.exec(memory) ?? [];
  if (!unit) throw configurationError("HPC 内存只支持明确的 Gi、G、Mi、M 单位");
  const mebibytes = Number(amount) * UNIT_MEBIBYTES[unit as keyof typeof UNIT_MEBIBYTES];
  // Catches zero amounts, and digit strings so long that Number turns them into Infinity.
  if (!(Number.isFinite(mebibytes) && mebibytes > 0)) throw configurationError("HPC 内存必须大于 0");
  return mebibytes;
}

/**
 * Gives undefined when neither option is set, so no retention is chosen on the caller's behalf. A
 * value of 2 with the unit day gives 172800.
 */
function resolveRetentionSeconds({
  retentionAfterFinish,
  ttlAfterFinishSeconds,
}: JobOptions): number | undefined {
  // Compared with undefined, so even ttlAfterFinishSeconds 0 conflicts with a
  // retentionAfterFinish.
  if (retentionAfterFinish && ttlAfterFinishSeconds !== undefined)
    throw configurationError("retentionAfterFinish 与 ttlAfterFinishSeconds 不能同时提供");
  if (!retentionAfterFinish) {
    return ttlAfterFinishSeconds === undefined
      ? undefined
      : privatePositiveInteger(ttlAfterFinishSeconds, "ttlAfterFinishSeconds", "必须为正整数");
  }
  const { value, unit } = retentionAfterFinish;
  const seconds =
    privatePositiveInteger(value, "retentionAfterFinish.value", "必须为正整数") * UNIT_SECONDS[unit];
  // The value can be a fine integer by itself and still leave the exact range once multiplied by
  // up to 86400.
  if (!Number.isSafeInteger(seconds)) throw configurationError("retentionAfterFinish 超出安全范围");
  return seconds;
}

/**
 * Turns a table into a reader of the same record, which lets FIELDS hold nested objects whose
 * paths still start at the job's root.
 */
function group<Table extends Parameters<typeof read>[0]>(table: Table): (record: Wire) => Read<Table> {
  return (record) => read(table, record);
}

/** The first place that holds something other than "" or 0: the platform fills in the places that it knows. */
function firstTrue<T>(type: "string" | "number", fallback: T, places: string[]): (record: Wire) => T {
  // Places are split once, when the table is built. They must have exactly two parts, as in
  // "SlurmClusterSpec.Cpu"; the cast hides any other length from the type checker.
  const paths = places.map((place) => place.split(".") as [string, string]);
  return (record) => {
    const values = paths.map(([outer, inner]) => recordOf(record[outer])[inner]);
    // The type test also passes over a number that arrives as text: "16" is skipped where a number
    // is wanted.
    return (values.find((value) => typeof value === type && value) as T | undefined) ?? fallback;
  };
}
