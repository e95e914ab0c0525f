/*
 * Builds the table of private operations from lists of action names and offers it in three forms:
 * grouped by service with callable-looking member names, as one flat list, and as string keys for
 * set lookups. `service` joins each action with its service's fixed path, and `memberName` gives
 * the key under which it stands. The types repeat that naming, so `MemberName` and `memberName`
 * have to change together. All tables are built once when the module loads, and the foundation
 * keys are taken from the finished groups.
 */
import { PRIVATE_V2_PATHS } from "./vocabulary.ts";

/**
 * Everything that the client says to the private edition. Each call is a POST to the fixed path of its service with the
 * action's name in the query; a backend's discovery answer tells which of them it offers, never where they are.
 */
export interface PrivateV2Operation {
  /**
   * The name as in `PRIVATE_V2_PATHS`, not the group's key: "resource-price" where the group is
   * `resourcePrice`. It is half of the operation's key.
   */
  readonly service: string;
  readonly path: string;
  /**
   * Keeps the platform's own spelling, such as "ListAPIKeys", even where the member is
   * `listApiKeys`.
   */
  readonly action: string;
}

/** Actions whose member isn't the action with a small first letter. */
const MEMBER_NAMES = {
  ListAPIKeys: "listApiKeys",
  GenerateAPIKey: "generateApiKey",
  GetAPIKeyPlaintext: "getApiKeyPlaintext",
  DeleteAPIKey: "deleteApiKey",
  StopInferenceServingScaleHistory: "stopScaleHistory",
  CheckModelVLLMCompatible: "checkModelVllmCompatible",
  GetModelVLLMCompatibleData: "getModelVllmCompatibleData",
} as const;

/**
 * The type-level twin of `memberName`: exceptions come from the same `MEMBER_NAMES`, the rest from
 * `Uncapitalize`. "ListImages" becomes "listImages", but "ListAPIKeys" would become "listAPIKeys"
 * without its entry.
 */
type MemberName<Action extends string> = Action extends keyof typeof MEMBER_NAMES
  ? (typeof MEMBER_NAMES)[Action]
  : Uncapitalize<Action>;

/**
 * The `const` type parameter keeps each action as a literal, so callers get exact member names
 * without writing `as const`. `name` must be a key of the path table, so a service without a path
 * doesn't compile.
 */
function service<const Action extends string>(
  name: keyof typeof PRIVATE_V2_PATHS,
  actions: readonly Action[],
): { readonly [A in Action as MemberName<A>]: PrivateV2Operation } {
  const path = PRIVATE_V2_PATHS[name];
  // `Object.fromEntries` loses the exact keys, and `as never` lets the result pass as the declared
  // type unchecked. Only the agreement of `memberName` with `MemberName` makes that type true. Two
  // actions with the same member name would leave just the later one.
  return Object.fromEntries(
    actions.map((action) => [memberName(action), { service: name, path, action }]),
  ) as never;
}

function memberName(action: string): string {
  // Widened to plain strings so that any action may be looked up; one without an entry gives
  // undefined and takes the general rule.
  const named: Record<string, string> = MEMBER_NAMES;
  return named[action] ?? action.charAt(0).toLowerCase() + action.slice(1);
}

/**
 * The group keys are what callers write; the first argument is the service's name on the platform,
 * and the two may differ, as in `modelHub` and "model-hub". The same action may stand under
 * several services: `train` and `hpc` both have "CreateJob", each with its own path.
 */
export const PRIVATE_V2_OPERATIONS = {
  user: service("user", [
    "GetUserDetail",
    "GetRoutes",
    "ListAPIKeys",
    "GenerateAPIKey",
    "GetAPIKeyPlaintext",
    "DeleteAPIKey",
  ]),
  workspace: service("workspace", ["ListWorkspaces", "ListLogicComputeGroups"]),
  project: service("project", ["GetProjectForPage"]),
  resourcePrice: service("resource-price", ["GetLogicComputeGroupResourceSpecPrices"]),
  image: service("image", ["ListImages"]),
  notebook: service("notebook", [
    "CreateNotebook",
    "GetNotebook",
    "GetNotebookAccessUrl",
    "ListNotebooks",
    "StartNotebook",
    "StopNotebook",
    "DeleteNotebook",
    "ListNotebookEvents",
    "ListRunIndex",
  ]),
  train: service("train", [
    "CreateJob",
    "GetJob",
    "ListJobs",
    "StopJob",
    "DeleteJob",
    "ListJobInstances",
    "ListJobEvents",
    "GetJobWorkdir",
    "GetJobLog",
  ]),
  hpc: service("hpc", [
    "CreateJob",
    "GetJob",
    "ListJobs",
    "StopJob",
    "DeleteJob",
    "ListJobEvents",
    "ListJobInstances",
    "ListSlurmdPodEvent",
    "GetJobLog",
    "GetTaskMetric",
    "GetTaskMetricBatch",
    "GetUserProjectWorkingDir",
    "GetHpcConfigByWorkspaceId",
    "GetHpcScheduleConfig",
  ]),
  log: service("log", ["DownloadHpcJobLog"]),
  cluster: service("cluster", ["ListNodeEvents"]),
  inferenceServing: service("inference-serving", [
    "CreateServing",
    "CreateServingConsole",
    "GetServing",
    "ListServings",
    "UpdateServing",
    "StartServing",
    "StopServing",
    "ScaleServing",
    "StopInferenceServingScaleHistory",
    "RollbackServing",
    "DeleteServing",
    "ListServingInstances",
    "ListServingEvents",
    "ListServingVersions",
    "ListServingScaleHistory",
    "GetServingLog",
    "GetTaskMetric",
    "GetTaskMetricBatch",
    "GetServingApiMetric",
    "GetServingApiMetricBatch",
    "GetInferenceServingTerms",
    "GetServingConfigByWorkspaceId",
    "GetInferenceServingUserProjectList",
    "GetLastSuccessInferenceServingInfo",
    "ValidateCustomDomain",
  ]),
  modelHub: service("model-hub", [
    "ListModels",
    "ListProjects",
    "GetModelDetail",
    "ListModelVersions",
    "SearchModelTags",
    "ListModelVersionOptions",
    "CheckModelVLLMCompatible",
    "GetRecommendedConfig",
    "GetModelVLLMCompatibleData",
    "ListModelRelatedServings",
    "GetHasModelPendingServing",
    "GetModelPublishPrefill",
    "GetModelPublishStatus",
    "ListModelCreators",
  ]),
};

/**
 * The groups and their members flattened in the order of the table, starting with `GetUserDetail`.
 * An action added above appears here without further work.
 */
export const PRIVATE_V2_SERVICE_OPERATIONS: readonly PrivateV2Operation[] = Object.values(
  PRIVATE_V2_OPERATIONS,
).flatMap((members) => Object.values(members));

/** No service or action name holds the separator. */
export function privateV2OperationKey({ service, action }: { service: string; action: string }): string {
  // The service belongs in the key because action names repeat: "hpc\0CreateJob" and
  // "train\0CreateJob" stay apart, where the action alone would make them one.
  return `${service}\0${action}`;
}

/**
 * Taking the operations from the built table, not writing their names again, lets the compiler
 * catch a renamed or removed action in the set below.
 */
const { user, workspace, project } = PRIVATE_V2_OPERATIONS;

/** What choosing a context needs: it works also where discovery doesn't. */
export const PRIVATE_FOUNDATION_OPERATION_KEYS: ReadonlySet<string> = new Set(
  [
    user.getUserDetail,
    workspace.listWorkspaces,
    project.getProjectForPage,
    workspace.listLogicComputeGroups,
  ].map(privateV2OperationKey),
);

/**
 * Compares service and action only, so any object with these two fields will do and its path plays
 * no part. "user" with "GetUserDetail" gives true, "user" with "GetRoutes" gives false.
 */
export function isPrivateFoundationOperation(operation: { service: string; action: string }): boolean {
  return PRIVATE_FOUNDATION_OPERATION_KEYS.has(privateV2OperationKey(operation));
}
