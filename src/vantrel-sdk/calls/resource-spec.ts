/*
 * Builds the resource part of a workload's creation body from an untyped specification.
 * `resourceSpecBody` looks up the workload's rule in a table, reads texts and numbers the way that
 * rule allows, and throws at the first field it refuses. `resourceWeight` stands apart and folds
 * three amounts into one number for comparing.
 */
import { filledText, recordOf, type Wire } from "../core/values.ts";

interface SpecRule {
  /** Stands before a field's name in a refusal. */
  label: string;
  /** Otherwise a missing number counts as 0. */
  needsNumbers?: true;
  /** The specification's own compute group wins over the chosen one. */
  ownGroup?: true;
  /**
   * "required" takes a non-empty string as it stands and "filled" puts it through `filledText`
   * before the check. "first" is also checked ahead of the numbers, while "optional" lets a
   * missing id through as "".
   */
  quota: "required" | "filled" | "first" | "optional";
  trimsTypes?: true;
}

const RULES = {
  hpcJob: { label: "spec_price", needsNumbers: true, quota: "required", trimsTypes: true },
  serving: { label: "resourceSpec", needsNumbers: true, ownGroup: true, quota: "filled", trimsTypes: true },
  agentInstance: { label: "resourceSpec", needsNumbers: true, quota: "filled", trimsTypes: true },
  mcp: { label: "resource_spec", ownGroup: true, quota: "first" },
  notebook: { label: "resource_spec_price", needsNumbers: true, quota: "required", trimsTypes: true },
  training: { label: "resource_spec", quota: "optional" },
  webAgent: { label: "resource_spec", needsNumbers: true, ownGroup: true, quota: "required" },
} satisfies Record<string, SpecRule>;

/** Turns a listed resource specification into the one that a workload is created with. */
export function resourceSpecBody(
  workload: keyof typeof RULES,
  spec: unknown,
  group: string | undefined,
): Wire {
  const { label, needsNumbers, ownGroup, quota, trimsTypes }: SpecRule = RULES[workload];
  const given = recordOf(spec);
  const text = (value: unknown) =>
    (trimsTypes ? filledText(value) : typeof value === "string" && value) || "";
  const number = (field: string) => {
    const value = given[field];
    if (typeof value === "number" && Number.isFinite(value)) return value;
    if (needsNumbers) throw new Error(`${label}.${field} 是必填数字`);
    return 0;
  };
  if (quota === "first" && !text(given.quota_id)) throw new Error("resource_spec 缺少 quota_id");
  // Read before the general quota check, so where numbers are needed a missing count is reported
  // ahead of a missing `quota_id`.
  const counts = {
    cpu_count: number("cpu_count"),
    gpu_count: number("gpu_count"),
    memory_size_gib: number("memory_size_gib"),
  };
  const quotaId = quota === "filled" ? filledText(given.quota_id) : given.quota_id;
  if (quota !== "optional" && !(typeof quotaId === "string" && quotaId))
    throw new Error(`${label}.quota_id 是必填字符串`);
  const own =
    ownGroup && (trimsTypes ? filledText(given.logic_compute_group_id) : given.logic_compute_group_id);
  return {
    cpu_type: text(given.cpu_type) || text(recordOf(given.cpu_info).cpu_type),
    cpu_count: counts.cpu_count,
    gpu_type: text(given.gpu_type) || text(recordOf(given.gpu_info).gpu_type),
    gpu_count: counts.gpu_count,
    memory_size_gib: counts.memory_size_gib,
    logic_compute_group_id: own || group,
    quota_id: quotaId ?? "",
  };
}

/** Any GPU outweighs all processors, any processor all memory. */
export function resourceWeight(gpus: unknown, cpus: unknown, memoryGib: unknown): number {
  // What doesn't convert to a number weighs 0. One GPU, 8 processors and 64 GiB give 1,008,064; no
  // GPU, 128 processors and 512 GiB give 128,512.
  return (Number(gpus) || 0) * 1_000_000 + (Number(cpus) || 0) * 1000 + (Number(memoryGib) || 0);
}
