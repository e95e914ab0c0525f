/*
 * Declares three read-only tools that look up models: one searches a workspace, one gathers the
 * details of a single model, and one works out how a model version could be deployed. Each entry
 * pairs an input schema with a call that hands the parsed input to the private client's model hub.
 * Inputs are declared in snake_case, while the calls receive them in camelCase.
 */
import { z } from "zod";
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { privateTools, READ_ONLY } from "../definition.ts";
import { count, flag, oneOf, optional, text, texts, trimmedText } from "../fields.ts";

/**
 * Used only in the needs lists, which name the platform operations a tool depends on; the calls
 * themselves go through the client.
 */
const { modelHub } = PRIVATE_V2_OPERATIONS;

export const privateModelHubToolDefinitions = privateTools("model_hub", {
  model_hub_list: {
    title: "查找模型仓库",
    description:
      "搜索当前工作空间可见的模型仓库。必须在用户已确认部署类型和 serving 项目之后调用；不要用本 Tool 代替「先选项目」。显式 workspace_id 优先，未传时复用 Private Context。project_ids 仅作显式过滤，不会从 Context 自动填入；当前项目为空时先问用户是否保持该 serving 项目，再去掉 project_ids 查整个 workspace。不要根据模型所在项目改 Context。自定义部署把 inference_serving_type 设为 CUSTOM。",
    annotations: READ_ONLY,
    needs: [modelHub.listModels],
    input: optional({
      page: count,
      page_size: count,
      workspace_id: text,
      keyword: text,
      creator_id: text,
      project_ids: texts,
      model_types: texts,
      model_source_type: text,
      inference_serving_type: text,
      order_by: z.array(z.object({ field: trimmedText, order: oneOf("asc", "desc") })),
    }),
    // Passes the filters on unchanged, so a search without project_ids stays without a project
    // filter here.
    call: (client, options) => client.modelHub.list(options),
  },
  model_hub_inspect: {
    title: "检查模型仓库",
    description: "聚合模型详情、版本、关联推理服务、兼容性和发布状态；辅助查询失败时保留主体结果。",
    annotations: READ_ONLY,
    needs: [modelHub.getModelDetail],
    input: {
      model_id: trimmedText,
      ...optional({
        version: count,
        inference_serving_type: text,
        serving_page: count,
        serving_page_size: count,
      }),
    },
    // The model's id is split off because inspect takes it as its own argument; everything left in
    // options may be absent.
    call: (client, { modelId, ...options }) => client.modelHub.inspect(modelId, options),
  },
  model_hub_deployment_plan: {
    title: "生成模型部署计划",
    description:
      "聚合模型版本选项、vLLM 兼容性和推荐部署配置；显式逻辑计算组优先，未传时复用当前 Private Context。",
    annotations: READ_ONLY,
    needs: [
      modelHub.listModelVersionOptions,
      modelHub.checkModelVllmCompatible,
      modelHub.getRecommendedConfig,
    ],
    input: {
      model_id: trimmedText,
      version: count,
      ...optional({ inference_serving_type: text, logic_compute_group_id: text, quantize: flag }),
    },
    call: (client, options) => client.modelHub.getDeploymentPlan(options),
  },
});
