/*
 * Lists, creates, reveals and deletes the current user's API keys. Records pass through `apiKey`,
 * which masks their value; `reveal` asks for the plain key in a separate call. Creating relies on
 * comparing the lists from before and after.
 */
import { listItems } from "../../calls/body.ts";
import { codeOf, VantrelError } from "../../core/errors.ts";
import { filledText, type Wire } from "../../core/values.ts";
import { configurationError, PrivateService } from "../service.ts";

/**
 * A fixed length, so that the mask doesn't show how long the key is.
 */
const MASKED_API_KEY_VALUE = "*".repeat(32);

/** The key itself is in none of them: only `reveal` gives it. */
export interface PrivateApiKey {
  apiKeyId: string;
  name: string;
  maskedValue: string;
  createdAt?: unknown;
}

export class PrivateApiKeysService extends PrivateService {
  async list(): Promise<PrivateApiKey[]> {
    return listItems(await this.api.user.listApiKeys(), ["Items"]).map(apiKey);
  }

  /** The platform doesn't say which key it has made: it is the only new one of that name. */
  async create({ name }: { name: string }): Promise<PrivateApiKey> {
    if (!filledText(name)) throw configurationError("创建 API Key 必须提供非空名称");
    // Must be read before the key is made, or the new id would count as known.
    const known = new Set((await this.list()).map(({ apiKeyId }) => apiKeyId));
    await this.api.user.generateApiKey({ KeyName: name });
    const added = (await this.list()).filter(({ apiKeyId }) => apiKeyId && !known.has(apiKeyId));
    // If k1 was known and k2 and k3 have appeared, both with the wanted name, neither is returned:
    // the error lists both ids instead.
    const [created, ...others] = added.filter((key) => key.name === name);
    if (created && others.length === 0) return created;
    throw new VantrelError(
      "API_KEY_CREATED_BUT_NOT_IDENTIFIED",
      "API Key 可能已创建，但 SDK 无法唯一识别；请重新调用 list() 确认",
      { details: { name, discoveredNewKeyIds: added.map(({ apiKeyId }) => apiKeyId) } },
    );
  }

  /** A failure tells nothing of the answer: it may hold the key. */
  async reveal(apiKeyId: string): Promise<{ apiKeyId: string; apiKey: string; sensitive: true }> {
    if (!filledText(apiKeyId)) throw configurationError("揭示 API Key 明文必须提供非空 apiKeyId");
    // Only the code is carried over. The caught error isn't attached as cause and its message
    // isn't repeated, since either could hold the answer.
    const answer = await this.api.user.getApiKeyPlaintext({ ApiKeyId: apiKeyId }).catch((error) => {
      const code = error instanceof VantrelError ? codeOf(error) : undefined;
      throw new VantrelError(
        code ?? "SENSITIVE_VALUE_NOT_RETURNED",
        `API Key 明文获取失败${code ? `（${code}）` : ""}；响应详情已按敏感信息规则隐藏`,
      );
    });
    const { Value: apiKey } = answer;
    if (typeof apiKey === "string" && filledText(apiKey)) return { apiKeyId, apiKey, sensitive: true };
    throw new VantrelError(
      "SENSITIVE_VALUE_NOT_RETURNED",
      "Backend 未返回 API Key 明文，请确认 Key 仍然有效并重试",
    );
  }

  async delete(apiKeyId: string): Promise<void> {
    if (!filledText(apiKeyId)) throw configurationError("删除 API Key 必须提供非空 apiKeyId");
    await this.api.user.deleteApiKey({ ApiKeyId: apiKeyId });
  }
}

function apiKey({ KeyId, Name, Value, CreatedAt }: Wire): PrivateApiKey {
  // Passed on only if it consists of nothing but asterisks; "ab**" is replaced by the fixed mask.
  // A missing value becomes an empty string, which passes unchanged.
  const value = String(Value ?? "");
  return {
    apiKeyId: String(KeyId ?? ""),
    name: String(Name ?? ""),
    maskedValue: /^\**$/.test(value) ? value : MASKED_API_KEY_VALUE,
    ...(CreatedAt !== undefined && { createdAt: CreatedAt }),
  };
}
