import { USERS } from "./accounts.ts";
import type { Row } from "./records.ts";
import { type Answer, userId } from "./verbs.ts";

/**
 * Has to stand above `WORLD`, which reads it while the module loads; the builders below are
 * hoisted, a `const` is not.
 */
const GPU = "group-gpu";

/** What a user finds on the first day. It leads into the traps: a workspace without machines, one that is closed, two projects. */
export const WORLD = {
  tenants: [{ tenant_id: "tenant-1", name: "练习租户" }],
  regions: [
    { region_id: "region-east", name: "华东" },
    { region_id: "region-north", name: "华北" },
  ],
  workspaces: [
    {
      workspace_id: "space-main",
      name: "主空间",
      usage_status: 0,
      tenant_id: "tenant-1",
      region_id: "region-east",
    },
    { workspace_id: "space-empty", name: "空空间", usage_status: 0, tenant_id: "tenant-1" },
    { workspace_id: "space-closed", name: "停用空间", usage_status: 1, tenant_id: "tenant-1" },
  ] as Row[],
  projects: [
    { project_id: "project-a", name: "A 项目", is_member: true, space_list: [{ id: "space-main" }] },
    { project_id: "project-b", name: "B 项目", is_member: true, space_list: [{ id: "space-main" }] },
  ] as Row[],
  groups: [
    group(GPU, "GPU 组", "space-main", 8, 1),
    group("group-cpu", "CPU 组", "space-main", 4, 0),
    group("group-closed", "停用组", "space-closed", 2, 0),
  ] as Row[],
  specs: [spec("quota-cpu", 4, 16, 0), spec("quota-cpu-large", 64, 256, 0), spec("quota-gpu", 8, 64, 1)],
  images: [
    image("official", "SOURCE_OFFICIAL", "VISIBILITY_PUBLIC", [{ brand: "NVIDIA", brand_name: "NVIDIA" }]),
    image("public", "SOURCE_PUBLIC", "VISIBILITY_PUBLIC", [{ brand: "", brand_name: "" }]),
    image("private", "SOURCE_PRIVATE", "VISIBILITY_PRIVATE", []),
  ],
};

/**
 * `usage_status` is 0 even for `group-closed`, so only its workspace's row says that it is closed.
 * The job types are one JSON string, not an array.
 */
function group(id: string, name: string, workspaceId: string, nodes: number, abnormal: number): Row {
  return {
    logic_compute_group_id: id,
    name,
    workspace_id: workspaceId,
    node_count: nodes,
    abnormal_node_count: abnormal,
    usage_status: 0,
    support_job_type_list: JSON.stringify(["TRAIN", "HPC", "NOTEBOOK", "SERVE"]),
  };
}

/**
 * The price leaves memory out: `quota-gpu` costs 8 + 1 * 100 = 108, `quota-cpu` 4. Without GPUs,
 * `gpu_info` is an empty object.
 */
function spec(quotaId: string, cpus: number, memory: number, gpus: number): Row {
  return {
    quota_id: quotaId,
    cpu_count: cpus,
    gpu_count: gpus,
    memory_size_gib: memory,
    cpu_info: { cpu_type: "x86", brand: "x86" },
    gpu_info: gpus > 0 ? { gpu_type: "P100X", brand: "NVIDIA" } : {},
    total_price_per_hour: cpus + gpus * 100,
    maybe_pending: false,
  };
}

/**
 * Id and address both come from `name`, so two images must not share one.
 */
function image(name: string, source: string, visibility: string, brands: Row[]): Row {
  return {
    image_id: `image-${name}`,
    name,
    address: `registry.invalid/${name}:1`,
    version: "1",
    source,
    visibility,
    status: "SUCCESS",
    support_brand_info_list: brands,
  };
}

export type World = Record<keyof typeof WORLD, Row[]>;

export const specs: Answer = ({ world }) => ({ lcg_resource_spec_prices: world.specs });

export const user: Answer = (ask) => ({ id: userId(ask), user_id: userId(ask), name: USERS[ask.user]?.name });
