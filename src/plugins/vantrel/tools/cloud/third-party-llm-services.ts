/*
 * Declares the tools that manage third-party LLM services through the thirdPartyLlmServices
 * client. Ensure works by name and needs the full connection data, while inspect, update, reveal
 * and delete work by service_id. Reading the key is a tool of its own, separate from inspect.
 */
import { z } from "zod";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import { cloudPage, flag, oneOf, optional, requiredText, text, textMap, texts } from "../fields.ts";

/**
 * Spread into both ensure and update, so the two accept the same optional connection fields. A
 * change here affects both.
 */
const connection = optional({ user_input_url: text, use_full_url: flag, headers: textMap });

export const cloudThirdPartyLlmServiceToolDefinitions = cloudTools("third_party_llm_services", {
  third_party_llm_services_list: {
    title: "查找第三方 LLM",
    description: "查找第三方 LLM 服务；普通输出会脱敏 headers。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({
        keyword: text,
        service_ids: texts,
        protocols: z.array(oneOf("OpenAI", "Anthropic", "OpenCode")),
        statuses: texts,
      }),
    },
    // Calls list directly, as this shape has no mine filter. protocols takes only the three
    // spellings listed, in that exact case.
    call: ({ thirdPartyLlmServices }, options) => thirdPartyLlmServices.list(options),
  },
  third_party_llm_services_ensure: {
    title: "确保第三方 LLM",
    description: "探测并创建或更新同名第三方 LLM 服务。",
    annotations: CREATE,
    input: {
      name: requiredText,
      provider: requiredText,
      model: requiredText,
      api_key: requiredText,
      ...connection,
      probe_before_save: flag.default(true),
      update_existing: flag.default(true),
    },
    // Both flags default to true, so a bare call asks for a probe first and lets an existing
    // service of that name be updated. Pass update_existing: false to withhold that permission.
    call: ({ thirdPartyLlmServices }, options) => thirdPartyLlmServices.ensure(options),
  },
  third_party_llm_services_inspect: {
    title: "检查第三方 LLM",
    description: "查看脱敏配置与最近验证结果。",
    annotations: READ_ONLY,
    input: { service_id: requiredText },
    call: ({ thirdPartyLlmServices }, { serviceId }) => thirdPartyLlmServices.inspect(serviceId),
  },
  third_party_llm_services_update: {
    title: "更新第三方 LLM",
    description: "更新连接、模型、状态或凭证。",
    annotations: UPDATE,
    input: {
      service_id: requiredText,
      ...optional({
        name: text,
        status: oneOf("ACTIVE", "DISABLED"),
        provider: text,
        model: text,
        api_key: text,
      }),
      ...connection,
    },
    // api_key is optional here but required by ensure, so a service can be renamed or disabled
    // without sending the key again. Status takes only "ACTIVE" or "DISABLED".
    call: ({ thirdPartyLlmServices }, { serviceId, ...changes }) =>
      thirdPartyLlmServices.update(serviceId, changes),
  },
  third_party_llm_services_reveal_api_key: {
    title: "显示第三方 LLM API Key",
    description: "显式返回第三方 LLM 凭证明文；请勿写入日志。",
    annotations: READ_ONLY,
    input: { service_id: requiredText },
    // The result holds the key in plain text, although the tool is annotated READ_ONLY like the
    // others that only read.
    call: ({ thirdPartyLlmServices }, { serviceId }) => thirdPartyLlmServices.revealApiKey(serviceId),
  },
  third_party_llm_services_delete: {
    title: "删除第三方 LLM",
    description: "永久删除第三方 LLM 服务配置。",
    annotations: DESTRUCTIVE,
    input: { service_id: requiredText },
    call: ({ thirdPartyLlmServices }, { serviceId }) => thirdPartyLlmServices.delete(serviceId),
  },
});
