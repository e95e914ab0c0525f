/** What the platform's pages say to the platform: a path, an action, and a payload. The cloud edition is told the same. */
import { PRIVATE_V2_PATHS } from "#vantrel-sdk/operations/vocabulary.ts";

/**
 * Taken from the SDK's own map, so a path that changes there changes for the pages too. The map's
 * keys differ from the names here in places: training reads "train", and serving reads
 * "inference-serving".
 */
export const NOTEBOOK_API_PATH = PRIVATE_V2_PATHS.notebook;
export const TRAINING_API_PATH = PRIVATE_V2_PATHS.train;
export const WORKSPACE_API_PATH = PRIVATE_V2_PATHS.workspace;
export const USER_API_PATH = PRIVATE_V2_PATHS.user;
export const HPC_API_PATH = PRIVATE_V2_PATHS.hpc;
export const SERVING_API_PATH = PRIVATE_V2_PATHS["inference-serving"];
export const RESOURCE_PRICE_API_PATH = PRIVATE_V2_PATHS["resource-price"];
export const CLUSTER_API_PATH = PRIVATE_V2_PATHS.cluster;
/**
 * Written out instead of read from PRIVATE_V2_PATHS, as are the audit, region, dataset and model
 * plaza paths. A change to the SDK's map doesn't reach these five; they have to be edited here.
 */
export const FILE_API_PATH = "/api/v2/file";
export const AUDIT_API_PATH = "/api/v2/audit";
export const REGION_API_PATH = "/api/v2/region";
export const PROJECT_API_PATH = PRIVATE_V2_PATHS.project;
export const IMAGE_API_PATH = PRIVATE_V2_PATHS.image;
export const DATASET_API_PATH = "/api/v2/dataset";
export const MODEL_HUB_API_PATH = PRIVATE_V2_PATHS["model-hub"];
/**
 * The segment has an underscore, while the model hub's key in the SDK's map has a hyphen. The text
 * is sent as it stands, so the two spellings must not be made alike.
 */
export const MODEL_PLAZA_API_PATH = "/api/v2/model_plaza";

/**
 * Callers use the keys, and the platform gets the strings. A key can be renamed along with its
 * callers, but a string can't be derived from its key: listRunIndexes sends the singular
 * "ListRunIndex". With "as const" each value keeps its literal type, so a mistyped action fails
 * the type check where a literal is expected.
 */
export const NOTEBOOK_ACTIONS = {
  create: "CreateNotebook",
  update: "UpdateNotebook",
  list: "ListNotebooks",
  get: "GetNotebook",
  delete: "DeleteNotebook",
  start: "StartNotebook",
  stop: "StopNotebook",
  listCreators: "ListNotebookCreators",
  listEvents: "ListNotebookEvents",
  listLifecycles: "ListNotebookLifecycles",
  listRunIndexes: "ListRunIndex",
  getScheduleConfig: "GetNotebookScheduleConfig",
} as const;

/**
 * TensorBoard has no group of its own: its actions stand among those of training jobs. Their
 * wording is uneven, as listTensorboardCreators sends "ListTensorboardUsers" and
 * listTensorboardJobIds sends plain "ListJobIds".
 */
export const TRAINING_ACTIONS = {
  create: "CreateJobConsole",
  getScheduleConfig: "GetTrainScheduleConfig",
  listPreCheckItems: "ListPreCheckItems",
  getJobWorkdir: "GetJobWorkdir",
  list: "ListJobs",
  get: "GetJob",
  delete: "DeleteJob",
  stop: "StopJob",
  listCreators: "ListJobCreators",
  getTensorboard: "GetTensorboard",
  listTensorboards: "ListTensorboards",
  createTensorboard: "CreateTensorboard",
  listTensorboardCreators: "ListTensorboardUsers",
  listTensorboardJobIds: "ListJobIds",
  startTensorboard: "StartTensorboard",
  stopTensorboard: "StopTensorboard",
  listEvents: "ListJobEvents",
  getJobLog: "GetJobLog",
  listJobInstances: "ListJobInstances",
} as const;

/**
 * Some strings say "Serving" and others "InferenceServing", even for one subject: scale history is
 * listed with the short form and stopped with the long one.
 */
export const SERVING_ACTIONS = {
  update: "UpdateServing",
  create: "CreateServingConsole",
  list: "ListServings",
  get: "GetServing",
  start: "StartServing",
  stop: "StopServing",
  delete: "DeleteServing",
  listFilterOptions: "GetInferenceServingUserProjectList",
  getApiMetric: "GetServingApiMetric",
  getTerms: "GetInferenceServingTerms",
  getWorkspaceConfig: "GetServingConfigByWorkspaceId",
  listEvents: "ListServingEvents",
  getServingLog: "GetServingLog",
  listServingInstances: "ListServingInstances",
  listScaleHistory: "ListServingScaleHistory",
  stopScaleHistory: "StopInferenceServingScaleHistory",
  validateCustomDomain: "ValidateCustomDomain",
} as const;

/**
 * Eight of these strings, from "CreateJobConsole" to "ListJobInstances", are also in
 * TRAINING_ACTIONS. The action alone therefore doesn't tell which kind of job is meant; it has to
 * go out with HPC_API_PATH.
 */
export const HPC_ACTIONS = {
  create: "CreateJobConsole",
  list: "ListJobs",
  get: "GetJob",
  stop: "StopJob",
  delete: "DeleteJob",
  getWorkspaceConfig: "GetHpcConfigByWorkspaceId",
  getUserProjectWorkingDir: "GetUserProjectWorkingDir",
  listEvents: "ListJobEvents",
  getJobLog: "GetJobLog",
  listJobInstances: "ListJobInstances",
} as const;

/**
 * getNodeSpecs and getComputeGroupNodeSpecs send the same string, so a new action name has to be
 * entered under both keys.
 */
export const WORKSPACE_ACTIONS = {
  listComputeGroups: "ListLogicComputeGroups",
  getScheduleConfig: "GetScheduleConfig",
  listNodes: "ListWorkspaceNodes",
  getBasicInfo: "GetBasicInfo",
  getOverviewResourceMetric: "GetOverviewResourceMetric",
  getOverviewResourceMetricByTime: "GetOverviewResourceMetricByTime",
  getOverviewTaskMetric: "GetOverviewTaskMetric",
  listNodeDimension: "ListNodeDimension",
  getComputeGroupResource: "GetLogicComputeGroupResource",
  getNodeSpecs: "GetLogicComputeGroupNodeSpecs",
  getComputeGroupNodeSpecs: "GetLogicComputeGroupNodeSpecs",
  listMine: "ListMineWorkspaces",
} as const;

/**
 * Listing the API keys and reading one in plain text are separate actions; the second takes the
 * key's id under API_KEY_ID_PARAM.
 */
export const USER_ACTIONS = {
  getRoutes: "GetRoutes",
  getDetail: "GetUserDetail",
  getPermissions: "GetPermissions",
  listSsh: "ListSSH",
  listMyApiKeys: "GetMyAPIList",
  getApiKeyPlaintext: "GetAPIKeyPlaintext",
} as const;

export const FILE_ACTIONS = {
  listStorageTypes: "GetSystemStorageTypeList",
  listDirs: "GetDirList",
  getSftpgoConnection: "GetSftpgoConnectionInfo",
  listFiles: "ListFiles",
  deleteEntry: "DeleteFile",
  renameEntry: "RenameFile",
} as const;

/**
 * The two lists are different actions, not one action with a filter, so their answers can't be
 * assumed to have the same shape.
 */
export const PROJECT_ACTIONS = {
  list: "GetProjectForPage",
  listSelectable: "GetProjectListV2",
  get: "GetProjectDetail",
} as const;

export const IMAGE_ACTIONS = {
  list: "ListImages",
} as const;

export const REGION_ACTIONS = {
  list: "ListRegions",
} as const;

export const CLUSTER_ACTIONS = {
  listNodeEvents: "ListNodeEvents",
  listNodes: "ListNodes",
} as const;

/**
 * No path constant here bears this group's name, so the caller has to choose the path that goes
 * with it.
 */
export const METRIC_ACTIONS = {
  getTaskMetric: "GetTaskMetric",
} as const;

/**
 * Goes with RESOURCE_PRICE_API_PATH, though the group's name is shorter.
 */
export const PRICE_ACTIONS = {
  listComputeGroupSpecs: "GetLogicComputeGroupResourceSpecPrices",
} as const;

export const DATASET_ACTIONS = {
  validate: "ValidateDataset",
} as const;

export const MODEL_HUB_ACTIONS = {
  list: "ListModel",
  listVersions: "GetModelVersionList",
  listCreators: "GetModelCreators",
} as const;

export const MODEL_PLAZA_ACTIONS = {
  list: "GetModelListInPlaza",
  deployConfig: "GetDeployServingConfig",
} as const;

export const AUDIT_ACTIONS = {
  applySecurityAudit: "ApplySecurityAudit",
} as const;
