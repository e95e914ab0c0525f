import type { SessionUpdate, StoredMessage } from "#service-api/messages.ts";
import { contentText } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";

/** What a tool of the service's own has made for the user. */
export interface HandedOver {
  /** By which the call is known again: the tool's answer, as its agent reads it. */
  answer: string;
  link: { type: "resource_link"; uri: string; name: string };
}

/** How Claude Code tells its model of a link. */
const LINK_IN_WORDS = /^\[Resource link: /;

/**
 * Links to what tools have made. Most agents don't pass them on: Claude Code makes words of them, OpenCode drops them. So
 * they wait here until the agent tells that the call is over, which is after it has been answered.
 */
export class HandedOverLinks {
  #waiting: HandedOver[] = [];

  add(made: HandedOver): void {
    this.#waiting.push(made);
  }

  /** What the agent has left out of a call that is over. */
  completionOf(entry: StoredMessage): SessionUpdate | undefined {
    if (this.#waiting.length === 0 || entry.type !== "tool_call" || entry.status !== "completed") return;
    const { content = [], toolCallId } = toToolCallView(entry.raw);
    const text = contentText(content);
    const made = this.#waiting.find(({ answer }) => text?.includes(answer));
    if (!made) return;
    this.#waiting = this.#waiting.filter((other) => other !== made);
    const others = content.filter(
      (part) =>
        part.type !== "content" ||
        (part.content.type !== "resource_link" && !LINK_IN_WORDS.test(part.content.text ?? "")),
    );
    const whole = [...others, { type: "content", content: made.link }];
    return { sessionUpdate: "tool_call_update", toolCallId, content: whole } as SessionUpdate;
  }

  clear(): void {
    this.#waiting = [];
  }
}
