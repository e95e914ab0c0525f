/*
 * Reads the events, instances, logs and metrics of HPC jobs, and gathers them into one report. The
 * query functions build a request in the backend's field names, and the tables below map events,
 * instances and log lines back to the names used here. `inspectHpcJob` starts from the job and its
 * instances, whose names and nodes decide what is asked next. Its side queries may fail one by one
 * without losing the rest.
 */
import { compactRecord, countOf, listItems, textsOf } from "../../calls/body.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { askAside, byMessage } from "../../calls/side-queries.ts";
import { type Read, read, text } from "../../calls/snapshot.ts";
import { filledText, type Wire } from "../../core/values.ts";
import type { PrivateApi } from "../api.ts";
import { configurationError } from "../service.ts";
import type { PrivateHpcJobsService } from "./hpc-jobs.ts";

/**
 * Keys are the names that callers get, arguments the names in the answer. The result type of
 * `eventsOf` is derived from this table, so a new line here changes both.
 */
const EVENT = {
  nodeName: text("Node"),
  objectId: text("ObjectId"),
  objectType: text("ObjectType"),
  reason: text("Reason"),
  message: text("Message"),
  eventTimestamp: text("EventTimestamp"),
  age: text("Age"),
  from: text("From"),
  lastTimestamp: text("LastTimestamp"),
  firstTimestamp: text("FirstTimestamp"),
};

const INSTANCE = {
  name: text("Name"),
  component: text("Component"),
  node: text("Node"),
  status: text("Status"),
  createdAt: text("CreatedAt"),
  startedAt: text("StartedAt"),
  finishedAt: text("FinishedAt"),
  runningTimeMs: text("RunningTimeMs"),
};

const LOG = {
  message: text("Message"),
  timestampMs: text("TimestampMs"),
  podName: text("PodName"),
  node: text("Node"),
  timestamp: text("TimestampStr"),
  logId: text("LogId"),
  time: text("Time"),
};

/**
 * Asked for when the caller names no metric types.
 */
const PRIVATE_HPC_METRIC_TYPES = [
  "cpu_usage_rate",
  "memory_usage_rate",
  "disk_io_read",
  "disk_io_write",
  "network_tcp_ip_io_read",
  "network_tcp_ip_io_write",
];

/**
 * The order matters: lines are sorted by time first, and the log id settles equal times.
 */
export const HPC_LOG_SORT_FIELDS = ["@timestamp", "log-id.keyword"];

export interface MetricTimeRange {
  startTimestamp: number;
  endTimestamp: number;
  intervalSecond: number;
}

export interface HpcLogQuery extends PageOptions {
  jobId: string;
  instanceNames?: readonly string[];
  startTimestampMs?: unknown;
  endTimestampMs?: unknown;
  sortOrder?: "ascend" | "descend";
  searchAfter?: unknown;
}

export interface HpcMetricQuery {
  jobId: string;
  timeRange: MetricTimeRange;
  filter?: Wire;
  groupBy?: unknown;
  metricTypes?: readonly string[];
  metricMode?: unknown;
}

/**
 * Instance events, logs, metrics and node logs are left out unless asked for. `metrics` has no job
 * id because `inspectHpcJob` supplies it.
 */
export interface HpcInspectOptions {
  eventPage?: number;
  eventPageSize?: number;
  instancePage?: number;
  instancePageSize?: number;
  includeInstanceEvents?: boolean;
  instanceEventPage?: number;
  instanceEventPageSize?: number;
  includeLogs?: boolean;
  logPage?: number;
  logPageSize?: number;
  metrics?: Omit<HpcMetricQuery, "jobId">;
  includeNodeLogs?: boolean;
  nodeLogPage?: number;
  nodeLogPageSize?: number;
  nodeLogStartTimestamp?: unknown;
  nodeLogEndTimestamp?: unknown;
}

export async function listHpcEvents(
  api: PrivateApi,
  query: PageOptions & { jobId: string; startLastTimestamp?: unknown; endLastTimestamp?: unknown },
) {
  const answer = await api.hpc.listJobEvents({
    ...paged("privateHpcEvents", query),
    Filter: compactRecord({
      ObjectType: "HPC_JOB",
      ObjectIds: [query.jobId],
      StartLastTimestamp: query.startLastTimestamp,
      EndLastTimestamp: query.endLastTimestamp,
    }),
    JobId: query.jobId,
  });
  return { events: eventsOf(answer), total: countOf(answer.TotalCount) };
}

export async function listHpcInstances(
  api: PrivateApi,
  query: PageOptions & { jobId: string; status?: unknown; keyword?: unknown },
) {
  const answer = await api.hpc.listJobInstances(
    compactRecord({
      JobId: query.jobId,
      ...paged("privateHpcInstances", query),
      Status: query.status,
      Keyword: query.keyword,
    }),
  );
  const instances = listItems(answer, ["Items"]).map((item) => read(INSTANCE, item));
  return { instances, total: countOf(answer.TotalCount) };
}

export async function listHpcInstanceEvents(api: PrivateApi, query: PageOptions & { instanceId: string }) {
  const { instanceId } = query;
  const answer = await api.hpc.listSlurmdPodEvent({
    InstanceId: instanceId,
    ...paged("privateHpcEvents", query),
  });
  // The id is returned with the events, so that the results of several instances can be told
  // apart.
  return { instanceId, events: eventsOf(answer), total: countOf(answer.TotalCount) };
}

export async function getHpcLogs(api: PrivateApi, query: HpcLogQuery) {
  // The direction applies to both sort fields; by default the latest lines come first.
  const { sortOrder: Sort = "descend" } = query;
  const answer = await api.hpc.getJobLog(
    compactRecord({
      JobId: query.jobId,
      ...paged("privateHpcLogs", query),
      Filter: compactRecord({
        PodNames: query.instanceNames,
        StartTimestampMs: query.startTimestampMs,
        EndTimestampMs: query.endTimestampMs,
      }),
      Sorter: HPC_LOG_SORT_FIELDS.map((Field) => ({ Field, Sort })),
      SearchAfter: query.searchAfter,
    }),
  );
  return { logs: listItems(answer, ["Logs"]).map((line) => read(LOG, line)), total: countOf(answer.Total) };
}

/**
 * Takes the service and not just the API, because the default filter needs the job and the
 * context's scope.
 */
export async function getHpcMetrics(service: PrivateHpcJobsService, query: HpcMetricQuery) {
  const { jobId, groupBy, metricMode, metricTypes = PRIVATE_HPC_METRIC_TYPES } = query;
  // A given filter is sent as it is and saves the extra job lookup.
  const filter = query.filter ?? (await defaultMetricFilter(service, jobId));
  const answer = await service.api.hpc.getTaskMetric(
    compactRecord({
      JobId: jobId,
      TimeRange: timeRangeOf(query.timeRange),
      Filter: filter,
      GroupBy: groupBy,
      MetricTypes: metricTypes,
      MetricMode: metricMode,
    }),
  );
  return { groups: listItems(answer, ["TimeSerisMetricGroups"]) };
}

/**
 * Covers many jobs in one request, without the filter, grouping and mode that the single query
 * accepts.
 */
export async function getHpcMetricsBatch(
  api: PrivateApi,
  query: { jobIds: string[]; timeRange: MetricTimeRange; metricTypes?: string[] },
) {
  const answer = await api.hpc.getTaskMetricBatch({
    TaskType: "hpc_job",
    TaskIds: query.jobIds,
    TimeRange: timeRangeOf(query.timeRange),
    MetricTypes: query.metricTypes ?? PRIVATE_HPC_METRIC_TYPES,
  });
  return { taskMetrics: listItems(answer, ["TaskMetrics"]) };
}

/** Everything about one job, in waves: each asks what the one before has found. */
export async function inspectHpcJob(
  service: PrivateHpcJobsService,
  jobId: string,
  options: HpcInspectOptions = {},
) {
  // Stands outside the side queries: if the job itself can't be read, the whole inspection fails.
  const job = await service.get(jobId);
  const beside = await askAside({
    events: () => service.listEvents({ jobId, page: options.eventPage, pageSize: options.eventPageSize }),
    instances: () =>
      service.listInstances({ jobId, page: options.instancePage, pageSize: options.instancePageSize }),
    workingDirectory: () => service.getWorkingDirectory(job),
  });
  // If this list failed or is empty, there are no names or nodes, so instance events, logs and
  // node logs aren't asked for. Metrics depend only on the job and still are.
  const instances = beside.answers.instances?.instances ?? [];
  // The same names serve as ids for instance events and as the pod filter for logs.
  const names = textsOf(instances, "name");
  const instancePage = { page: options.instanceEventPage, pageSize: options.instanceEventPageSize };
  const instanceEvents = await askAside(
    Object.fromEntries(
      (options.includeInstanceEvents ? names : []).map((instanceId) => [
        `instanceEvents:${instanceId}`,
        () => service.listInstanceEvents({ instanceId, ...instancePage }),
      ]),
    ),
  );
  const { metrics: metricQuery } = options;
  // Logs need at least one instance name, even when they are wanted. In the metrics query `jobId`
  // comes after the spread, so it wins over any id carried in there.
  const figures = await askAside({
    logs:
      options.includeLogs && names.length > 0
        ? () =>
            service.getLogs({
              jobId,
              instanceNames: names,
              page: options.logPage,
              pageSize: options.logPageSize,
            })
        : undefined,
    metrics: metricQuery && (() => service.getResourceMetrics({ ...metricQuery, jobId })),
  });
  // Several instances can share a node: with n1, n1 and n2, two requests are sent, not three.
  const nodes = options.includeNodeLogs ? [...new Set(textsOf(instances, "node"))] : [];
  const nodeLogs = await askAside(
    Object.fromEntries(
      nodes.map((node) => [`nodeLogs:${node}`, () => listNodeLogs(service.api, node, options)]),
    ),
  );
  const waves = [beside, instanceEvents, figures, nodeLogs];
  // An empty list or null can mean not asked, nothing found or failed; `partialErrors` holds the
  // failures of all four waves.
  return {
    job,
    events: beside.answers.events?.events ?? [],
    instances,
    instanceEvents: Object.values(instanceEvents.answers),
    workingDirectory: beside.answers.workingDirectory ?? null,
    logs: figures.answers.logs?.logs ?? [],
    metrics: figures.answers.metrics ?? null,
    nodeLogs: Object.values(nodeLogs.answers).flatMap((events) => events ?? []),
    partialErrors: waves.flatMap(({ failures }) => failures.map(byMessage)),
  };
}

/**
 * The filter names a node and a time range but no job, so events of that node unrelated to the job
 * can appear.
 */
async function listNodeLogs(api: PrivateApi, node: string, options: HpcInspectOptions) {
  const answer = await api.cluster.listNodeEvents({
    ...paged("privateHpcEvents", { page: options.nodeLogPage, pageSize: options.nodeLogPageSize }),
    Filter: compactRecord({
      NodeNames: [node],
      From: "node-problem-monitor",
      StartLastTimestamp: options.nodeLogStartTimestamp,
      EndLastTimestamp: options.nodeLogEndTimestamp,
    }),
    Sorter: [{ Field: "last_timestamp", Sort: "descend" }],
  });
  return eventsOf(answer);
}

/**
 * The job's own group comes first, and the context's is used only if the job names none. Without
 * either, `requireScope` throws before any metrics are requested.
 */
async function defaultMetricFilter(service: PrivateHpcJobsService, jobId: string): Promise<Wire> {
  const { logicComputeGroupId } = await service.get(jobId);
  const group = service.requireScope("logicComputeGroupId", filledText(logicComputeGroupId));
  return { LogicComputeGroupId: group, TaskType: "hpc_job", TaskId: jobId };
}

/**
 * Runs before the request is sent. `Number.isFinite` doesn't convert, so NaN, infinity and numeric
 * strings are all refused. A start of 100 with an end of 100 fails too, as does an interval of 0.
 */
function timeRangeOf({ startTimestamp, endTimestamp, intervalSecond }: MetricTimeRange): Wire {
  const isBounded = [startTimestamp, endTimestamp, intervalSecond].every(Number.isFinite);
  if (!isBounded || startTimestamp >= endTimestamp || intervalSecond <= 0)
    throw configurationError("HPC 指标查询必须提供有效且有界的 timeRange");
  return { StartTimestamp: startTimestamp, EndTimestamp: endTimestamp, IntervalSecond: intervalSecond };
}

/**
 * Job, instance and node events share this one shape.
 */
function eventsOf(answer: Wire): Read<typeof EVENT>[] {
  return listItems(answer, ["Items"]).map((event) => read(EVENT, event));
}
