/*
 * Holds the names, descriptions and the status error that the ToolUniverse plugin shows, in
 * English and Chinese.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * Both languages carry the same keys, so a new text needs an entry in each. Slugs, the install
 * command and the tool names in the discovery flow (find_tools, get_tool_info, execute_tool) read
 * the same in both, since they are typed or called literally and a translation would break them.
 */
export const texts = defineLocaleBundle({
  ns: "plugin-tooluniverse",
  en: {
    name: "ToolUniverse",
    desc: "Connect the ToolUniverse scientific toolkit: 1000+ biomedical databases, APIs and ML tools, discovered and called on demand by the agent (OpenFDA, HPO, KEGG, PubChem, structure prediction, …)",
    cliName: "ToolUniverse CLI",
    cliSlug: "tooluniverse",
    cliDesc:
      "stdio MCP server (compact mode): 5 discovery tools backed by 1000+ scientific tools. Install: uv tool install tooluniverse",
    skillName: "ToolUniverse skill",
    skillSlug: "tooluniverse-skill",
    skillDesc:
      "Teaches the agent the three-step discovery flow (find_tools → get_tool_info → execute_tool) and the division of labour with orvek-biomed.",
    statusFailed: "Could not query tooluniverse status. Check the service and retry.",
  },
  cn: {
    name: "ToolUniverse",
    desc: "连接 ToolUniverse 科学工具集：1000 多个生物医学数据库、API 和机器学习工具，由智能体按需查找和调用（OpenFDA、HPO、KEGG、PubChem、结构预测等）",
    cliName: "ToolUniverse CLI",
    cliSlug: "tooluniverse",
    cliDesc:
      "stdio MCP 服务器（紧凑模式）：5 个查找工具，背后是 1000 多个科学工具。安装：uv tool install tooluniverse",
    skillName: "ToolUniverse 技能",
    skillSlug: "tooluniverse-skill",
    skillDesc:
      "教智能体分三步查找工具（find_tools → get_tool_info → execute_tool），并说明与 orvek-biomed 的分工。",
    statusFailed: "无法查询 tooluniverse 的状态。请检查服务后重试。",
  },
});
