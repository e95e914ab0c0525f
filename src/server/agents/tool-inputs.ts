import type { PermissionToolCall, SessionUpdate } from "#service-api/messages.ts";
import { isPlainObject } from "#transcript/values.ts";

/** It follows within the same moment. */
const INPUT_WAIT_MS = 1000;

/**
 * OpenCode asks whether it may call a server's tool before it tells what it calls it with. Whoever allows something must
 * see it, so the question waits for that.
 */
export class ToolInputs {
  readonly #awaited = new Map<string, (input: unknown) => void>();

  take({ toolCallId, rawInput }: SessionUpdate): void {
    if (typeof toolCallId === "string" && rawInput !== undefined) this.#awaited.get(toolCallId)?.(rawInput);
  }

  async complete(toolCall: PermissionToolCall | undefined): Promise<PermissionToolCall | undefined> {
    if (!toolCall) return undefined;
    const { toolCallId, rawInput } = toolCall;
    if (!isPlainObject(rawInput) || Object.keys(rawInput).length > 0) return toolCall;
    const { promise: told, resolve } = Promise.withResolvers<unknown>();
    const timer = setTimeout(resolve, INPUT_WAIT_MS, rawInput);
    this.#awaited.set(toolCallId, resolve);
    const input = await told;
    this.#awaited.delete(toolCallId);
    clearTimeout(timer);
    return { ...toolCall, rawInput: input };
  }
}
