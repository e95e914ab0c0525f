/*
 * Holds the question plugin's description in English and Chinese under a namespace of its own,
 * with the same single key in both languages.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "plugin-question",
  en: {
    mcpDesc:
      "Built-in questions: the agent asks the user multiple-choice questions (ask_user_question) and waits for the answers, for agents without a native question tool. Injected into every session (agent must support http MCP).",
  },
  cn: {
    mcpDesc:
      "内置提问：智能体以选择题向用户提问（ask_user_question）并等待回答，供没有自带提问工具的智能体使用。注入每个会话（智能体须支持 http MCP）。",
  },
});
