/*
 * Declares the tools for cloud notebooks, from listing and creation to control and deletion.
 * Unlike a plain forwarding call, create and update also read the third argument's input, which
 * keeps the snake_case wire names, because the client expects the notebook configuration under
 * those names. The creation constant therefore has two uses: it is part of the input shape and it
 * is the filter that picks configuration out of the input.
 */
import { z } from "zod";
import type { Wire } from "#vantrel-sdk/core/values.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  amount,
  cloudPage,
  cloudScope,
  cloudWait,
  type Fields,
  flag,
  jsonObject,
  jsonObjects,
  mine,
  oneOf,
  optional,
  requiredText,
  size,
  text,
  texts,
} from "../fields.ts";

/**
 * Shared by create and update, with every field optional. The keys are also the names sent on, so
 * renaming one changes the request as well as the tool's input. stop_minute accepts 0 to 59 and
 * rejects 60.
 */
const notebookConfig = optional({
  auto_stop: flag,
  stop_hour: amount,
  stop_minute: z.int().min(0).max(59),
  mirror_id: text,
  mirror_url: text,
  queue_id: text,
  quota_id: text,
  node_id: text,
  cpu_count: size,
  gpu_count: size,
  memory_size: size,
  shared_memory_size: size,
  mount_path: jsonObjects,
  allow_ssh: flag,
  ssh_id: text,
  ssh: text,
  slurm: flag,
  resource_spec_price: jsonObject,
  custom_mounts: jsonObjects,
  agent_mcp_ids: texts,
  agent_skill_ids: texts,
  runtime: text,
  logic_compute_group_id: text,
});

/**
 * A field added here is both accepted by the create tool and passed on by onlyFields. Wait
 * settings belong outside it, or they would be forwarded as notebook configuration.
 */
const creation = {
  name: requiredText,
  ...notebookConfig,
  ...optional({
    jupyter_notebook_version: text,
    vscode_version: text,
    server_type: oneOf("NOTEBOOK", "VANTREL_CODE", "TIDEWING"),
  }),
};

export const cloudNotebookToolDefinitions = cloudTools("notebooks", {
  notebooks_list: {
    title: "查找 Notebook",
    description: "按关键字、项目、状态或用户查找 Cloud Notebook。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ keyword: text, user_ids: texts, project_ids: texts, statuses: texts }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // Calls list directly, so mine is simply one more option for the client to read.
    call: ({ notebooks }, options) => notebooks.list(options),
  },
  notebooks_create: {
    title: "创建 Notebook",
    description: "创建 Cloud Notebook，可等待进入运行态。",
    annotations: CREATE,
    input: {
      ...creation,
      wait_for: oneOf("none", "running").default("none"),
      ...cloudWait,
      ...cloudScope,
    },
    // Two naming styles meet in one request: configuration keeps its wire names, while scope and
    // wait settings use camelCase. For example, name "n1", cpu_count 4 and wait_for "running"
    // become { name: "n1", cpu_count: 4, waitFor: "running", ... }.
    call: ({ notebooks }, options, { input }) => {
      const { workspaceId, projectId, logicComputeGroupId, waitFor } = options;
      const { pollIntervalMilliseconds, timeoutMilliseconds } = options;
      return notebooks.create({
        ...onlyFields(creation, input),
        workspaceId,
        projectId,
        logicComputeGroupId,
        waitFor,
        pollIntervalMilliseconds,
        timeoutMilliseconds,
      });
    },
  },
  notebooks_inspect: {
    title: "检查 Notebook",
    description: "聚合 Notebook 详情、事件和运行索引。",
    annotations: READ_ONLY,
    input: { notebook_id: requiredText },
    call: ({ notebooks }, { notebookId }) => notebooks.inspect(notebookId),
  },
  notebooks_access: {
    title: "获取 Notebook 访问地址",
    description: "返回包含临时凭据的 Notebook 访问地址；请勿写入日志。",
    annotations: READ_ONLY,
    input: { notebook_id: requiredText },
    call: ({ notebooks }, { notebookId }) => notebooks.access(notebookId),
  },
  notebooks_update: {
    title: "更新 Notebook",
    description: "更新 Notebook 名称、镜像、资源或自动停止配置。",
    annotations: UPDATE,
    input: {
      notebook_id: requiredText,
      ...notebookConfig,
      ...optional({ name: text, use_auto_save: flag }),
    },
    // Only the id is read from the camelCase options. The configuration comes from input, so
    // cpu_count must not turn into cpuCount on the way.
    call: ({ notebooks }, { notebookId }, { input }) => notebooks.update(notebookId, input),
  },
  notebooks_control: {
    title: "控制 Notebook",
    description: "启动、停止或保存 Notebook 镜像。",
    annotations: UPDATE,
    input: {
      notebook_id: requiredText,
      action: oneOf("start", "stop", "commit"),
      wait: flag.default(false),
      ...cloudWait,
    },
    // The options left after the split are wait, false by default, and the polling settings.
    call: ({ notebooks }, { notebookId, action, ...options }) =>
      notebooks.control(notebookId, action, options),
  },
  notebooks_delete: {
    title: "删除 Notebook",
    description: "永久删除 Cloud Notebook。",
    annotations: DESTRUCTIVE,
    input: { notebook_id: requiredText },
    call: ({ notebooks }, { notebookId }) => notebooks.delete(notebookId),
  },
});

/** The client hands these on as they are called here. */
function onlyFields(fields: Fields, input: Wire): Wire {
  // Tests names, not values, so a false or 0 stays in. With creation as fields, { name: "n1",
  // wait_for: "none" } gives { name: "n1" }. The result is a new object and input is left as it
  // was.
  return Object.fromEntries(Object.entries(input).filter(([name]) => name in fields));
}
