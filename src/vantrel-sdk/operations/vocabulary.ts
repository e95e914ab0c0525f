/** The version by which the platform knows this client. */
export const VANTREL_SDK_VERSION = "0.1.15-dev.5";

/** Asked before any sign-in: which edition a backend runs. */
export const PLATFORM_INFO_PATH = "/api/v1/nologin/platform/info";

/** Where the private edition's services are, by their names. */
export const PRIVATE_V2_PATHS = {
  user: "/api/v2/user",
  workspace: "/api/v2/workspace",
  project: "/api/v2/project",
  "resource-price": "/api/v2/resource-price",
  image: "/api/v2/image",
  notebook: "/api/v2/notebook",
  train: "/api/v2/train",
  hpc: "/api/v2/hpc",
  log: "/api/v2/logs/hpc/download",
  cluster: "/api/v2/cluster",
  "inference-serving": "/api/v2/inference_serving",
  "model-hub": "/api/v2/model-hub",
} as const;

/** What a logic compute group's prices are asked for. */
export const SCHEDULE_CONFIG_TYPES = {
  notebook: "SCHEDULE_CONFIG_TYPE_DSW",
  train: "SCHEDULE_CONFIG_TYPE_TRAIN",
  ray_job: "SCHEDULE_CONFIG_TYPE_RAYJOB",
  hpc: "SCHEDULE_CONFIG_TYPE_HPC",
  inference_serving: "SCHEDULE_CONFIG_TYPE_SERVE",
  inference_serving_dynamic: "SCHEDULE_CONFIG_TYPE_SERVE_DYNAMIC",
  web_agent: "SCHEDULE_CONFIG_TYPE_AGENTIC",
  mcp: "SCHEDULE_CONFIG_TYPE_AGENTIC",
  managed_agent: "SCHEDULE_CONFIG_TYPE_AGENTIC",
  tensorboard: "SCHEDULE_CONFIG_TYPE_TENSORBOARD",
} as const;

export type Workload = keyof typeof SCHEDULE_CONFIG_TYPES;

export const PRIVATE_HPC_JOB_STATUSES = [
  "UNKNOWN",
  "QUEUEING",
  "CREATING",
  "CREATE_FAILED",
  "RUNNING",
  "SUCCEEDED",
  "FAILED",
  "STOPPED",
  "FAILED_RETAINING",
  "SUCCEEDED_RETAINING",
] as const;
