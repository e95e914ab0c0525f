/*
 * Reports the resource figures of a workspace or compute group together with its top consumers.
 * The overview must succeed, while the ranking by user may fail and is then reported as
 * unavailable. Both requests share one filter, and the records that come back are reduced to a
 * small set of checked fields.
 */
import { compactRecord, listItems } from "../../calls/body.ts";
import { filledText, isRecord, recordOf, type Wire } from "../../core/values.ts";
import { CloudService } from "../service.ts";

const DEFAULT_TOP_CONSUMERS_LIMIT = 5;
const MAX_TOP_CONSUMERS_LIMIT = 10;

interface InspectOptions {
  workspaceId?: string;
  logicComputeGroupId?: string;
  metricMode?: "used" | "allocated";
  topConsumersLimit?: unknown;
}

/** How much of a workspace's or a compute group's machines is in use, and by whom, where one may know. */
export class CloudResourcesService extends CloudService {
  async inspect(options: InspectOptions = {}) {
    const { metricMode = "used" } = options;
    // Options come before the context, and blank text counts as absent. Neither id is required.
    // The scope is also returned, so the caller sees which ids were used.
    const scope = compactRecord({
      workspaceId: filledText(options.workspaceId) ?? filledText(this.context.workspaceId),
      logicComputeGroupId:
        filledText(options.logicComputeGroupId) ?? filledText(this.context.logicComputeGroupId),
    });
    const filter = compactRecord({
      workspace_id: scope.workspaceId,
      logic_compute_group_id: scope.logicComputeGroupId,
    });
    // Outside the try on purpose: without these figures there is no result, so an error here goes
    // to the caller.
    const resources = await this.overview(filter, metricMode);
    const partialErrors: string[] = [];
    // Stays empty if the request below fails. topConsumersAvailable then tells "could not be read"
    // from "nobody listed".
    let topConsumers: Wire[] = [];
    try {
      topConsumers = await this.listTopConsumers(filter, consumerLimit(options.topConsumersLimit));
    } catch (error) {
      // The fixed text steps in when something other than an Error was thrown or its message is
      // empty.
      const reason = (error instanceof Error && error.message) || "权限不足或资源服务暂不可用";
      partialErrors.push(`按用户的资源明细不可用：${reason}`);
    }
    return {
      metricMode,
      partialErrors,
      ranking: "gpu_usage_rate_desc",
      resources,
      scope,
      topConsumers,
      topConsumersAvailable: partialErrors.length === 0,
    };
  }

  async overview(filter: Wire, metricMode: string): Promise<Wire[]> {
    // Any mode other than "allocated" is sent as real use.
    const answer = await this.executor.execute("metricsOverview", {
      body: { filter, metric_mode: metricMode === "allocated" ? "LOGIC_ALLOCATED" : "REAL_USED" },
    });
    // The list is looked for under both spellings, as are the fields inside each item.
    return listItems(answer, ["resource_metric_list", "resourceMetricList"]).map(resourceMetric);
  }

  async listTopConsumers(filter: Wire, count: number): Promise<Wire[]> {
    // The platform does the sorting, and its order is kept. It has to agree with the ranking label
    // that inspect returns.
    const order = [{ field: "gpu.usage_rate", sort: "descend" }];
    const answer = await this.executor.execute("metricsListUserDimension", {
      body: { filter, order_by: order, page_num: 1, page_size: count },
    });
    return listItems(answer, ["user_dimensions", "userDimensions"]).map(consumer);
  }
}

function consumerLimit(limit: unknown): number {
  // Text and fractions are not converted: "7" and 2.5 both give the default of 5.
  if (typeof limit !== "number" || !Number.isInteger(limit)) return DEFAULT_TOP_CONSUMERS_LIMIT;
  // Whole numbers are drawn into the range from 1 to 10, so 0 becomes 1 and 50 becomes 10.
  return Math.min(MAX_TOP_CONSUMERS_LIMIT, Math.max(1, limit));
}

function resourceMetric(item: Wire): Wire {
  // Zero passes as a real reading, while NaN and infinity do not.
  const isNumber = (value: unknown) => typeof value === "number" && Number.isFinite(value);
  const isText = (value: unknown) => typeof value === "string" && value !== "";
  // Takes the first value that fits, not the first that is present. With usage_rate "0.5" as text
  // and usageRate 0.5 as a number, the second is used.
  const first = (fits: (value: unknown) => boolean, ...keys: string[]) =>
    keys.map((key) => item[key]).find(fits);
  return compactRecord({
    available: first(isNumber, "available"),
    name: first(isText, "resource_name", "resourceName"),
    total: first(isNumber, "total"),
    unit: first(isText, "unit"),
    usageRate: first(isNumber, "usage_rate", "usageRate"),
    used: first(isNumber, "used"),
  });
}

function consumer(item: Wire): Wire {
  // A metric that is not a record stays undefined instead of becoming an empty one.
  const metric = (key: string) => (isRecord(item[key]) ? resourceMetric(item[key]) : undefined);
  const named = (value: unknown, ids: string[], names: string[]) => {
    const record = recordOf(value);
    // The order of the keys is the order of preference, and an empty text is passed over for the
    // next key.
    const first = (keys: string[]) =>
      keys.map((key) => record[key]).find((text) => typeof text === "string" && text);
    return compactRecord({ id: first(ids), name: first(names) });
  };
  // A project appears only if the item carries one as a record. The user is built in any case and
  // may lack id and name.
  return compactRecord({
    cpu: metric("cpu"),
    gpu: metric("gpu"),
    memory: metric("memory"),
    project: isRecord(item.project)
      ? named(item.project, ["project_id", "projectId", "id"], ["project_name", "projectName", "name"])
      : undefined,
    user: named(item.user, ["user_id", "userId", "id"], ["name", "user_name", "userName"]),
  });
}
