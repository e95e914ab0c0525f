/*
 * Finds the resource specs of a compute group for a kind of workload. A call to find turns the
 * workload into a schedule type, then returns either the whole list or the lightest entry. Both
 * routes read through list, so the records have the same shape either way.
 */
import { SCHEDULE_CONFIG_TYPES, type Workload } from "#vantrel-sdk/operations/vocabulary.ts";
import { compactRecord } from "../../calls/body.ts";
import { resourceWeight } from "../../calls/resource-spec.ts";
import { recordOf, type Wire } from "../../core/values.ts";
import { CloudService } from "../service.ts";

/** "all" is any other value than the first two. */
export interface SpecChoice {
  selection?: "minimum" | "minimum_gpu" | "all";
  logicComputeGroupId?: string;
}

/** The priced bundles of processors and memory that a compute group offers for one kind of workload. */
export class CloudResourceSpecsService extends CloudService {
  /**
   * The result is a single record for the two minimum choices and an array otherwise, also when no
   * selection is given. Callers have to tell the two apart.
   */
  find(workload: string, { selection, logicComputeGroupId }: SpecChoice = {}): Promise<Wire | Wire[]> {
    const scheduleType = scheduleConfigTypeFor(workload);
    if (selection !== "minimum" && selection !== "minimum_gpu")
      return this.list(scheduleType, logicComputeGroupId);
    return this.getMinimum(scheduleType, logicComputeGroupId, { requireGpu: selection === "minimum_gpu" });
  }

  async list(scheduleType: string | undefined, logicComputeGroupId?: string): Promise<Wire[]> {
    const group = this.requireScope("logicComputeGroupId", logicComputeGroupId);
    const answer = await this.executor.execute("resourcePricesListLogicComputeGroupSpecs", {
      body: compactRecord({ logic_compute_group_id: group, schedule_config_type: scheduleType }),
    });
    const prices = answer?.lcg_resource_spec_prices;
    // An answer without an array counts as no specs. Each price is stamped with the group that was
    // asked for, and the processor types are lifted out of their nested records, with an empty
    // text where one is missing.
    return (Array.isArray(prices) ? prices : []).map((price: Wire) => ({
      ...price,
      logic_compute_group_id: group,
      cpu_type: recordOf(price.cpu_info).cpu_type ?? "",
      gpu_type: recordOf(price.gpu_info).gpu_type ?? "",
    }));
  }

  async getMinimum(
    scheduleType: string | undefined,
    logicComputeGroupId?: string,
    { requireGpu = false } = {},
  ): Promise<Wire> {
    const specs = await this.list(scheduleType, logicComputeGroupId);
    // A missing gpu_count counts as 0 and fails the GPU test. The filter returns a new array, so
    // sorting leaves the list itself alone, and specs of equal weight keep the platform's order.
    const [lightest] = specs
      .filter((spec) => !requireGpu || Number(spec.gpu_count ?? 0) > 0)
      .sort((a, b) => weightOf(a) - weightOf(b));
    // An empty selection is an error, so callers never receive undefined.
    if (!lightest) throw new Error("没有找到符合条件的资源规格");
    return lightest;
  }
}

function scheduleConfigTypeFor(workload: string): string | undefined {
  // Only own keys count; an inherited name such as "toString" is not taken for a workload.
  // Unlisted workloads yield undefined, and no schedule type is then given.
  const isListed = Object.hasOwn(SCHEDULE_CONFIG_TYPES, workload);
  return isListed ? SCHEDULE_CONFIG_TYPES[workload as Workload] : undefined;
}

function weightOf(spec: Wire): number {
  return resourceWeight(spec.gpu_count, spec.cpu_count, spec.memory_size_gib);
}
