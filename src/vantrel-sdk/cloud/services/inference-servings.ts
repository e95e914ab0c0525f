/*
 * Manages inference servings from creation to deletion, along with their logs and metrics. Option
 * tables translate the callers' names into wire names, and changes end by reading the serving
 * again or by waiting for it to reach a target state. Waiting is one polling loop shared by
 * creation, inspection and control. An inspection runs in stages, because the logs need the pod
 * names found in the first stage, and it gathers the failures of its side questions in one list.
 */
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type LogOptions, logSearch } from "../../calls/logs.ts";
import { type PageOptions, paged, positiveInteger } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byCode, type SideFailure } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { filledText, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId, requireChange } from "../service.ts";
import { controlServing, servingSides } from "../serving-sides.ts";

const FILTER = {
  ...snake("keyword", "jobType"),
  userIds: "user_id",
  projectIds: "project_id",
  statuses: "status",
  servingTypes: "inference_serving_type",
};

/**
 * Creation and update both build on this table, so a field added here is accepted by both. The
 * image is spelled out because its wire name, mirror_id, doesn't follow from the option's name.
 */
const DEPLOYMENT = {
  ...snake(
    "modelId",
    "modelVersion",
    "command",
    "port",
    "description",
    "replicas",
    "minReplicas",
    "maxReplicas",
  ),
  imageId: "mirror_id",
  ...snake("customMounts", "nodeNumPerReplica", "enableAutoScaling", "autoScalingConfig"),
  ...snake("rollingUpdateConfig", "exposures", "modelSource"),
};

const CREATION = {
  ...DEPLOYMENT,
  ...snake("name", "inferenceServingType", "jobType", "isPresetInferenceServing"),
};
const UPDATE = { ...DEPLOYMENT, ...snake("version") };

/**
 * A failed serving no longer runs, so it counts as stopped.
 */
const TARGETS = { running: ["RUNNING"], stopped: ["STOPPED", "SLEEPING", "FAILED"] };
type Target = keyof typeof TARGETS;

const HOUR_MS = 3_600_000;

type ListOptions = Given<typeof FILTER> &
  PageOptions &
  Pick<CloudScope, "workspaceId"> & { orderBy?: unknown };

interface ServingCreation extends Given<typeof CREATION>, CloudScope, WaitOptions {
  resourceSpec?: Wire;
  waitFor?: "none" | "running";
}

/**
 * The spec and the group aren't in the `UPDATE` table because `update` has to work on them before
 * they are sent.
 */
type ServingChange = Given<typeof UPDATE> & { resourceSpec?: Wire; logicComputeGroupId?: string };

interface MetricOptions {
  startTimestampMs?: unknown;
  endTimestampMs?: unknown;
  metricIntervalSeconds?: unknown;
}

interface InspectOptions extends PageOptions, LogOptions, MetricOptions, WaitOptions {
  waitFor?: "none" | Target;
  includeLogs?: boolean;
  includeMetrics?: boolean;
}

/** Model servers with replicas, scaling and addresses of their own. */
export class CloudInferenceServingsService extends CloudService {
  async list(options: ListOptions = {}): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    return this.executor.execute("inferenceServingsList", {
      body: compactRecord({
        ...paged("cloudServings", options),
        workspace_id: workspace,
        filter_by: { ...named(FILTER, options), workspace_ids: [workspace] },
        order_by: options.orderBy,
      }),
    });
  }

  async listMine(options: ListOptions = {}): Promise<Wire> {
    const userIds = [await this.currentUserId()];
    // The current user's id comes last and replaces any `userIds` the caller passed. The `only_my`
    // flag is added here, not by the platform.
    return { ...(await this.list({ ...options, userIds })), only_my: true };
  }

  async create(options: ServingCreation): Promise<Wire> {
    // Workspace, project and group are settled before the call, so a missing one fails while
    // nothing has been created yet.
    const place = this.place(options);
    const group = this.requireScope("logicComputeGroupId", options.logicComputeGroupId);
    const { resourceSpec } = options;
    const answer = await this.executor.execute("inferenceServingsCreate", {
      body: {
        ...place,
        logic_compute_group_id: group,
        ...named(CREATION, options),
        ...(resourceSpec && { resource_spec_price: resourceSpecBody("serving", resourceSpec, group) }),
      },
    });
    // `createdId` refuses a blank id but returns the others as they came, hence the trim.
    const id = createdId(
      answer,
      "inference_serving_id",
      "创建推理服务的响应中缺少 inference_serving_id",
    ).trim();
    return afterCreation(id, () =>
      options.waitFor === "running" ? this.waitFor(id, "running", options) : this.get(id),
    );
  }

  async inspect(servingId: string, options: InspectOptions = {}) {
    const { waitFor = "none" } = options;
    // Waiting, if asked for, comes first, so everything below describes the serving after it has
    // reached the target. A failure or timeout here ends the inspection.
    const detail = await (waitFor === "none"
      ? this.get(servingId)
      : this.waitFor(servingId, waitFor, options));
    const page = paged("cloudServings", options);
    const path = { inference_serving_id: servingId };
    const sides = servingSides(this.executor, servingId, page);
    const beside = await askAside({
      list_instances: sides.instances,
      list_events: sides.events,
      list_versions: () => this.executor.execute("inferenceServingsListVersions", { path }),
      list_scaling_events: () =>
        this.executor.execute("inferenceServingsListScalingEvents", { path, body: page }),
    });
    const { list_instances: instances, list_events, list_versions, list_scaling_events } = beside.answers;
    // Instances come in groups, and the pod names are the names of the items within them. If that
    // query failed, the list is empty and no logs are asked for.
    const pods = listItems(instances, ["groups"]).flatMap((group) =>
      textsOf(listItems(group, ["items"]), "name"),
    );
    // A second round, since it needs the pod names of the first. The async wrapper turns an error
    // thrown while the log search is being built into a rejected promise.
    const logs = await askAside({
      list_logs:
        options.includeLogs && pods.length > 0 ? async () => this.listLogs(pods, options) : undefined,
    });
    const failures = [...beside.failures, ...logs.failures];
    // `metrics` adds to `failures` itself, so it must have finished before `partialErrors` is made
    // from that array. Its invalid options aren't collected: they throw and end the inspection.
    const metrics = options.includeMetrics ? await this.metrics(servingId, options, failures) : null;
    return {
      detail,
      instances: instances ?? null,
      events: list_events ?? null,
      versions: list_versions ?? null,
      scalingEvents: list_scaling_events ?? null,
      logs: logs.answers.list_logs ?? null,
      metrics,
      partialErrors: failures.map(byCode),
    };
  }

  async update(servingId: string, changes: ServingChange): Promise<Wire> {
    requireChange(changes, "推理服务更新至少需要一个配置字段");
    const { resourceSpec } = changes;
    // The group is sent only if the caller names one. The price may fall back on the context's
    // group, but that alone doesn't move the serving.
    const group = filledText(changes.logicComputeGroupId);
    const price =
      resourceSpec &&
      resourceSpecBody("serving", resourceSpec, group ?? this.requireScope("logicComputeGroupId"));
    await this.executor.execute("inferenceServingsUpdate", {
      body: compactRecord({
        inference_serving_id: servingId,
        ...named(UPDATE, changes),
        logic_compute_group_id: group,
        resource_spec_price: price,
      }),
    });
    return this.get(servingId);
  }

  async control(
    servingId: string,
    action: string,
    options: WaitOptions & { wait?: boolean } = {},
  ): Promise<Wire> {
    await controlServing(this.executor, servingId, action);
    if (!options.wait) return this.get(servingId);
    // Any action other than "start" waits for the stopped state, which a sleeping or failed
    // serving also meets.
    return this.waitFor(servingId, action === "start" ? "running" : "stopped", options);
  }

  async rollback(servingId: string, version: unknown): Promise<Wire> {
    // Checked before the call, so an invalid version doesn't reach the platform.
    const body = { version: positiveInteger(version, "version") };
    await this.executor.execute("inferenceServingsRollback", {
      path: { inference_serving_id: servingId },
      body,
    });
    return this.get(servingId);
  }

  async delete(servingId: string): Promise<void> {
    await this.executor.execute("inferenceServingsDelete", { path: { inference_serving_id: servingId } });
  }

  get(servingId: string): Promise<Wire> {
    return this.executor.execute("inferenceServingsGet", { path: { inference_serving_id: servingId } });
  }

  waitFor(servingId: string, target: Target, options: WaitOptions = {}): Promise<Wire> {
    // Kept outside the polling function so that the timeout message can name the last status seen.
    let lastStatus = "UNKNOWN";
    const look = async () => {
      const serving = await this.get(servingId);
      const status = String(serving.status ?? "").toUpperCase();
      lastStatus = status || "UNKNOWN";
      // The target is tested before the failure. With "FAILED", a wait for "stopped" therefore
      // succeeds, while a wait for "running" stops with an error instead of polling on. Any other
      // status returns undefined and the loop continues.
      if (TARGETS[target].includes(status)) return serving;
      if (status === "FAILED") throw new Error(`推理服务未能就绪：${servingId} status=${status}`);
    };
    const timedOut = () => `等待推理服务 ${target} 超时：${servingId} last_status=${lastStatus}`;
    return waitUntil("jobs", options, look, timedOut);
  }

  listLogs(podNames: readonly string[], options: LogOptions = {}): Promise<Wire> {
    return this.executor.execute("logApiSearchInferenceServing", { body: logSearch(podNames, options) });
  }

  /** Calls that fail are added to the inspection's failures. */
  async metrics(servingId: string, options: MetricOptions, failures: SideFailure[]) {
    // The end comes first because the default start is one hour before it: an end of 1700003600000
    // gives a start of "1700000000000". An end within the first hour after zero needs an explicit
    // start, as the default would be negative and be refused.
    const end = metricTimestamp(options.endTimestampMs ?? String(Date.now()), "endTimestampMs");
    const start = metricTimestamp(
      options.startTimestampMs ?? String(Number(end) - HOUR_MS),
      "startTimestampMs",
    );
    // Compared as numbers because both may be strings, and as text "9" would come after "10".
    // Equal times are refused too.
    if (Number(start) >= Number(end)) throw new Error("startTimestampMs 必须早于 endTimestampMs");
    const interval = positiveInteger(options.metricIntervalSeconds ?? 60, "metricIntervalSeconds");
    if (interval < 60) throw new Error("metricIntervalSeconds 不能小于 60");
    const path = { inference_serving_id: servingId };
    const span = { start_time_ms: start, end_time_ms: end };
    const { answers, failures: failed } = await askAside({
      get_analysis_overview: () =>
        this.executor.execute("inferenceServingsGetAnalysisOverview", { path, body: span }),
      get_analysis_trend: () =>
        this.executor.execute("inferenceServingsGetAnalysisTrend", {
          path,
          body: { ...span, interval_second: interval },
        }),
    });
    // Added to the caller's array in place; a new array would be lost to the inspection.
    failures.push(...failed);
    return {
      overview: answers.get_analysis_overview ?? null,
      trend: answers.get_analysis_trend ?? null,
      startTimestampMs: start,
      endTimestampMs: end,
      intervalSeconds: interval,
    };
  }
}

function metricTimestamp(value: unknown, option: string): unknown {
  const time = Number(value);
  if (!Number.isFinite(time) || time < 0) throw new Error(`${option} 必须是非负毫秒时间戳`);
  // The number serves for the check alone: the value goes on in the form it came, so a string
  // stays a string.
  return value;
}
