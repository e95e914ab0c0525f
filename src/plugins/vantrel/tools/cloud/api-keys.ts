/*
 * Declares the tools that manage the current user's cloud API keys, each a single call to the
 * `apiKeys` service. Inputs are declared in snake case and reach the call in camel case, so
 * `api_key_id` arrives as `apiKeyId`.
 */
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY } from "../definition.ts";
import { optional, requiredText, text } from "../fields.ts";

export const cloudApiKeyToolDefinitions = cloudTools("api_keys", {
  api_keys_list: {
    title: "列出 API Keys",
    description: "列出当前用户的 Cloud API Keys，不返回明文。",
    annotations: READ_ONLY,
    input: {},
    call: ({ apiKeys }) => apiKeys.list(),
  },
  api_keys_create: {
    title: "创建 API Key",
    description: "创建当前用户的 Cloud API Key。",
    annotations: CREATE,
    input: optional({ name: text }),
    call: ({ apiKeys }, options) => apiKeys.create(options),
  },
  api_keys_reveal: {
    title: "显示 API Key",
    description: "显式返回 API Key 明文；请勿写入日志。",
    annotations: READ_ONLY,
    input: { api_key_id: requiredText },
    // The key is the purpose of this call, and `successToolResult` doesn't redact it: only errors
    // have credentials blanked out.
    call: ({ apiKeys }, { apiKeyId }) => apiKeys.reveal(apiKeyId),
  },
  api_keys_delete: {
    title: "删除 API Key",
    description: "永久吊销指定 Cloud API Key。",
    annotations: DESTRUCTIVE,
    input: { api_key_id: requiredText },
    call: ({ apiKeys }, { apiKeyId }) => apiKeys.delete(apiKeyId),
  },
});
