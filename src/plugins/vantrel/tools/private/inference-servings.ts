/*
 * Offers inference servings to agents of the private edition: finding, creating, inspecting,
 * updating, controlling, rolling back and deleting them. Creation is defined three times under one
 * name, for backends that can create both kinds of servings, only CUSTOM or only SERVERLESS;
 * fields, description and needed operations all follow from that mode. The remaining tools are the
 * same for every mode. Calls turn resourceSpecId into the resourceSpec that the client takes, and
 * waits run on the agent's signal.
 */
import { z } from "zod";
import { afterCreation } from "#vantrel-sdk/calls/creation.ts";
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { listed } from "../calls.ts";
import { CREATE, DESTRUCTIVE, privateTools, READ_ONLY, UPDATE } from "../definition.ts";
import {
  amount,
  count,
  flag,
  mine,
  oneOf,
  optional,
  privateScope,
  privateWait,
  size,
  text,
  texts,
  trimmedText,
  whole,
} from "../fields.ts";
import { runtimeAttributes, wireRecord, wireRecords } from "./wire-fields.ts";

const { inferenceServing, resourcePrice } = PRIVATE_V2_OPERATIONS;

/**
 * Shared by creation and update, so that what can be set at first can be changed later under the
 * same names. All are optional, and none has a default that an update would take for a change.
 */
const trafficFields = optional({
  task_priority: whole,
  is_public_path_readonly: flag,
  traffic_config: wireRecord(optional({ stream_idle_timeout: amount })),
  port_configs: wireRecords({ port: count, ...optional({ type: text, path: text }) }),
  runtime_attributes: runtimeAttributes,
});

const anyPort = z.int().min(1).max(65_535);
/**
 * What a CUSTOM serving runs. The fields are required where CUSTOM is the only type and optional
 * where an agent may choose SERVERLESS instead. Where SERVERLESS is the only type they are
 * z.never(): leaving them out is fine, giving one is refused, and the listing drops them so that
 * agents don't read of them.
 */
const ownProgram = { image_address: trimmedText, image_type: trimmedText, command: trimmedText };

/** By which kinds of servings a backend lets users create. */
const BY_MODE = {
  both: {
    inference_serving_type: oneOf("CUSTOM", "SERVERLESS").default("CUSTOM"),
    ...optional({ ...ownProgram, port: anyPort }),
  },
  custom: { inference_serving_type: oneOf("CUSTOM").default("CUSTOM"), ...ownProgram, port: anyPort },
  serverless: {
    inference_serving_type: oneOf("SERVERLESS"),
    ...optional({ image_address: z.never(), image_type: z.never(), command: z.never(), port: anyPort }),
  },
};

/**
 * Used both for creating CUSTOM servings and for updates. The placeholders must reach the agent as
 * they stand, so this has to remain a plain string: in a template literal, JavaScript would try to
 * fill them in itself.
 */
const COMMAND_ADVICE =
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the platform fills these in.
  "command 需要引用平台挂载模型时必须用 ${MODEL_PATH}，不要猜 /mnt/model 之类路径；不读取挂载模型的命令无需包含该占位符。端口建议用 ${PORT}；多实例还可用 ${LWS_GROUP_SIZE}/${LWS_WORKER_INDEX}/${LWS_LEADER_ADDRESS}/${LWS_WORKERS_ADDRESS}。";
/**
 * The part that holds for each mode. creationTool appends the CUSTOM text, the SERVERLESS text or
 * both, so an agent reads only about types that its backend can create.
 */
const CREATE_DESCRIPTION =
  "创建推理服务。创建前必须已确认部署类型和 serving 项目，顺序是类型 → 名称 → 项目 → 计算组 → 模型，禁止先选模型再改 project。共用必填：name、resource_spec_id、仓库 model_id、正整数 model_version。workspace_id/project_id/logic_compute_group_id 必须是用户已确认的 ID；project_id 是服务所在项目。仅用户要求同步等待时启用 wait_ready。";
const CUSTOM_DESCRIPTION =
  "当前 Backend 支持 CUSTOM：另必填 image_address、image_type、command 与 port（1–65535）；镜像地址/类型必须来自 images_list 同一条；规格 purpose=inference_serving；底层调用 CreateServing。" +
  COMMAND_ADVICE;
const SERVERLESS_DESCRIPTION =
  "当前 Backend 支持 SERVERLESS：不接受手动镜像或 command；规格 purpose=inference_serving_dynamic；副本与单副本实例固定为 1；port 可选；底层调用 CreateServingConsole，并发送完整 ResourceSpecPrice。";

/**
 * Apart from the other tools only for the order of the final list, where the creation tools stand
 * between finding and inspecting.
 */
const list = privateTools("inference_servings", {
  inference_servings_list: {
    title: "查找推理服务",
    description:
      "默认查询当前工作空间内可见的全部推理服务；mine=true 时只看当前工作空间内我的服务。显式 workspace 优先，未传时只从 Private Context 补 workspace；project_ids 仅作显式过滤，不读取 Context project。",
    annotations: READ_ONLY,
    needs: [inferenceServing.listServings],
    input: {
      ...optional({
        page: count,
        page_size: count.max(100),
        keyword: text,
        user_ids: texts,
        project_ids: texts,
        statuses: texts,
        serving_types: texts,
        order_by: wireRecords(optional({ field: text, order: text })),
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    call: ({ inferenceServings }, options) => listed(inferenceServings, options),
  },
});

/**
 * "both" sets both flags, the other modes one each. So "both" needs createServingConsole and
 * createServing, "custom" only createServing, and "serverless" only createServingConsole. A
 * backend with both operations meets the needs of all three, which is why "both" must come first
 * in the final list: behind "custom" it would lose to a tool that offers less.
 */
function creationTool(mode: keyof typeof BY_MODE) {
  const isCustom = mode !== "serverless";
  const isServerless = mode !== "custom";
  return privateTools("inference_servings", {
    inference_servings_create: {
      title: "创建推理服务",
      description:
        CREATE_DESCRIPTION +
        (isCustom ? CUSTOM_DESCRIPTION : "") +
        (isServerless ? SERVERLESS_DESCRIPTION : ""),
      annotations: CREATE,
      needs: [
        resourcePrice.getLogicComputeGroupResourceSpecPrices,
        ...(isServerless ? [inferenceServing.createServingConsole] : []),
        ...(isCustom ? [inferenceServing.createServing] : []),
        inferenceServing.getServing,
      ],
      input: {
        name: trimmedText,
        ...BY_MODE[mode],
        resource_spec_id: trimmedText,
        model_id: trimmedText,
        model_version: count,
        ...optional({ custom_domain: text }),
        replicas: count.default(1),
        node_num_per_replica: count.default(1),
        ...trafficFields,
        wait_ready: flag.default(false),
        ...privateWait,
        ...privateScope,
      },
      async call({ inferenceServings }, { resourceSpecId: resourceSpec, waitReady, ...options }, { signal }) {
        const serving = await inferenceServings.create({ ...options, resourceSpec });
        // A function, so that no waiting starts unless wait_ready is set. The serving exists by
        // then, and its id is passed with the wait. options holds intervalMs and timeoutMs from
        // the arguments, the latter capped by the agent's patience where that is known.
        const wait = () => serving.waitReady({ ...options, signal });
        return waitReady ? afterCreation(serving.inferenceServingId, wait) : serving;
      },
    },
  });
}

const others = privateTools("inference_servings", {
  inference_servings_inspect: {
    title: "检查推理服务",
    description: "聚合详情、实例、事件、版本、扩缩容记录以及可选日志和指标；辅助查询失败时保留主体结果。",
    annotations: READ_ONLY,
    needs: [inferenceServing.getServing],
    input: {
      inference_serving_id: trimmedText,
      wait_for: oneOf("none", "ready", "stopped").default("none"),
      ...optional({ event_page: count }),
      event_page_size: count.max(200).default(200),
      ...optional({ instance_page: count }),
      instance_page_size: count.max(200).default(200),
      ...optional({ scale_history_page: count }),
      scale_history_page_size: count.max(200).default(100),
      include_logs: flag.default(false),
      ...optional({ log_page: count }),
      log_page_size: count.max(400).default(400),
      include_resource_metrics: flag.default(false),
      ...optional({ resource_metric_types: texts }),
      include_api_metrics: flag.default(false),
      ...optional({
        api_metric_types: texts,
        metric_time_range: wireRecord({
          start_timestamp: whole.describe("Unix 秒时间戳"),
          end_timestamp: whole.describe("Unix 秒时间戳"),
          interval_second: count,
        }),
      }),
      ...privateWait,
    },
    async call({ inferenceServings }, { inferenceServingId: id, waitFor, ...options }, { signal }) {
      // At most one of the two waits runs, and it comes first so that the inspection shows the
      // state waited for. A wait that fails ends the call without an inspection.
      if (waitFor === "ready") await inferenceServings.waitReady(id, { ...options, signal });
      if (waitFor === "stopped") await inferenceServings.waitStopped(id, { ...options, signal });
      // The options go on whole, as their camel case names are made from the fields:
      // event_page_size arrives as eventPageSize. A page that wasn't given stays absent, while
      // page sizes and the include flags have defaults. The signal goes to the waits only.
      return inferenceServings.inspect(id, options);
    },
  },
  inference_servings_update: {
    title: "更新推理服务",
    description:
      "修改已有推理服务的部署配置并返回最新详情。先 inspect 取准确 inference_serving_id；底层 UpdateServing 是全量更新（与控制台编辑一致），但 Tool 只需传要改的字段：Service 会 GetServing 后自动用当前模型/规格/副本/计算组/镜像等补齐完整请求体。换规格传 resource_spec_id（来自 resource_specs_find）；换镜像传 mirror_id（镜像 ID，不要传 address）。HTTP/Metrics 端口优先用 port_configs（type=PORT_TYPE_HTTP / PORT_TYPE_METRICS）；若传 port 必须是 1–65535，不要传 0。version 可选；未传时用当前版本做乐观锁。" +
      COMMAND_ADVICE,
    annotations: UPDATE,
    needs: [inferenceServing.updateServing, inferenceServing.getServing],
    input: {
      inference_serving_id: trimmedText,
      ...optional({
        version: count,
        mirror_id: text,
        description: text,
        resource_spec_id: text,
        enable_auto_scaling: flag,
        model_source: text,
        shared_memory_gi: size,
        custom_mounts: wireRecords(
          optional({
            storage_path: text,
            mount_path: text,
            permission: oneOf("ReadWrite", "ReadOnly"),
            storage_type: text,
          }),
        ),
        model_id: text,
        model_version: count,
        command: text,
        port: count,
        replicas: count,
        node_num_per_replica: count,
      }),
      ...trafficFields,
    },
    // Only what the agent has sent is in changes. That is why the fields shown here have no
    // defaults, unlike in creation: a default of 1 for replicas would scale down a serving with 3
    // when only its description was to change. Without a resource_spec_id, resourceSpec is
    // undefined.
    call: ({ inferenceServings }, { inferenceServingId, resourceSpecId: resourceSpec, ...changes }) =>
      inferenceServings.update(inferenceServingId, { ...changes, resourceSpec }),
  },
  inference_servings_control: {
    title: "控制推理服务",
    description: "启动、停止、扩缩容或取消推理服务扩缩容。scale 必须提供 replicas。",
    annotations: UPDATE,
    needs: [
      inferenceServing.getServing,
      inferenceServing.startServing,
      inferenceServing.stopServing,
      inferenceServing.scaleServing,
      inferenceServing.stopScaleHistory,
      inferenceServing.listServingScaleHistory,
    ],
    input: {
      inference_serving_id: trimmedText,
      action: oneOf("start", "stop", "scale", "cancel_scale"),
      ...optional({ replicas: count, scale_history_id: count }),
    },
    check({ action, replicas }) {
      // The schema has already refused 0, negative and fractional numbers, so only a missing one
      // is left to catch. It is optional there because the other actions do without it. This runs
      // before the client is opened, so nothing is sent.
      if (action === "scale" && replicas === undefined) throw new Error("replicas 必须是正整数");
    },
    // The 0 is there for the type alone: it never reaches scale, since the check has refused a
    // scale without replicas.
    call({ inferenceServings }, { inferenceServingId: id, action, replicas = 0, scaleHistoryId }) {
      if (action === "scale") return inferenceServings.scale(id, replicas);
      if (action === "cancel_scale") return inferenceServings.cancelScale(id, scaleHistoryId);
      // Only "start" and "stop" are left here, and both are names of the client's methods. A new
      // action needs either a method of the same name or a branch above.
      return inferenceServings[action](id);
    },
  },
  inference_servings_rollback: {
    title: "回滚推理服务",
    description: "将推理服务回滚到显式指定的历史版本。",
    annotations: DESTRUCTIVE,
    needs: [inferenceServing.rollbackServing, inferenceServing.getServing],
    input: { inference_serving_id: trimmedText, version: count },
    // The version is required and at least 1; there is no falling back to the previous one when it
    // is missing.
    call: ({ inferenceServings }, { inferenceServingId, version }) =>
      inferenceServings.rollback(inferenceServingId, version),
  },
  inference_servings_delete: {
    title: "删除推理服务",
    description: "永久删除一个推理服务。",
    annotations: DESTRUCTIVE,
    needs: [inferenceServing.deleteServing],
    input: { inference_serving_id: trimmedText },
    async call({ inferenceServings }, { inferenceServingId }) {
      await inferenceServings.delete(inferenceServingId);
      // Told only after the delete has succeeded, with the id as the agent knows it, in snake
      // case.
      return { deleted: true, inference_serving_id: inferenceServingId };
    },
  },
});

/** A backend gets the first creation tool that it can carry out. */
export const privateInferenceServingToolDefinitions = [
  ...list,
  ...creationTool("both"),
  ...creationTool("custom"),
  ...creationTool("serverless"),
  ...others,
];
