/*
 * Answers the cloud edition's SDK operations from in-memory state: a table maps each operation
 * name to a function that takes one ask and returns the response body. Many entries come from the
 * verb factories, given a record kind and sometimes the key for the rows. Since they all work on
 * the records carried by the ask, what a create entry writes is what the get, list, stop and
 * delete entries of that kind find later. Where an operation doesn't fit one verb, a small
 * function here rewrites the fields on a copy of the ask and hands it on. File operations go to
 * the file tree, and some answers are plain constants.
 */
import type { CloudOperation } from "#vantrel-sdk/operations/cloud.ts";
import { Refusal, type Row } from "./records.ts";
import {
  type Answer,
  type Ask,
  asked,
  change,
  create,
  events,
  fixed,
  found,
  get,
  instances,
  listOf,
  logs,
  remove,
  replace,
  start,
  stop,
  userId,
} from "./verbs.ts";
import { specs, user } from "./world.ts";

/**
 * Leaves out three operations that get no entry below. As the table is a Record over this union,
 * an operation added to CloudOperation is a type error until it has an answer or is excluded here.
 */
type Served = Exclude<CloudOperation, "authProxyToken" | "authProxyDeviceCode" | "authProxyRefresh">;

/**
 * Doesn't look the job up, so an unknown job id gets this path too instead of a 404.
 */
const workdir: Answer = () => ({ workdir: "/data/work" });
const nothing: Answer = () => ({});
const versions = fixed([{ version: 1 }]);
const toolList: Answer = () => ({ tools: [{ name: "search" }] });

/** Some things run as an inference serving: it comes, starts and goes with them. */
const hosted =
  (kind: "mcp" | "webAgent", more: Row): Answer =>
  (ask) => {
    const { records, fields } = ask;
    // The serving has to exist first, because its id is stored in the second record and shown()
    // follows that id to report on the serving. Only the serving falls back to mcp_server_name:
    // sent alone as "fail-x", it makes the serving fail while the mcp record, which has no name,
    // becomes READY.
    const serving = records.create("serving", { name: fields.name ?? fields.mcp_server_name }, userId(ask));
    return create(kind, { inference_serving_id: serving.inference_serving_id, ...more })(ask);
  };

const probe: Answer = ({ fields }) => {
  const address = String(fields.mcp_url ?? fields.user_input_url);
  const isThere = !address.includes("unreachable");
  const results = [{ protocol: String(fields.provider ?? "MCP"), message: isThere ? "ok" : "无法连接" }];
  return { reachable: isThere, passed: isThere, error_message: isThere ? "" : "无法连接", results };
};

/**
 * Looks the notebook up before judging the operation, so an unknown notebook gives 404 even when
 * the operation is invalid too. The comparison is exact: "start" in lower case ends in the 400.
 * COMMIT leaves the record as it is.
 */
const operate: Answer = (ask) => {
  found(ask, "notebook");
  if (ask.fields.operation === "START") return start("notebook")(ask);
  if (ask.fields.operation === "STOP") return stop("notebook")(ask);
  if (ask.fields.operation === "COMMIT") return {};
  throw new Refusal(400, "InvalidParameter", "operation");
};

/** Tools and memory are replaced or cleared, never by an empty list. */
const changeInstance: Answer = (ask) => {
  // The two flags are taken out of the fields here, as change() would otherwise store them on the
  // record.
  const { clear_tools: clearTools, clear_memory_stores: clearStores, ...fields } = ask.fields;
  const cleared = {
    ...(clearTools === true && { tools: [] }),
    ...(clearStores === true && { memory_stores: [] }),
  };
  // What doesn't name the language models loses them.
  const models = { platform_llm_service_ids: [], third_party_llm_service_ids: [] };
  // The spread order decides: empty model lists first, then what was sent, then the cleared lists.
  // Sending only a name empties both model lists and keeps the stored tools; sending tools
  // together with clear_tools: true ends with no tools.
  return change("instance")({ ...ask, fields: { ...models, ...fields, ...cleared } });
};

/**
 * Echoes the requested version on top of the current record. Nothing is stored, so the other
 * fields are the same whichever version is asked for.
 */
function versionOf(kind: "agent" | "skill"): Answer {
  return (ask) => ({ ...found(ask, kind), version: ask.fields.version });
}

/**
 * Turns an answer that gives only an id into the full record. The answer runs first, and its
 * result, such as { service_id: "llm-1a2b3c4d" }, is merged over the fields, so that get() finds
 * the record just made. Without the merge the lookup would have no id to go by.
 */
function withRecord(kind: "llm", answer: Answer): Answer {
  return (ask: Ask) => get(kind)({ ...ask, fields: { ...ask.fields, ...(answer(ask) as Row) } });
}

/**
 * The factories run once, when the module loads; the functions they return run for each call and
 * keep nothing themselves. State belongs in the ask's records or files, not in this table.
 */
export const CLOUD_ANSWERS: Record<Served, Answer> = {
  usersGetCurrent: user,
  contextOptionsListTenants: fixed(({ tenants }) => tenants),
  contextOptionsListRegions: fixed(({ regions }) => regions),
  workspaceApiGetMineWorkspaces: fixed(({ workspaces }) => workspaces),
  projectListMine: fixed(({ projects }) => projects),
  logicComputeGroupsListLogicComputeGroups: fixed(({ groups }) => groups, "logic_compute_groups"),
  resourcePricesListLogicComputeGroupSpecs: specs,
  metricsOverview: () => ({
    resource_metric_list: [{ resource_name: "gpu", total: 8, used: 2, usage_rate: 0.25 }],
  }),
  metricsListUserDimension: (ask) => ({ user_dimensions: [{ user: user(ask), gpu: { used: 2 } }] }),

  keysList: listOf("key", "items"),
  // The void drops the id that create() returns, so the caller learns it from the list. key_name
  // is copied to name because the keyword filter and the "fail-" rule read name.
  keysGenerate: (ask) => void create("key", { name: ask.fields.key_name, value: "practice-key" })(ask),
  keysShow: get("key"),
  keysDelete: remove("key"),

  // Needs a filter object with the directory in it, without a closing slash: list() adds one, so
  // "data" matches "data/a.txt".
  filesList: ({ files, fields }) => ({ files: files.list(String(asked(fields.filter as Row, "directory"))) }),
  // The token is the file's path in base64url. Node decodes plain base64 the same way, so a
  // file_path returned by find() works here as well.
  filesDownload: ({ files, fields }) => files.read(String(fields.token)),
  // These four calls form one upload, tied together by file_tag: find() tells whether the file is
  // there already, take() stores each chunk at its index, complete() joins them and checks the
  // tag, and status() gives an empty answer once before it reports the path. Asking for the status
  // first would use up that empty answer.
  filesCheckBeforeUpload: ({ files, fields }) => files.find(fields),
  filesUploadChunk: ({ files, fields }) => files.take(fields),
  filesUploadComplete: ({ files, fields }) => files.complete(fields),
  filesCheckUploadStatus: ({ files, fields }) => files.status(fields),
  filesListSystemStorages: () => ({ system_storages: [{ name: "gpfs", cluster_id: "cluster-1" }] }),
  // Repeats the name asked for as if it existed, without looking into the file tree.
  filesListDirectories: ({ fields }) => ({ files: [{ name: asked(fields.filter as Row, "name") }] }),

  imagesList: fixed(({ images }) => images, "images"),
  // An address that matches no image gives undefined, not a Refusal.
  imagesGetByAddress: ({ fields, world }) =>
    world.images.find(({ address }) => address === fields.image_address),

  trainJobApiCreate: create("train"),
  trainJobApiList: listOf("train", "jobs"),
  trainJobApiDetail: get("train"),
  trainJobApiDelete: remove("train"),
  trainJobApiStop: stop("train"),
  trainJobApiWorkdir: workdir,
  trainJobApiListEvents: events(),
  trainJobApiListInstances: instances("train"),
  logApiSearchTrain: logs,

  hpcJobsApiCreate: create("hpc"),
  hpcJobsApiList: listOf("hpc", "jobs"),
  hpcJobsApiGet: get("hpc"),
  hpcJobsApiDelete: remove("hpc"),
  hpcJobsApiStop: stop("hpc"),
  hpcJobsApiGetWorkdir: workdir,
  hpcJobsApiListEvents: events(),
  hpcJobsApiListInstances: instances("hpc"),
  hpcJobsApiListInstanceEvents: events(),

  inferenceServingsCreate: create("serving"),
  inferenceServingsList: listOf("serving", "inference_servings"),
  inferenceServingsGet: get("serving"),
  inferenceServingsUpdate: change("serving"),
  inferenceServingsDelete: remove("serving"),
  inferenceServingsStart: start("serving"),
  inferenceServingsStop: stop("serving"),
  inferenceServingsRollback: change("serving"),
  inferenceServingsListVersions: versions,
  inferenceServingsListEvents: events(),
  // Wraps the instances in a single group and drops the total. It reads items, which is the key
  // instances() uses in both editions.
  inferenceServingsListInstances: (ask) => {
    const { items } = instances("serving")(ask) as Row;
    return { groups: [{ items }] };
  },
  inferenceServingsListScalingEvents: fixed([], "scaling_events"),
  inferenceServingsGetAnalysisOverview: () => ({ requests: 10 }),
  inferenceServingsGetAnalysisTrend: () => ({ points: [] }),
  logApiSearchInferenceServing: logs,

  managedAgentsCreate: create("agent"),
  managedAgentsList: listOf("agent"),
  managedAgentsGet: get("agent"),
  managedAgentsUpdate: change("agent"),
  managedAgentsDelete: remove("agent"),
  managedAgentsListVersions: versions,
  managedAgentsGetVersion: versionOf("agent"),
  managedAgentInstancesCreate: create("instance"),
  managedAgentInstancesList: listOf("instance"),
  managedAgentInstancesGet: get("instance"),
  managedAgentInstancesUpdate: changeInstance,
  managedAgentInstancesDelete: remove("instance"),
  managedAgentInstancesStart: start("instance"),
  managedAgentInstancesStop: stop("instance"),
  managedAgentInstancesListEvents: events(),

  mcpApiCreate: hosted("mcp", { mcp_type: "platform_hosted" }),
  // A function rather than a bare create(), because the headers are known only once a call comes
  // in. No serving is made, so shown() returns such a record unchanged.
  mcpApiCreateCustom: (ask) =>
    create("mcp", { mcp_type: "custom", custom_info: { headers: ask.fields.headers } })(ask),
  mcpApiProbeCustom: probe,
  mcpApiList: listOf("mcp"),
  mcpApiGet: get("mcp"),
  mcpApiUpdate: change("mcp"),
  // Headers are stored under custom_info, so they are moved there first. Without headers the key
  // is left out altogether, and the stored custom_info survives the merge; an empty headers object
  // counts as sent and replaces it.
  mcpApiUpdateCustom: (ask) => {
    const { headers, ...fields } = ask.fields;
    return change("mcp")({ ...ask, fields: { ...fields, ...(headers ? { custom_info: { headers } } : {}) } });
  },
  mcpApiDelete: remove("mcp"),
  mcpApiGetTools: toolList,
  mcpApiSyncTools: nothing,
  mcpApiCountTools: () => ({ total: 1 }),

  modelsCreate: create("model"),
  modelsList: listOf("model"),
  modelsDetail: get("model"),
  modelsUpdate: change("model"),
  modelsDelete: remove("model"),
  modelsListVersions: versions,
  // Stores nothing: the version list goes on showing version 1 only.
  modelsCreateVersion: ({ fields }) => ({ model_id: fields.model_id, version: 2 }),
  plazaList: () => ({ items: [{ model_id: "plaza-1", name: "练习模型" }], total_count: 1 }),

  notebookApiCreate: create("notebook"),
  notebookApiList: listOf("notebook"),
  notebookApiGet: get("notebook"),
  notebookApiUpdate: replace("notebook"),
  notebookApiDelete: remove("notebook"),
  notebookApiOperate: operate,
  notebookApiGetAccess: ({ origin, fields }) => ({
    url: `${origin}/ide/${fields.notebook_id}?token=practice`,
  }),
  notebookApiListEvents: events("list"),
  notebookApiListRunIndexes: fixed([{ run_index: 1 }]),

  rayJobApiCreate: create("ray"),
  rayJobApiList: listOf("ray"),
  rayJobApiGet: get("ray"),
  rayJobApiUpdate: change("ray"),
  rayJobApiDelete: remove("ray"),
  rayJobApiStart: start("ray"),
  rayJobApiStop: stop("ray"),
  rayJobApiListEvents: events(),
  rayJobApiListInstances: instances("ray"),
  rayJobApiListScalingHistories: fixed([]),
  logApiSearchRayJob: logs,

  skillsCreate: create("skill"),
  skillsList: listOf("skill"),
  skillsGet: get("skill"),
  skillsUpdate: change("skill"),
  skillsDelete: remove("skill"),
  skillsCreateVersion: versionOf("skill"),
  skillsListVersions: versions,
  skillsGetFile: ({ fields }) => `# ${fields.file_path}`,
  // Compares whole names across the skills of all users, unlike the list, which matches parts of a
  // name.
  skillsCheckName: ({ fields, records }) => ({
    is_exist: records.all("skill").some(({ name }) => name === fields.name),
  }),
  skillsGetCacheDir: () => ({ cache_dir: "/cache/skills" }),

  thirdPartyModelServicesCreate: withRecord("llm", create("llm", { verify_result: { passed: true } })),
  thirdPartyModelServicesList: listOf("llm"),
  thirdPartyModelServicesGet: get("llm"),
  thirdPartyModelServicesUpdate: change("llm"),
  thirdPartyModelServicesDelete: remove("llm"),
  thirdPartyModelServicesProbe: probe,
  // Reads the stored record directly and returns nothing but the key; an unknown service gives
  // 404.
  thirdPartyModelServicesRevealApiKey: (ask) => ({ api_key: found(ask, "llm").api_key }),

  // Only this mode makes a serving along with the agent, and only then does shown() add a serving
  // with its address.
  agentCreate: (ask) =>
    (ask.fields.create_mode === "DEPLOY_SERVING" ? hosted("webAgent", {}) : create("webAgent"))(ask),
  agentList: listOf("webAgent"),
  agentGet: get("webAgent"),
  agentEdit: change("webAgent"),
  agentDelete: remove("webAgent"),
};
