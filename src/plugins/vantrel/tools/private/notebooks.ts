/*
 * Declares the tools that list, create, inspect, open, start, stop and delete notebooks. Most
 * calls pass their input straight to the client's notebook service, but creation first turns the
 * given spec id into a full resource spec, and both creation and inspection can wait until the
 * notebook is ready. The tools share no state: what links them is the notebook id, which the
 * caller hands from one to the next.
 */
import { z } from "zod";
import { afterCreation } from "#vantrel-sdk/calls/creation.ts";
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import type { PrivateVantrelClient } from "#vantrel-sdk/private/client.ts";
import type { PrivateScope } from "#vantrel-sdk/private/service.ts";
import { createArtifactLink } from "../artifact.ts";
import { listed } from "../calls.ts";
import { CREATE, DESTRUCTIVE, privateTools, READ_ONLY } from "../definition.ts";
import {
  amount,
  count,
  filledText,
  flag,
  mine,
  oneOf,
  optional,
  privateScope,
  privateWait,
  size,
  text,
  texts,
  whole,
} from "../fields.ts";
import { datasetInfo, runtimeAttributes, wireRecords } from "./wire-fields.ts";

/**
 * Named only in the needs lists; creation also lists the price operation because the spec lookup
 * comes before the notebook is made.
 */
const { notebook, resourcePrice, user } = PRIVATE_V2_OPERATIONS;

/**
 * One sort key. Both parts are required, so an entry that names a field must also give its
 * direction.
 */
const order = z.object({
  field: oneOf("name", "created_at", "updated_at", "status", "live_time", "left_time"),
  order: oneOf("asc", "desc"),
});

export const privateNotebookToolDefinitions = privateTools("notebooks", {
  notebooks_list: {
    title: "查找 Private Notebook",
    description:
      "按关键字、项目、状态查找 Notebook；显式 workspace 优先，未传时复用当前 Context，mine 仅过滤当前用户。",
    annotations: READ_ONLY,
    needs: [notebook.listNotebooks, user.getUserDetail],
    input: {
      ...optional({
        page: amount,
        page_size: count,
        keyword: text,
        project_ids: texts,
        owner_project_ids: texts,
        order_by: z.array(order),
        statuses: z.array(
          oneOf("PENDING", "CREATING", "FAILED", "RUNNING", "STOPPING", "STOPPED", "COMMITTING"),
        ),
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // The mine flag stays among the options, and listed deals with it together with the filters.
    call: ({ notebooks }, options) => listed(notebooks, options),
  },
  notebooks_create: {
    title: "创建 Private Notebook",
    description: "创建 Notebook，可选等待进入 RUNNING。",
    annotations: CREATE,
    needs: [
      resourcePrice.getLogicComputeGroupResourceSpecPrices,
      notebook.createNotebook,
      notebook.getNotebook,
    ],
    input: {
      name: filledText,
      ...optional({ image_id: filledText, image_url: filledText }),
      resource_spec_id: filledText,
      ...optional({
        description: text,
        project_name: text,
        server_type: oneOf("NOTEBOOK", "VANTREL_CODE"),
        queue_id: text,
        quota_id: text,
        node_id: text,
        auto_stop_enabled: flag,
        auto_stop_after_minutes: count,
        cpu_count: size,
        gpu_count: size,
        memory_size_gi: size,
        shared_memory_gi: size,
        mount_paths: wireRecords(optional({ real_path: text, mount_path: text, volume: text })),
        allow_ssh: flag,
        ssh_id: text,
        ssh: text,
        slurm: flag,
        task_priority: whole,
        enable_notification: flag,
        dataset_info: datasetInfo,
        vscode_version: text,
        cpu_elastic_ratio: size,
        runtime: text,
        is_public_path_readonly: flag,
        is_project_users_path_readonly: flag,
        flatten_mode: text,
        runtime_attributes: runtimeAttributes,
      }),
      wait_ready: flag.default(false),
      ...privateWait,
      ...privateScope,
    },
    // Looks up the spec, creates the notebook and, if asked, waits for it. What remains in given
    // serves three purposes: it is the body of the creation, the scope of the spec lookup and the
    // settings of the wait.
    async call(client, options, { signal }) {
      // Takes out the inputs that can't go on as they are: the spec id is replaced by the spec it
      // names, the two auto-stop fields become one nested object, and waitReady only steers this
      // method.
      const { resourceSpecId, autoStopEnabled, autoStopAfterMinutes, waitReady, ...given } = options;
      // The arguments are evaluated before create is called, so an unknown spec id throws while no
      // notebook exists yet. autoStop is added whenever auto_stop_enabled was given, even as
      // false: false with 30 minutes becomes { enabled: false, afterMinutes: 30 }. Left out, the
      // spread adds no key at all.
      const created = await client.notebooks.create({
        ...given,
        resourceSpec: await resolveNotebookSpec(client, resourceSpecId, given),
        ...(autoStopEnabled !== undefined && {
          autoStop: { enabled: autoStopEnabled, afterMinutes: autoStopAfterMinutes },
        }),
      });
      // Kept as a function so that no waiting begins unless wait_ready is set. The signal lets a
      // cancelled call end the wait.
      const wait = () => created.waitReady({ ...given, signal });
      // afterCreation gets the new id along with the wait, because by then the notebook exists
      // whatever becomes of the waiting.
      return waitReady ? afterCreation(created.notebookId, wait) : created;
    },
    artifact: createArtifactLink("notebook", "notebookId", "岚序 · 交互式建模"),
  },
  notebooks_inspect: {
    title: "检查 Private Notebook",
    description: "聚合 Notebook、事件和运行索引，可先等待就绪。",
    annotations: READ_ONLY,
    needs: [notebook.getNotebook, notebook.listNotebookEvents, notebook.listRunIndex],
    input: {
      notebook_id: filledText,
      wait_for: oneOf("none", "ready").default("none"),
      event_page: amount.default(0),
      event_page_size: count.default(200),
      ...privateWait,
    },
    async call({ notebooks }, { notebookId, waitFor, ...options }, { signal }) {
      // Waiting comes first so that the inspection shows the state after it. If the wait fails,
      // its error leaves the method and nothing is inspected.
      if (waitFor === "ready") await notebooks.waitReady(notebookId, { ...options, signal });
      return notebooks.inspect(notebookId, options);
    },
  },
  notebooks_access: {
    title: "获取 Private Notebook 访问地址",
    description:
      "获取 RUNNING Notebook 的浏览器访问地址，返回 Jupyter Lab 和 VS Code URL；用户拿到地址后可直接在浏览器打开并使用对应开发环境。若地址尚不可用，先用 notebooks_control 启动，再用 notebooks_inspect 等待 ready。访问地址可能携带临时凭据，不要写入日志或分享给无关人员。",
    annotations: READ_ONLY,
    needs: [notebook.getNotebookAccessUrl],
    input: { notebook_id: filledText },
    call: ({ notebooks }, { notebookId }) => notebooks.getAccessUrls(notebookId),
  },
  notebooks_control: {
    title: "启停 Private Notebook",
    description: "启动或停止一个 Notebook。",
    annotations: CREATE,
    needs: [notebook.startNotebook, notebook.stopNotebook, notebook.getNotebook],
    input: { notebook_id: filledText, action: oneOf("start", "stop") },
    // The action doubles as the method's name, which works because the schema admits only "start"
    // and "stop". A new action needs a client method of the same name.
    call: ({ notebooks }, { notebookId, action }) => notebooks[action](notebookId),
  },
  notebooks_delete: {
    title: "删除 Private Notebook",
    description: "永久删除一个 Notebook。",
    annotations: DESTRUCTIVE,
    needs: [notebook.deleteNotebook],
    input: { notebook_id: filledText },
    async call({ notebooks }, { notebookId }) {
      await notebooks.delete(notebookId);
      // Reached only once the deletion has succeeded, since a failure throws on the line before.
      // The key is written in snake_case by hand, like the tool's input.
      return { deleted: true, notebook_id: notebookId };
    },
  },
});

/**
 * Finds the full spec for an id among those offered for notebooks in the given scope. The caller
 * passes all its remaining input, and the spread below copies every field of it, not just the
 * typed ones.
 */
async function resolveNotebookSpec(
  { resourceSpecs }: PrivateVantrelClient,
  specId: string,
  scope: PrivateScope & { taskPriority?: number },
) {
  // purpose stands after the spread so that nothing in the scope can replace it.
  const offered = await resourceSpecs.list({ ...scope, purpose: "notebook" });
  const spec = offered.find((one) => one.specId === specId);
  // Ends the creation before it starts, and names the id so that the caller can correct it.
  if (!spec) throw new Error(`未找到 Private Notebook 资源规格：${specId}`);
  return spec;
}
