/*
 * Declares the tools for the whole life of an inference serving, from finding and creating it to
 * rollback and deletion. The settings shared by create and update come from `servingConfig`, where
 * every field is optional. Calls on an existing serving split off its id and pass the rest on as
 * options or changes. Several inputs can ask to wait for a state, and that waiting is left to the
 * service.
 */
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  amount,
  cloudPage,
  cloudScope,
  cloudWait,
  count,
  flag,
  mine,
  oneOf,
  optional,
  requiredText,
  text,
  texts,
} from "../fields.ts";
import { servingConfig } from "./deployment-fields.ts";

export const cloudInferenceServingToolDefinitions = cloudTools("inference_servings", {
  inference_servings_list: {
    title: "查找推理服务",
    description: "按关键字、项目、状态或类型查找推理服务。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({
        keyword: text,
        user_ids: texts,
        project_ids: texts,
        statuses: texts,
        serving_types: texts,
        job_type: text,
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // `listed` calls `listMine` if `mine` is set and `list` otherwise, with the same options
    // either way.
    call: ({ inferenceServings }, options) => listed(inferenceServings, options),
  },
  inference_servings_create: {
    title: "创建推理服务",
    description: "创建推理服务，可选择等待进入运行态。",
    annotations: CREATE,
    input: {
      name: requiredText,
      inference_serving_type: requiredText,
      ...servingConfig,
      model_id: requiredText,
      model_version: amount,
      ...optional({ job_type: text, is_preset_inference_serving: flag }),
      wait_for: oneOf("none", "running").default("none"),
      ...cloudWait,
      ...cloudScope,
    },
    // The order of the input's fields counts. `model_id` and `model_version` stand after the
    // spread of `servingConfig`, and in an object literal the later key wins, so both are required
    // here. Spread last, `servingConfig` would make them optional again.
    call: ({ inferenceServings }, options) => inferenceServings.create(options),
  },
  inference_servings_inspect: {
    title: "检查推理服务",
    description: "聚合详情、实例、事件、版本、扩缩容以及可选日志和指标。",
    annotations: READ_ONLY,
    input: {
      serving_id: requiredText,
      wait_for: oneOf("none", "running", "stopped").default("none"),
      include_logs: flag.default(false),
      include_metrics: flag.default(false),
      ...cloudPage,
      ...optional({
        log_page_size: count.max(400),
        start_timestamp_ms: text,
        end_timestamp_ms: text,
        metric_interval_seconds: count,
      }),
      ...cloudWait,
    },
    // Logs and metrics are left out unless asked for, and `wait_for` is "none" by default. A log
    // page may have up to 400 entries: 400 passes, 401 is refused.
    call: ({ inferenceServings }, { servingId, ...options }) => inferenceServings.inspect(servingId, options),
  },
  inference_servings_update: {
    title: "更新推理服务",
    description: "更新推理服务模型、镜像、资源或扩缩容配置。",
    annotations: UPDATE,
    input: { serving_id: requiredText, ...optional({ version: count }), ...servingConfig },
    // `changes` is everything but the id, so an optional `version` travels among the settings.
    // Here `servingConfig` stays as it is, and a call may name only what it wants changed.
    call: ({ inferenceServings }, { servingId, ...changes }) => inferenceServings.update(servingId, changes),
  },
  inference_servings_control: {
    title: "控制推理服务",
    description: "启动或停止推理服务，可选择等待状态收敛。",
    annotations: UPDATE,
    input: {
      serving_id: requiredText,
      action: oneOf("start", "stop"),
      wait: flag.default(false),
      ...cloudWait,
    },
    // The action already implies the state to wait for, so a plain `wait` flag, false by default,
    // does what `wait_for` does in create and inspect. It reaches the service together with the
    // `cloudWait` fields.
    call: ({ inferenceServings }, { servingId, action, ...options }) =>
      inferenceServings.control(servingId, action, options),
  },
  inference_servings_rollback: {
    title: "回滚推理服务",
    description: "将推理服务回滚到指定版本。",
    annotations: UPDATE,
    input: { serving_id: requiredText, version: count },
    // The version is required, unlike in update, since a rollback has no meaning without its
    // target.
    call: ({ inferenceServings }, { servingId, version }) => inferenceServings.rollback(servingId, version),
  },
  inference_servings_delete: {
    title: "删除推理服务",
    description: "永久删除推理服务。",
    annotations: DESTRUCTIVE,
    input: { serving_id: requiredText },
    // Takes no wait options: the answer is whatever the service returns for the deletion.
    call: ({ inferenceServings }, { servingId }) => inferenceServings.delete(servingId),
  },
});
