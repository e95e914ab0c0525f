/*
 * Declares the tools for training jobs on the train client. A job is created from a framework, a
 * command, an image address and a resource spec, and the other tools find it by job_id. Create and
 * inspect can wait for a state if asked to; stop and delete take nothing but the id.
 */
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  cloudPage,
  cloudScope,
  cloudWait,
  count,
  flag,
  jsonObject,
  mine,
  number,
  oneOf,
  optional,
  requiredText,
  text,
  textMap,
  texts,
} from "../fields.ts";

export const cloudTrainToolDefinitions = cloudTools("train", {
  train_list: {
    title: "查找训练任务",
    description: "按关键字、项目、状态或创建人查找训练任务。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ keyword: text, project_ids: texts, user_id: text, status: number.or(text) }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // The choice between the two list methods is made here on mine. Both receive the same options,
    // mine included. status is a single value, number or text, not a list.
    call: ({ train }, options) => (options.mine ? train.listMine(options) : train.list(options)),
  },
  train_create: {
    title: "创建训练任务",
    description:
      "创建训练任务，可选择等待进入运行态。LLM 微调必须先用 models_list/models_inspect 获取 Vantrel 平台基座；不得在训练容器中从公网下载或为此创建网络探针作业。",
    annotations: CREATE,
    input: {
      name: requiredText,
      framework: requiredText,
      command: requiredText,
      image_address: requiredText,
      resource_spec: jsonObject,
      ...optional({ replicas: count, envs: textMap }),
      wait_for: oneOf("none", "running").default("none"),
      ...cloudWait,
      ...cloudScope,
    },
    // waitFor is "none" by default, so the client is not asked to wait for the job to run.
    call: ({ train }, options) => train.create(options),
  },
  train_inspect: {
    title: "检查训练任务",
    description: "聚合详情、事件、实例、工作目录和可选日志；也可等待目标状态。",
    annotations: READ_ONLY,
    input: {
      job_id: requiredText,
      wait_for: oneOf("none", "running", "stopped").default("none"),
      include_logs: flag.default(false),
      ...cloudPage,
      ...optional({ log_page_size: count.max(400), start_timestamp_ms: text, end_timestamp_ms: text }),
      ...cloudWait,
    },
    // Logs are left out unless include_logs is set, and log_page_size accepts at most 400.
    // wait_for also takes "stopped", which lets a caller wait for the end of a job.
    call: ({ train }, { jobId, ...options }) => train.inspect(jobId, options),
  },
  train_stop: {
    title: "停止训练任务",
    description: "停止训练任务并返回最新详情。",
    annotations: UPDATE,
    input: { job_id: requiredText },
    call: ({ train }, { jobId }) => train.stop(jobId),
  },
  train_delete: {
    title: "删除训练任务",
    description: "永久删除训练任务。",
    annotations: DESTRUCTIVE,
    input: { job_id: requiredText },
    call: ({ train }, { jobId }) => train.delete(jobId),
  },
});
