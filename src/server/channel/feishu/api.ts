import type { FeishuSettings } from "#service-api/channel.ts";

export type FeishuApi = ReturnType<typeof createFeishuApi>;

export interface FeishuAccess extends Pick<FeishuSettings, "appId" | "appSecret"> {
  /** Of the platform. */
  address: string;
}

/** The platform has understood and doesn't want to. Anything else that goes wrong may go well a moment later. */
export class FeishuRefusal extends Error {
  override name = "FeishuRefusal";
}

interface Answer {
  code: number;
  msg?: string;
}

const ANSWER_LIMIT_MS = 15_000;
/** A token is renewed while it still holds for what is on its way. */
const TOKEN_RESERVE_MS = 5 * 60_000;
const TOO_MANY_REQUESTS = 429;
/** "Request trigger frequency limit". */
const TOO_FREQUENT = 99991400;

/**
 * The few calls that a bot needs. The platform's library has thousands, which take their time to load and some twenty
 * megabytes; and it logs the whole request, the secret with it, when one fails.
 */
export function createFeishuApi({ address, appId, appSecret }: FeishuAccess) {
  let token: { value: string; until: number } | undefined;

  async function request<T extends Answer>(
    method: string,
    path: string,
    body?: object,
    authorization?: string,
  ): Promise<T> {
    const response = await fetch(`${address}/open-apis/${path}`, {
      method,
      headers: {
        "content-type": "application/json; charset=utf-8",
        ...(authorization && { authorization }),
      },
      ...(body && { body: JSON.stringify(body) }),
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    });
    const answer = (await response.json().catch(() => undefined)) as T | undefined;
    if (answer?.code === 0) return answer;
    const words = `${answer?.msg ?? response.statusText} (${answer?.code ?? response.status})`;
    const isPassing =
      !answer ||
      response.status >= 500 ||
      response.status === TOO_MANY_REQUESTS ||
      answer.code === TOO_FREQUENT;
    throw isPassing ? new Error(words) : new FeishuRefusal(words);
  }

  async function call<T extends Answer>(method: string, path: string, body?: object): Promise<T> {
    if (!token || token.until < Date.now()) {
      const { tenant_access_token, expire } = await request<
        Answer & { tenant_access_token: string; expire: number }
      >("POST", "auth/v3/tenant_access_token/internal", { app_id: appId, app_secret: appSecret });
      token = { value: tenant_access_token, until: Date.now() + expire * 1000 - TOKEN_RESERVE_MS };
    }
    return request<T>(method, path, body, `Bearer ${token.value}`);
  }

  return {
    /** By which messages name the bot. Fails where the app's id and secret don't. */
    async botId(): Promise<string> {
      token = undefined;
      const { bot } = await call<Answer & { bot: { open_id: string } }>("GET", "bot/v3/info");
      return bot.open_id;
    },

    /** Answers the id of the new message. Calls with the same key make one message. */
    async reply(messageId: string, type: "interactive" | "text", content: object, key: string) {
      const body = { msg_type: type, content: JSON.stringify(content), uuid: key };
      const { data } = await call<Answer & { data: { message_id: string } }>(
        "POST",
        `im/v1/messages/${encodeURIComponent(messageId)}/reply`,
        body,
      );
      return data.message_id;
    },

    async react(messageId: string, emoji: string): Promise<void> {
      const body = { reaction_type: { emoji_type: emoji } };
      await call("POST", `im/v1/messages/${encodeURIComponent(messageId)}/reactions`, body);
    },

    async updateCard(messageId: string, card: object): Promise<void> {
      const body = { content: JSON.stringify(card) };
      await call("PATCH", `im/v1/messages/${encodeURIComponent(messageId)}`, body);
    },

    async chatName(chatId: string): Promise<string | undefined> {
      const path = `im/v1/chats/${encodeURIComponent(chatId)}`;
      return (await call<Answer & { data?: { name?: string } }>("GET", path)).data?.name;
    },
  };
}
