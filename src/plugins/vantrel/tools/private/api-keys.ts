/*
 * Gives the signed-in user's API keys to agents of the private edition as four tools: list,
 * create, reveal and delete. Arguments arrive trimmed, checked and renamed, so that api_key_id
 * reaches a call as apiKeyId, and each call hands them to the client's apiKeys.
 */
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { CREATE, DESTRUCTIVE, privateTools, READ_ONLY } from "../definition.ts";
import { trimmedText } from "../fields.ts";

const { user } = PRIVATE_V2_OPERATIONS;

export const privateApiKeyToolDefinitions = privateTools("api_keys", {
  api_keys_list: {
    title: "列出当前用户 API Key",
    description: "列出当前登录用户的 API Key 元数据和掩码，不返回明文。",
    annotations: READ_ONLY,
    needs: [user.listApiKeys],
    input: {},
    call: ({ apiKeys }) => apiKeys.list(),
  },
  api_keys_create: {
    title: "创建用户 API Key",
    description: "为当前登录用户创建 API Key，仅返回 Key 元数据；需要明文时再调用 api_keys_reveal。",
    annotations: CREATE,
    needs: [user.listApiKeys, user.generateApiKey],
    input: { name: trimmedText },
    call: ({ apiKeys }, options) => apiKeys.create(options),
  },
  api_keys_reveal: {
    title: "揭示用户 API Key 明文",
    description: "返回指定 API Key 的敏感凭证明文，可直接用于调用推理服务；请勿记录、转发或重复暴露结果。",
    annotations: READ_ONLY,
    needs: [user.getApiKeyPlaintext],
    input: { api_key_id: trimmedText },
    async call({ apiKeys }, { apiKeyId }) {
      const revealed = await apiKeys.reveal(apiKeyId);
      // Only arguments are renamed between snake and camel case, not results, so the answer's
      // field names are written out here.
      return { api_key_id: revealed.apiKeyId, api_key: revealed.apiKey, sensitive: true };
    },
  },
  api_keys_delete: {
    title: "删除用户 API Key",
    description: "永久删除当前用户的指定 API Key；删除后依赖该凭证的调用会立即失败。",
    annotations: DESTRUCTIVE,
    needs: [user.deleteApiKey],
    input: { api_key_id: trimmedText },
    async call({ apiKeys }, { apiKeyId }) {
      await apiKeys.delete(apiKeyId);
      // Reached only once the delete has gone through: a failure rejects the call instead.
      return { deleted: true, api_key_id: apiKeyId };
    },
  },
});
