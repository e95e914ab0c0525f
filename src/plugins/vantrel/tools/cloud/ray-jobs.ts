/*
 * Declares the tools for Ray jobs, each forwarding its parsed options to the rayJobs client. Tools
 * that act on one job split off jobId and pass it first, with the remaining options after it.
 * Create, inspect and control can also wait for a state, but only when asked to.
 */
import { z } from "zod";
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  cloudPage,
  cloudScope,
  cloudWait,
  count,
  flag,
  jsonObject,
  jsonObjects,
  mine,
  number,
  oneOf,
  optional,
  requiredText,
  text,
  texts,
} from "../fields.ts";

export const cloudRayJobToolDefinitions = cloudTools("ray_jobs", {
  ray_jobs_list: {
    title: "查找 Ray Job",
    description: "按关键字、项目、状态或创建人查找 Ray Job。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ keyword: text, user_ids: texts, project_ids: texts, statuses: z.array(number) }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // statuses is a list of numbers here, so status names given as text do not pass.
    call: ({ rayJobs }, options) => listed(rayJobs, options),
  },
  ray_jobs_create: {
    title: "创建 Ray Job",
    description: "创建 Ray Job，可选择等待进入运行态。",
    annotations: CREATE,
    input: {
      name: requiredText,
      ...optional({ description: text }),
      head_node: jsonObject,
      ...optional({ worker_groups: jsonObjects, entrypoint: text }),
      wait_for: oneOf("none", "running").default("none"),
      ...cloudWait,
      ...cloudScope,
    },
    // A job needs a name and a head_node, while worker_groups and entrypoint may be left out.
    call: ({ rayJobs }, options) => rayJobs.create(options),
  },
  ray_jobs_inspect: {
    title: "检查 Ray Job",
    description: "聚合详情、事件、实例、扩缩容历史和可选日志。",
    annotations: READ_ONLY,
    input: {
      job_id: requiredText,
      wait_for: oneOf("none", "running", "stopped").default("none"),
      include_logs: flag.default(false),
      ...cloudPage,
      ...optional({ log_page_size: count.max(400), start_timestamp_ms: text, end_timestamp_ms: text }),
      ...cloudWait,
    },
    // "stopped" is a target state here but not on creation. Logs are off by default and have their
    // own page size of at most 400, apart from the paging fields. The start and end timestamps are
    // taken as text, not numbers.
    call: ({ rayJobs }, { jobId, ...options }) => rayJobs.inspect(jobId, options),
  },
  ray_jobs_update: {
    title: "更新 Ray Job",
    description: "更新 Ray Job 名称或描述。",
    annotations: UPDATE,
    input: { job_id: requiredText, ...optional({ name: text, description: text }) },
    // Name and description are all that can change; nodes and entrypoint are fixed by this shape
    // once the job is created.
    call: ({ rayJobs }, { jobId, ...changes }) => rayJobs.update(jobId, changes),
  },
  ray_jobs_control: {
    title: "控制 Ray Job",
    description: "启动或停止 Ray Job，可选择等待状态收敛。",
    annotations: UPDATE,
    input: { job_id: requiredText, action: oneOf("start", "stop"), wait: flag.default(false), ...cloudWait },
    // wait is a plain flag without a state name, so the client has to derive the state to wait for
    // from action.
    call: ({ rayJobs }, { jobId, action, ...options }) => rayJobs.control(jobId, action, options),
  },
  ray_jobs_delete: {
    title: "删除 Ray Job",
    description: "永久删除 Ray Job。",
    annotations: DESTRUCTIVE,
    input: { job_id: requiredText },
    call: ({ rayJobs }, { jobId }) => rayJobs.delete(jobId),
  },
});
