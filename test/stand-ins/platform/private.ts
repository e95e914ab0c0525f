/*
 * Answers the private edition's calls, looked up by a "service.Action" string. It uses the same
 * verbs and record kinds as the cloud table; the differing response shape comes from the ask's
 * isPrivate flag, which keyed(), listed() and shown() read. Servings need more than the verbs
 * give: their record carries a version that guards updates and a list of scalings that the history
 * call pages through. The table is keyed by plain strings, so the compiler doesn't notice a
 * missing or misspelt action.
 */
import { Refusal, type Row } from "./records.ts";
import {
  type Answer,
  type Ask,
  asked,
  create,
  events,
  fixed,
  found,
  get,
  instances,
  keyed,
  listOf,
  logs,
  page,
  remove,
  replace,
  start,
  stop,
} from "./verbs.ts";
import { specs, user } from "./world.ts";

const metrics: Answer = () => ({
  time_seris_metric_groups: [{ metric_type: "cpu_usage_rate" }],
  task_metrics: [],
});
const directory: Answer = () => ({ data: "/data/work" });

/**
 * Joins the requested spec_id to a world spec by its quota_id and flattens the result into a
 * price. An unknown spec is not refused: both type fields become empty text and the counts stay
 * undefined. The compute group comes from the call, not from the spec.
 */
function priced({ fields, world }: Ask): Row {
  const spec = world.specs.find(({ quota_id: id }) => id === fields.spec_id) ?? {};
  const { quota_id, cpu_count, gpu_count, memory_size_gib, cpu_info, gpu_info } = spec;
  return {
    quota_id,
    logic_compute_group_id: fields.logic_compute_group_id,
    cpu_type: (cpu_info as Row)?.cpu_type ?? "",
    cpu_count,
    gpu_type: (gpu_info as Row)?.gpu_type ?? "",
    gpu_count,
    memory_size_gib,
  };
}

/**
 * Version 1 starts the count that updateServing compares against. These values are defaults only,
 * since create() lets the sent fields win over them.
 */
const createServing: Answer = (ask) => {
  const { spec_id: specId, image } = ask.fields;
  const more = {
    version: 1,
    inference_serving_type: "CUSTOM",
    mirror: { id: "image-public", address: image },
  };
  // Without a spec the key is left out, so the record has no price rather than one full of gaps.
  const price = specId ? { resource_spec_price: priced(ask) } : {};
  return create("serving", { ...more, ...price })(ask);
};

/** The whole record is replaced, and whoever has read an older one is refused. */
const updateServing: Answer = (ask) => {
  // An update must send the version it has read. With 1 stored, the first client sending 1
  // succeeds and the record moves to 2; a second one still sending 1 gets the 409. The comparison
  // is strict, so "1" as text is refused too.
  const { version } = found(ask, "serving");
  if (ask.fields.version !== version) throw new Refusal(409, "VersionConflict", "推理服务已被其他人修改");
  const fields = { ...ask.fields, version: Number(version) + 1 };
  // The listed names survive when the update leaves them out; scales is among them so that the
  // scaling history isn't lost. Others go: if replicas isn't sent, shown() falls back to 1
  // available replica.
  return replace("serving", "name", "inference_serving_type", "mirror", "scales")({ ...ask, fields });
};

/**
 * Writes the new replica count and its history entry in one change. Ids count from 1, so after two
 * scalings the next entry gets 3. The version stays as it is, so a client that read the serving
 * before the scaling can still update it.
 */
const scaleServing: Answer = (ask) => {
  const { inference_serving_id: id, scales } = found(ask, "serving");
  const earlier = (scales ?? []) as Row[];
  const entry = { id: earlier.length + 1, replica: ask.fields.replica };
  ask.records.change("serving", id, { replicas: ask.fields.replica, scales: [...earlier, entry] });
  return {};
};

/**
 * Pages through the scalings, oldest first. A serving that was never scaled gives an empty page,
 * an unknown one a 404.
 */
const scaleHistory: Answer = (ask) =>
  keyed(ask, "items", page(ask, (found(ask, "serving").scales ?? []) as Row[]));

/**
 * Both version actions share this row, whichever model the call names.
 */
const listVersions = fixed([{ model_id: "model-1", version: 1, status: 2, version_description: "first" }]);

/** By service and action. */
export const PRIVATE_ANSWERS: Record<string, Answer> = {
  "user.GetUserDetail": user,
  "user.GetRoutes": ({ world }) => ({
    routes: [
      {
        name: "userWorkspaceList",
        routes: world.workspaces.map(({ workspace_id: path, name, usage_status: status }) => ({
          path,
          name,
          title: name,
          hidden: false,
          disabled: status === 1,
        })),
      },
    ],
  }),
  "user.ListAPIKeys": listOf("key"),
  "user.GenerateAPIKey": (ask) =>
    void create("key", { name: ask.fields.key_name, value: "practice-key" })(ask),
  "user.GetAPIKeyPlaintext": get("key"),
  "user.DeleteAPIKey": remove("key"),
  "workspace.ListWorkspaces": fixed(({ workspaces }) =>
    workspaces.map((space) => ({ id: space.workspace_id, ...space })),
  ),
  "workspace.ListLogicComputeGroups": ({ fields, world }) => {
    // The filter is required. Groups come back unpaged under their own key, so this doesn't go
    // through keyed(), and the total is simply their number.
    const filter = asked(fields, "filter") as Row;
    const groups = world.groups.filter((group) => group.workspace_id === asked(filter, "workspace_id"));
    return { logic_compute_groups: groups, total_count: groups.length };
  },
  "project.GetProjectForPage": (ask) => {
    // A project can belong to several workspaces, so it is kept when any entry of its space_list
    // has the requested id. The filter runs before page(), which makes the total count the
    // matching projects only.
    const space = asked(asked(ask.fields, "filter") as Row, "workspace_id");
    const isThere = ({ space_list: spaces }: Row) => (spaces as Row[]).some(({ id }) => id === space);
    const rows = ask.world.projects
      .filter(isThere)
      .map((project) => ({ id: project.project_id, ...project }));
    return keyed(ask, "items", page(ask, rows));
  },
  "resource-price.GetLogicComputeGroupResourceSpecPrices": specs,
  "image.ListImages": (ask) => keyed(ask, "images", page(ask, ask.world.images, true)),

  "notebook.CreateNotebook": create("notebook"),
  "notebook.GetNotebook": get("notebook"),
  "notebook.GetNotebookAccessUrl": ({ origin, fields }) => ({
    jupyter_url: `${origin}/ide/${fields.notebook_id}?token=practice`,
    vscode_url: " ",
  }),
  "notebook.ListNotebooks": listOf("notebook"),
  "notebook.StartNotebook": start("notebook"),
  "notebook.StopNotebook": stop("notebook"),
  "notebook.DeleteNotebook": remove("notebook"),
  "notebook.ListNotebookEvents": events(),
  "notebook.ListRunIndex": fixed([{ run_index: 1 }]),

  "train.CreateJob": create("train"),
  "train.GetJob": get("train"),
  "train.ListJobs": listOf("train"),
  "train.StopJob": stop("train"),
  "train.DeleteJob": remove("train"),
  "train.ListJobInstances": instances("train"),
  "train.ListJobEvents": events(),
  "train.GetJobWorkdir": directory,
  "train.GetJobLog": logs,

  "hpc.CreateJob": (ask) =>
    create("hpc", {
      resource_spec_price: priced(ask),
    })(ask),
  "hpc.GetJob": get("hpc"),
  "hpc.ListJobs": listOf("hpc"),
  "hpc.StopJob": stop("hpc"),
  "hpc.DeleteJob": remove("hpc"),
  "hpc.ListJobEvents": events(),
  "hpc.ListJobInstances": instances("hpc"),
  "hpc.ListSlurmdPodEvent": events(),
  "hpc.GetJobLog": logs,
  "hpc.GetTaskMetric": metrics,
  "hpc.GetTaskMetricBatch": metrics,
  "hpc.GetUserProjectWorkingDir": directory,
  "hpc.GetHpcConfigByWorkspaceId": ({ fields }) => ({
    workspace_id: fields.workspace_id,
    enable_auto_stop: true,
  }),
  "hpc.GetHpcScheduleConfig": () => ({ priorities: [1, 2] }),
  "log.DownloadHpcJobLog": ({ fields }) => {
    // Returns raw bytes, not an object, with one closed line per pod: ["a", "b"] gives "a is at
    // work\nb is at work\n". The filter has to carry pod_names.
    const names = asked(fields.filter as Row, "pod_names") as string[];
    return Buffer.from(names.map((name) => `${name} is at work\n`).join(""));
  },
  "cluster.ListNodeEvents": events(),

  "inference-serving.CreateServing": createServing,
  "inference-serving.CreateServingConsole": createServing,
  "inference-serving.GetServing": get("serving"),
  "inference-serving.ListServings": listOf("serving"),
  "inference-serving.UpdateServing": updateServing,
  "inference-serving.StartServing": start("serving"),
  "inference-serving.StopServing": stop("serving"),
  "inference-serving.ScaleServing": scaleServing,
  "inference-serving.StopInferenceServingScaleHistory": () => ({}),
  "inference-serving.RollbackServing": (ask) => void found(ask, "serving"),
  "inference-serving.DeleteServing": remove("serving"),
  "inference-serving.ListServingInstances": instances("serving"),
  "inference-serving.ListServingEvents": events(),
  "inference-serving.ListServingVersions": fixed([{ version: 1 }]),
  "inference-serving.ListServingScaleHistory": scaleHistory,
  "inference-serving.GetServingLog": logs,
  "inference-serving.GetTaskMetric": metrics,
  "inference-serving.GetTaskMetricBatch": metrics,
  "inference-serving.GetServingApiMetric": metrics,
  "inference-serving.GetServingApiMetricBatch": metrics,
  "inference-serving.GetInferenceServingTerms": () => ({ terms: "" }),
  "inference-serving.GetServingConfigByWorkspaceId": ({ fields }) => ({ workspace_id: fields.workspace_id }),
  "inference-serving.GetInferenceServingUserProjectList": ({ world }) => ({ projects: world.projects }),
  "inference-serving.GetLastSuccessInferenceServingInfo": () => ({ replicas: 1 }),
  "inference-serving.ValidateCustomDomain": ({ fields }) => {
    // The prefix alone decides, and no domain is recorded: "taken-shop" is refused each time,
    // while the same free domain passes again and again.
    if (String(fields.custom_domain).startsWith("taken-"))
      throw new Refusal(409, "InvalidParameter", "域名已被占用");
    return {};
  },

  "model-hub.ListModels": listOf("model"),
  "model-hub.ListProjects": fixed(({ projects }) => projects),
  "model-hub.GetModelDetail": get("model"),
  "model-hub.ListModelVersions": listVersions,
  "model-hub.SearchModelTags": () => ({ matched_key: ["文本"] }),
  "model-hub.ListModelVersionOptions": listVersions,
  "model-hub.CheckModelVLLMCompatible": () => ({ is_vllm_compatible: true }),
  "model-hub.GetRecommendedConfig": () => ({ min_node_count: 1, min_gpu_count_per_node: 2 }),
  "model-hub.GetModelVLLMCompatibleData": () => ({ data: [{ version: 1, is_vllm_compatible: true }] }),
  "model-hub.ListModelRelatedServings": fixed([]),
  "model-hub.GetHasModelPendingServing": () => ({ has_pending_serving: false }),
  "model-hub.GetModelPublishPrefill": () => ({ model_info: { name: "练习模型" } }),
  "model-hub.GetModelPublishStatus": () => ({ status: "NONE", has_published: false }),
  "model-hub.ListModelCreators": (ask) => fixed([{ user_id: "user-1", user_name: "练习用户" }])(ask),
};
