/*
 * Offers one read-only summary of a workspace's resources. It picks two fields from cloudScope
 * instead of spreading it, so project_id is not offered.
 */
import { cloudTools, READ_ONLY } from "../definition.ts";
import { cloudScope, count, oneOf } from "../fields.ts";

export const cloudResourceToolDefinitions = cloudTools("resources", {
  resources_inspect: {
    title: "查看空间资源概览",
    description: "汇总当前 Cloud 工作空间的 CPU、GPU、内存资源；有权限时列出 GPU 使用率最高的用户。",
    annotations: READ_ONLY,
    input: {
      workspace_id: cloudScope.workspace_id,
      logic_compute_group_id: cloudScope.logic_compute_group_id,
      metric_mode: oneOf("used", "allocated")
        .default("used")
        .describe("used 为实时使用量，allocated 为逻辑分配量"),
      top_consumers_limit: count.max(10).default(5).describe("返回资源占用最高的用户数量，最多 10 个"),
    },
    // Without settings, the client gets metricMode "used" and topConsumersLimit 5.
    call: ({ resources }, options) => resources.inspect(options),
  },
});
