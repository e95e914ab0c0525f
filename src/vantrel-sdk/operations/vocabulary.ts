/** The version by which the platform knows this client. */
export const VANTREL_SDK_VERSION = "0.1.15-dev.5";

/** Asked before any sign-in: which edition a backend runs. */
export const PLATFORM_INFO_PATH = "/api/v1/nologin/platform/info";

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
