import { createHash } from "node:crypto";
import { setTimeout as pause } from "node:timers/promises";

/** Agents that hear of a new list just before a result ask for it in the same turn only when they have time to. */
const TIME_TO_ASK_MS = 500;

/**
 * Agents ask for a server's tools once, when their session opens. Where the tools change, as with a sign-in, the next call
 * brings the news.
 */
export class ToolListNews {
  /** By conversation, since a list may also change between two requests. */
  readonly #known = new Map<string, string>();

  /** The agent has just been given this list. */
  note(conversationId: string, names: readonly string[]): void {
    this.#known.set(conversationId, listOf(names));
  }

  /** To be called before the result of every call. */
  async tell(
    conversationId: string,
    names: readonly string[],
    sendNotification: (notification: { method: "notifications/tools/list_changed" }) => Promise<void>,
  ): Promise<void> {
    const known = this.#known.get(conversationId);
    const list = listOf(names);
    if (known === undefined || known === list) return;
    this.#known.set(conversationId, list);
    await sendNotification({ method: "notifications/tools/list_changed" });
    await pause(TIME_TO_ASK_MS);
  }
}

function listOf(names: readonly string[]): string {
  return createHash("sha256").update(names.join()).digest("base64url");
}
