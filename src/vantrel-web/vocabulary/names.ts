/** Names that the platform knows, and limits that its pages share. */
import { SCHEDULE_CONFIG_TYPES as BY_WORKLOAD } from "#vantrel-sdk/operations/vocabulary.ts";

/** Notebook id in payloads and in cloud URLs. */
export const NOTEBOOK_ID_PARAM = "notebook_id";
/** Training job id; also the HPC job id in instance and log requests. */
export const JOB_ID_PARAM = "job_id";
/** HPC job id of get, stop and delete. */
export const HPC_JOB_ID_PARAM = "JobId";
/** Serving id of get, start, stop, delete, instances. */
export const SERVING_ID_PARAM = "InferenceServingId";
/** TensorBoard id. */
export const TENSORBOARD_ID_PARAM = "tb_id";
/** API key id of GetAPIKeyPlaintext. */
export const API_KEY_ID_PARAM = "api_key_id";
/** Object type of training instance events. */
export const TRAINING_INSTANCE_OBJECT_TYPE = "instance";
/** Object type of HPC instance events. */
export const HPC_INSTANCE_OBJECT_TYPE = "HPC_JOB_INSTANCE";
/** Object type of serving instances. */
export const SERVING_INSTANCE_OBJECT_TYPE = "INFERENCE_SERVING_INSTANCE";
/** The "from" filter of node events. */
export const NODE_EVENT_SOURCE = "node-problem-monitor";
/** Workspace permission that lets a private-edition administrator operate other users' jobs. */
export const OPER_ALL_PERMISSION = "job.trainingJob.operAll";
export const SERVING_OBJECT_TYPES = { serving: 0, serverless: 2 } as const;

/** The job types that compute groups support. */
export const TASK_TYPES = {
  notebook: "interactive_modeling",
  training: "distributed_training",
  tensorboard: "tensorboard",
  hpc: "hpc_job",
  deploymentDynamic: "inference_serving_dynamic",
  deploymentCustom: "inference_serving_customize",
  deploymentExclusive: "inference_serving_exclusive",
} as const;
/** By unit. */
export const SCHEDULE_CONFIG_TYPES = {
  notebook: BY_WORKLOAD.notebook,
  training: BY_WORKLOAD.train,
  hpc: BY_WORKLOAD.hpc,
  deployment: BY_WORKLOAD.inference_serving,
} as const;
export const SERVING_SCHEDULE_CONFIG_TYPES = {
  static: BY_WORKLOAD.inference_serving,
  dynamic: BY_WORKLOAD.inference_serving_dynamic,
} as const;
export const SERVING_TYPES = { custom: "CUSTOM", exclusive: "EXCLUSIVE", serverless: "SERVERLESS" } as const;
/** By which model versions are filtered; custom servings have none. */
export const MODEL_SERVING_TYPE_CODES: Readonly<Record<string, number>> = { EXCLUSIVE: 1, SERVERLESS: 2 };
export const MODEL_VERSION_FAILED_STATUS = "FAILED";

export const IMAGE_SOURCES = {
  official: "SOURCE_OFFICIAL",
  public: "SOURCE_PUBLIC",
  private: "SOURCE_PRIVATE",
  project: "SOURCE_PROJECT",
  auto: "USE_AUTO_SAVE",
} as const;
export const IMAGE_VISIBILITIES = {
  public: "VISIBILITY_PUBLIC",
  private: "VISIBILITY_PRIVATE",
  project: "VISIBILITY_PROJECT",
} as const;
/** In the order in which they are offered, with their texts. */
export const IMAGE_SOURCE_OPTIONS = (["official", "private", "project", "public"] as const).map((source) => ({
  value: IMAGE_SOURCES[source],
  labelKey: `notebook.imageSource.${source}`,
}));
/** Where images that were saved by themselves are offered, too. */
export const AUTO_SAVE_IMAGE_OPTION = {
  value: IMAGE_SOURCES.auto,
  labelKey: "notebook.imageSource.autoSave",
};
export const WORKSPACE_TYPES = { public: "PUBLIC", private: "PRIVATE" } as const;
export const DIR_SCOPES = {
  globalPublic: "global_public",
  globalUser: "global_user",
  project: "project",
} as const;

export const METRIC_WINDOW_MAX_MS = 30 * 24 * 3_600_000;
/** How often a serving's scale history is asked for while it scales, and otherwise. */
export const SERVING_SCALE_REFETCH_ACTIVE_MS = 10_000;
export const SERVING_SCALE_REFETCH_IDLE_MS = 60_000;
/** Events, logs and instances are asked for again after this time. */
export const DETAIL_QUERY_STALE_MS = 60_000;
/** For catalogues of forms: the choice must not change because the user was away. */
export const NO_REFETCH_ON_FOCUS = { refetchOnWindowFocus: false } as const;
export const PROJECT_PRIORITY_ORDER = { HIGH: 1, NORMAL: 2, LOW: 3, UNKNOWN_PRIORITY: 4 } as const;
/** Under fair scheduling. */
export const FAIR_PRIORITY_RANGE = [1, 4] as const;
export const PROJECT_DISABLED_USAGE_STATUS = 1;
/** A page size of -1 means all rows. */
export const PROJECT_LIST_PAGE = 1;
export const PROJECT_LIST_PAGE_SIZE = -1;
export const COMPUTE_GROUP_PAGE = 1;
export const COMPUTE_GROUP_PAGE_SIZE_ALL = -1;
export const COMPUTE_GROUP_PAGE_SIZE_PRIVATE = 10_000;
export const COMPUTE_GROUP_PAGE_SIZE_CLOUD = 1000;
export const IMAGE_LIST_PAGE_SIZE = -1;
/** For questions that are about no workspace. */
export const DEFAULT_ROUTES_WORKSPACE = "default";
