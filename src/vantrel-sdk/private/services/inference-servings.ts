/*
 * Manages inference servings on the private platform, from creation and scaling to logs and
 * metrics. Operations that change a serving send their request and then read the serving again, so
 * the caller gets its state after the call; deletion returns nothing. Each answer that holds a
 * serving is turned into a snapshot whose methods lead back to the service with the serving's id.
 * Waiting polls the same read, and inspection gathers many queries into one result in which side
 * failures are reported and not thrown. Creation and update bodies are built in the requests
 * module, which calls back into the service for scope, current state and specifications.
 */
import { compactRecord, countOf, type Given, listItems, named, pascal, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged, privatePositiveInteger } from "../../calls/paging.ts";
import { askAside, byCode, type SideFailure } from "../../calls/side-queries.ts";
import { number, type Read, read, snapshot, text } from "../../calls/snapshot.ts";
import { type PrivateWaitOptions, waitForState } from "../../calls/waiting.ts";
import { VantrelError } from "../../core/errors.ts";
import { filledText, type Wire } from "../../core/values.ts";
import type { PrivateApi } from "../api.ts";
import type { PrivateVantrelContext } from "../context.ts";
import { answeredId, configurationError, type PrivateScope, PrivateService } from "../service.ts";
import {
  type PrivateServingCreation,
  type PrivateServingUpdate,
  requireText,
  servingCreation,
  servingUpdate,
} from "./inference-serving-requests.ts";
import type { PrivateResourceSpecsService } from "./resource-specs.ts";

/**
 * The keys become the properties of a serving, and the strings say where the raw answer holds
 * them. Changing a key changes the public type, which is derived from this table.
 */
const FIELDS = {
  inferenceServingId: text("InferenceServingId"),
  name: text("Name"),
  status: text("Status"),
  version: number("Version"),
  workspaceId: text("WorkspaceId"),
  projectId: text("ProjectId"),
  logicComputeGroupId: text("LogicComputeGroupId"),
  modelId: text("ModelId"),
  modelVersion: number("ModelVersion"),
  imageAddress: text("Mirror.Address"),
  command: text("Command"),
  port: number("Port"),
  replicas: number("Replicas"),
  availableReplicas: number("ExtraInfo.AvailableReplicas"),
  endpoint: text("ExtraInfo.Service"),
  taskPriority: number("TaskPriority"),
  createdAt: text("CreatedTime"),
  updatedAt: text("UpdatedTime"),
};
/** Known to whoever asks, but not shown to agents. */
const HIDDEN = {
  inferenceServingType: text("InferenceServingType"),
  resourceSpecId: text("ResourceSpecPrice.QuotaId"),
};

/**
 * Maps list options to the keys inside FilterBy; the plural options go to singular wire names.
 */
const FILTER = {
  keyword: "Keyword",
  userIds: "UserId",
  projectIds: "ProjectId",
  statuses: "Status",
  servingTypes: "InferenceServingType",
};
/**
 * Task types for metric queries by serving type. A type that is not listed here falls back to
 * CUSTOM_TASK.
 */
const METRIC_TASKS: Record<string, string> = {
  EXCLUSIVE: "inference_serving_exclusive",
  SERVERLESS: "inference_serving_dynamic",
};
const CUSTOM_TASK = "inference_serving_customize";
const METRICS = pascal("metricTypes", "groupBy", "metricMode", "timeRange");
const DEFAULT_RESOURCE_METRIC_TYPES = ["cpu_usage_rate", "memory_usage_rate"];

/**
 * The serving as callers see it: the fields read from an answer, the answer itself as raw, and
 * operations already bound to its id. Operations that yield a serving give a new object, so keep
 * the returned one to see the new state.
 */
export type PrivateInferenceServing = Read<typeof FIELDS> &
  Read<typeof HIDDEN> & {
    readonly raw: Wire;
    refresh(): Promise<PrivateInferenceServing>;
    start(): Promise<PrivateInferenceServing>;
    stop(): Promise<PrivateInferenceServing>;
    scale(replicas: number): Promise<PrivateInferenceServing>;
    cancelScale(scaleHistoryId?: number): Promise<PrivateInferenceServing>;
    rollback(version: number): Promise<PrivateInferenceServing>;
    waitReady(options?: PrivateWaitOptions): Promise<PrivateInferenceServing>;
    waitStopped(options?: PrivateWaitOptions): Promise<PrivateInferenceServing>;
    inspect(options?: InspectOptions): ReturnType<PrivateInferenceServingsService["inspect"]>;
    delete(): Promise<void>;
  };

type ListOptions = Given<typeof FILTER> &
  PageOptions &
  Pick<PrivateScope, "workspaceId"> & { orderBy?: unknown };
type ServingQuery = PageOptions & { inferenceServingId: string };
type ApiMetricQuery = { metricTypes: unknown; timeRange: unknown; groupBy?: unknown };

/**
 * Instances, events, versions and scale history are queried in any case; logs and the two kinds of
 * metrics only when their include flag is set.
 */
interface InspectOptions {
  instancePage?: number;
  instancePageSize?: number;
  eventPage?: number;
  eventPageSize?: number;
  scaleHistoryPage?: number;
  scaleHistoryPageSize?: number;
  includeLogs?: boolean;
  logPage?: number;
  logPageSize?: number;
  includeResourceMetrics?: boolean;
  resourceMetricTypes?: string[];
  includeApiMetrics?: boolean;
  apiMetricTypes?: string[];
  /**
   * Shared by both metric queries; when it is missing, they cover the last hour.
   */
  metricTimeRange?: Wire;
}

/** Models behind an address, with a number of replicas. */
export class PrivateInferenceServingsService extends PrivateService {
  /**
   * Public because the request builders, which are not part of the class, look up specifications
   * through it.
   */
  readonly resourceSpecs: PrivateResourceSpecsService;

  constructor(api: PrivateApi, context: PrivateVantrelContext, resourceSpecs: PrivateResourceSpecsService) {
    super(api, context);
    this.resourceSpecs = resourceSpecs;
  }

  async create(input: PrivateServingCreation): Promise<PrivateInferenceServing> {
    // Validation and the specification lookup happen in here, so a bad input throws before
    // anything is created.
    const { action, body } = await servingCreation(this, input);
    const call = action === "CreateServing" ? "createServing" : "createServingConsole";
    const answer = await this.api.inferenceServing[call](body);
    // The action name is passed along with the answer from which the id is taken.
    const id = answeredId(answer, "InferenceServingId", action);
    // By now the serving exists, so the read that follows is handed over together with the id and
    // not simply awaited.
    return afterCreation(id, () => this.get(id));
  }

  async get(servingId: string): Promise<PrivateInferenceServing> {
    return this.#serving(await this.api.inferenceServing.getServing({ InferenceServingId: servingId }));
  }

  async update(servingId: string, changes: PrivateServingUpdate): Promise<PrivateInferenceServing> {
    // The body is put together from a fresh read of the serving, so an update takes at least two
    // reads and one write, plus a specification lookup where one is needed.
    await this.api.inferenceServing.updateServing(await servingUpdate(this, servingId, changes));
    return this.get(servingId);
  }

  list(options: ListOptions = {}) {
    return this.#list(options, {});
  }

  /** The platform knows whose they are. */
  listMine(options: ListOptions = {}) {
    // MyServing is merged into the filter after the caller's own filters, which still apply.
    return this.#list(options, { MyServing: true });
  }

  async start(servingId: string): Promise<PrivateInferenceServing> {
    await this.api.inferenceServing.startServing({ InferenceServingId: servingId });
    return this.get(servingId);
  }

  async stop(servingId: string): Promise<PrivateInferenceServing> {
    await this.api.inferenceServing.stopServing({ InferenceServingId: servingId });
    return this.get(servingId);
  }

  async scale(servingId: string, replicas: number): Promise<PrivateInferenceServing> {
    // Checked before the request; the wire name is the singular Replica here, unlike Replicas in
    // creation and update.
    const Replica = privatePositiveInteger(replicas, "replicas");
    await this.api.inferenceServing.scaleServing({ InferenceServingId: servingId, Replica });
    return this.get(servingId);
  }

  async cancelScale(servingId: string, scaleHistoryId?: number): Promise<PrivateInferenceServing> {
    // Without an id the latest scaling record is cancelled, which costs two more reads. An id of 0
    // is not replaced, since only null and undefined are; it goes on to the check below.
    const id = scaleHistoryId ?? (await this.#latestScaleHistoryId(servingId));
    const Id = privatePositiveInteger(id, "scaleHistoryId");
    await this.api.inferenceServing.stopScaleHistory({ Id, InferenceServingId: servingId });
    return this.get(servingId);
  }

  async rollback(servingId: string, version: number): Promise<PrivateInferenceServing> {
    const Version = privatePositiveInteger(version, "version");
    await this.api.inferenceServing.rollbackServing({ InferenceServingId: servingId, Version });
    return this.get(servingId);
  }

  async delete(servingId: string): Promise<void> {
    await this.api.inferenceServing.deleteServing({ InferenceServingId: servingId });
  }

  /**
   * Resolves once the status is RUNNING and rejects if it becomes FAILED first.
   */
  waitReady(servingId: string, options?: PrivateWaitOptions): Promise<PrivateInferenceServing> {
    return this.#wait(servingId, "RUNNING", options);
  }

  waitStopped(servingId: string, options?: PrivateWaitOptions): Promise<PrivateInferenceServing> {
    return this.#wait(servingId, "STOPPED", options);
  }

  /**
   * Returns one page of instances, with the total from the answer beside it.
   */
  async listInstances(query: ServingQuery & { status?: unknown; keyword?: unknown }) {
    const answer = await this.api.inferenceServing.listServingInstances({
      InferenceServingId: query.inferenceServingId,
      ...paged("privateServingSides", query),
      ...named(pascal("status", "keyword"), query),
    });
    return { instances: itemsOf(answer), total: countOf(answer.TotalCount) };
  }

  async listEvents(
    query: ServingQuery & { objectType?: string; startLastTimestamp?: unknown; endLastTimestamp?: unknown },
  ) {
    // An empty objectType counts as missing and becomes INFERENCE_SERVING. The serving's id is the
    // only entry in ObjectIds, so a different objectType is still paired with that id.
    const answer = await this.api.inferenceServing.listServingEvents({
      ...paged("privateServingSides", query),
      Filter: {
        ObjectType: query.objectType || "INFERENCE_SERVING",
        ObjectIds: [query.inferenceServingId],
        ...named(pascal("startLastTimestamp", "endLastTimestamp"), query),
      },
    });
    return { events: itemsOf(answer), total: countOf(answer.TotalCount) };
  }

  async listVersions(servingId: string): Promise<Wire[]> {
    return itemsOf(await this.api.inferenceServing.listServingVersions({ InferenceServingId: servingId }));
  }

  async listScaleHistory(query: ServingQuery & { workspaceId?: string }) {
    // The workspace is needed here in addition to the serving's id; requireScope settles it from
    // the query's own value.
    const answer = await this.api.inferenceServing.listServingScaleHistory({
      InferenceServingId: query.inferenceServingId,
      WorkspaceId: this.requireScope("workspaceId", query.workspaceId),
      ...paged("privateServingSides", query),
    });
    return { scaleHistory: itemsOf(answer), total: countOf(answer.TotalCount) };
  }

  async getLogs(
    query: ServingQuery & {
      podNames?: readonly string[];
      startTimestampMs?: unknown;
      endTimestampMs?: unknown;
      searchAfter?: unknown;
    },
  ) {
    // This endpoint differs from the other lists: the serving's id goes in as JobId, the entries
    // come under Logs and the count under Total.
    const answer = await this.api.inferenceServing.getServingLog({
      JobId: query.inferenceServingId,
      ...paged("privateServingLogs", query),
      Filter: named(pascal("podNames", "startTimestampMs", "endTimestampMs"), query),
      ...named(pascal("searchAfter"), query),
    });
    return { logs: listItems(answer, ["Logs"]), total: countOf(answer.Total) };
  }

  async getResourceMetrics({
    inferenceServingId: id,
    filter,
    ...query
  }: Given<typeof METRICS> & { inferenceServingId: string; filter?: Wire }): Promise<Wire> {
    // With a filter of the caller's own, no serving is read. Otherwise one read is needed first,
    // because the task type in the default filter depends on the serving's type.
    return this.api.inferenceServing.getTaskMetric({
      JobId: id,
      ...named(METRICS, { ...query, metricTypes: query.metricTypes ?? DEFAULT_RESOURCE_METRIC_TYPES }),
      Filter: filter ?? { TaskType: inferenceMetricTaskType(await this.get(id)), TaskId: id },
    });
  }

  getResourceMetricsBatch(query: {
    inferenceServingIds: string[];
    metricTypes?: unknown;
    timeRange?: unknown;
  }) {
    return this.api.inferenceServing.getTaskMetricBatch(
      compactRecord({
        TaskType: CUSTOM_TASK,
        TaskIds: query.inferenceServingIds,
        MetricTypes: query.metricTypes ?? DEFAULT_RESOURCE_METRIC_TYPES,
        TimeRange: query.timeRange,
      }),
    );
  }

  /**
   * Unlike the resource metrics, this has no default metric types or time range; inspect supplies
   * its own.
   */
  getApiMetrics(query: ApiMetricQuery & { inferenceServingId: string }): Promise<Wire> {
    const names = pascal("inferenceServingId", "metricTypes", "timeRange", "groupBy");
    return this.api.inferenceServing.getServingApiMetric(named(names, query));
  }

  getApiMetricsBatch(query: ApiMetricQuery & { inferenceServingIds: string[] }): Promise<Wire> {
    const names = pascal("inferenceServingIds", "metricTypes", "timeRange", "groupBy");
    return this.api.inferenceServing.getServingApiMetricBatch(named(names, query));
  }

  getTerms(servingId: string): Promise<Wire> {
    return this.api.inferenceServing.getInferenceServingTerms({ InferenceServingId: servingId });
  }

  async getWorkspaceConfig(workspaceId?: string): Promise<Wire> {
    const body = { WorkspaceId: this.requireScope("workspaceId", workspaceId) };
    return this.api.inferenceServing.getServingConfigByWorkspaceId(body);
  }

  async listCreatorProjects(workspaceId?: string): Promise<Wire> {
    const body = { WorkspaceId: this.requireScope("workspaceId", workspaceId) };
    return this.api.inferenceServing.getInferenceServingUserProjectList(body);
  }

  getLastSuccessfulConfig({ modelId, version }: { modelId: string; version: number }): Promise<Wire> {
    return this.api.inferenceServing.getLastSuccessInferenceServingInfo({
      ModelId: modelId,
      Version: version,
    });
  }

  async validateCustomDomain(customDomain: string): Promise<void> {
    // Blank text is refused before the request. The platform's answer is dropped, so a call that
    // resolves means only that the request did not fail.
    requireText(customDomain, "customDomain");
    await this.api.inferenceServing.validateCustomDomain({ CustomDomain: customDomain });
  }

  async inspect(servingId: string, options: InspectOptions = {}) {
    // This read is not one of the side queries: if it fails, the whole inspection fails. Its
    // result also supplies the workspace for the scale history.
    const serving = await this.get(servingId);
    const asked = { inferenceServingId: servingId };
    // Four queries that do not depend on each other. A failure of one lands in failures and leaves
    // its answer undefined.
    const beside = await askAside({
      instances: () =>
        this.listInstances({
          ...asked,
          page: options.instancePage,
          pageSize: bounded(options.instancePageSize, 200, 200),
        }),
      events: () =>
        this.listEvents({
          ...asked,
          page: options.eventPage,
          pageSize: bounded(options.eventPageSize, 200, 200),
        }),
      versions: () => this.listVersions(servingId),
      // Uses the workspace of the serving itself, so the history is found even when the context's
      // default is another workspace.
      scaleHistory: () =>
        this.listScaleHistory({
          ...asked,
          workspaceId: serving.workspaceId,
          page: options.scaleHistoryPage,
          pageSize: bounded(options.scaleHistoryPageSize, 100, 200),
        }),
    });
    const { answers } = beside;
    // A copy, since the later steps add their own failures to it.
    const failures: SideFailure[] = [...beside.failures];
    // Runs one optional query under the same rule as the four above: a failure is collected under
    // its name and the result is undefined. An unwanted query is handed over as undefined. The
    // steps that use this are awaited one after the other.
    const then = async <T>(
      name: string,
      isWanted: unknown,
      query: () => Promise<T>,
    ): Promise<T | undefined> => {
      const { answers: found, failures: failed } = await askAside({ [name]: isWanted ? query : undefined });
      failures.push(...failed);
      // The key is computed from name, so the type of the answer is lost and has to be restated.
      return found[name] as T | undefined;
    };
    const instances = answers.instances?.instances ?? [];
    // Logs are asked for by pod name, so they cover only the page of instances fetched above. If
    // that page is empty or its query failed, no log request is made.
    const podNames = textsOf(instances, "Name");
    const logs = await then("logs", options.includeLogs && podNames.length > 0, () =>
      this.getLogs({
        ...asked,
        podNames,
        page: options.logPage,
        pageSize: bounded(options.logPageSize, 400, 400),
      }),
    );
    // A function, so that the default range is computed when a metric query runs. Without a given
    // range, the two metric queries may therefore differ by the time that passes between them.
    const timeRange = () => options.metricTimeRange ?? defaultMetricTimeRange();
    const resourceMetrics = await then("resourceMetrics", options.includeResourceMetrics, () =>
      this.getResourceMetrics({ ...asked, metricTypes: options.resourceMetricTypes, timeRange: timeRange() }),
    );
    const apiMetrics = await then("apiMetrics", options.includeApiMetrics, () =>
      this.getApiMetrics({
        ...asked,
        metricTypes: options.apiMetricTypes ?? ["QPS"],
        timeRange: timeRange(),
      }),
    );
    // An empty list or null can mean that there was nothing, that it was not asked for, or that
    // its query failed; partialErrors tells the last case from the others.
    return {
      serving,
      instances,
      events: answers.events?.events ?? [],
      versions: answers.versions ?? [],
      scaleHistory: answers.scaleHistory?.scaleHistory ?? [],
      logs: logs?.logs ?? [],
      resourceMetrics: resourceMetrics ?? null,
      apiMetrics: apiMetrics ?? null,
      partialErrors: failures.map(byCode),
    };
  }

  async #list(
    options: ListOptions,
    mine: Wire,
  ): Promise<{ servings: PrivateInferenceServing[]; total: number }> {
    // What mine holds is spread last, so a caller's filter cannot override it. An empty filter is
    // left out of the request below.
    const filter = { ...named(FILTER, options), ...mine };
    const answer = await this.api.inferenceServing.listServings(
      compactRecord({
        ...paged("privateServings", options),
        WorkspaceId: this.requireScope("workspaceId", options.workspaceId),
        OrderBy: options.orderBy,
        FilterBy: Object.keys(filter).length > 0 ? filter : undefined,
      }),
    );
    return { servings: itemsOf(answer).map((raw) => this.#serving(raw)), total: countOf(answer.TotalCount) };
  }

  /**
   * Picks the highest id and does not rely on the order of the records, but looks only at the
   * first page of 100. Ids 3, 12 and 7 give 12.
   */
  async #latestScaleHistoryId(servingId: string): Promise<number> {
    const { workspaceId } = await this.get(servingId);
    const query = { inferenceServingId: servingId, workspaceId, page: 1, pageSize: 100 };
    const { scaleHistory } = await this.listScaleHistory(query);
    // The leading 0 gives an empty history a result, since Math.max without arguments is
    // -Infinity. An id that is not a number makes the result NaN, which fails the check below just
    // as 0 does.
    const latest = Math.max(0, ...scaleHistory.map(({ Id: id }) => Number(id ?? 0)));
    if (latest > 0) return latest;
    throw configurationError("没有可取消的推理服务扩缩容记录", { inferenceServingId: servingId });
  }

  /**
   * Reads the serving again and again until it reaches the target status. FAILED ends the wait at
   * once for either target, so waiting for STOPPED also throws on a failed serving.
   */
  #wait(
    servingId: string,
    target: "RUNNING" | "STOPPED",
    options: PrivateWaitOptions = {},
  ): Promise<PrivateInferenceServing> {
    const details = { inferenceServingId: servingId };
    const messages = { aborted: "推理服务等待已取消", timedOut: "等待推理服务状态超时", details };
    return waitForState(options, 2000, messages, async () => {
      const serving = await this.get(servingId);
      // Compared in upper case, so the spelling in the answer does not matter.
      const status = serving.status.toUpperCase();
      if (status === target) return serving;
      // Undefined means not there yet, and the wait goes on.
      if (status !== "FAILED") return undefined;
      throw new VantrelError(
        "INFERENCE_SERVING_FAILED",
        `推理服务 ${servingId} 未达到 ${target}，当前状态 FAILED`,
        { details: { inferenceServingId: servingId, status } },
      );
    });
  }

  /**
   * Takes a raw record from getServing or from an item of a list. The operations capture only the
   * id and read the rest anew, so an old snapshot still acts on the serving as it is now.
   */
  #serving(raw: Wire): PrivateInferenceServing {
    const fields = read(FIELDS, raw);
    const id = fields.inferenceServingId;
    // The hidden fields, raw and the operations go into the second argument, apart from the shown
    // fields; moving one into the first would show it.
    return snapshot(fields, {
      ...read(HIDDEN, raw),
      raw,
      refresh: () => this.get(id),
      start: () => this.start(id),
      stop: () => this.stop(id),
      scale: (replicas: number) => this.scale(id, replicas),
      cancelScale: (scaleHistoryId?: number) => this.cancelScale(id, scaleHistoryId),
      rollback: (version: number) => this.rollback(id, version),
      waitReady: (options?: PrivateWaitOptions) => this.waitReady(id, options),
      waitStopped: (options?: PrivateWaitOptions) => this.waitStopped(id, options),
      inspect: (options?: InspectOptions) => this.inspect(id, options),
      delete: () => this.delete(id),
    });
  }
}

function itemsOf(answer: Wire): Wire[] {
  return listItems(answer, ["Items"]);
}

/**
 * The type is matched in upper case, so "serverless" gives inference_serving_dynamic. A missing or
 * unknown type gives CUSTOM_TASK.
 */
function inferenceMetricTaskType({ inferenceServingType: type }: PrivateInferenceServing): string {
  return METRIC_TASKS[filledText(type)?.toUpperCase() ?? ""] ?? CUSTOM_TASK;
}

/**
 * Keeps a page size between 1 and most, as a whole number. With 200 for both limits, undefined
 * gives 200, 500 gives 200, 12.7 gives 12 and 0 gives 1.
 */
function bounded(size: number | undefined, usual: number, most: number): number {
  return Math.min(most, Math.max(1, Math.trunc(size ?? usual)));
}

function defaultMetricTimeRange(): Wire {
  // Date.now counts milliseconds, while the range is in whole seconds.
  const now = Math.floor(Date.now() / 1000);
  // The last 3600 seconds in steps of 60, which makes 60 intervals.
  return { StartTimestamp: now - 3600, EndTimestamp: now, IntervalSecond: 60 };
}
