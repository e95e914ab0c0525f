import type { ConversationFrame } from "#service-api/events.ts";
import type { SessionUpdate } from "#service-api/messages.ts";
import { readParentToolUseId } from "#transcript/harness-meta.ts";
import { textOfContentBlock } from "#transcript/message-chunk.ts";
import { readAskedFor } from "#transcript/tool-calls/asked-for.ts";
import { askedInProgram, failed, notices } from "./bot-words.ts";
import type { ChatAnswer, ChatConnection } from "./chat-platform.ts";

export interface ReplyOptions {
  connection: ChatConnection;
  /** What it answers. */
  messageId: string;
  /** Whether the chat sees the answer grow. */
  isStreamed: boolean;
  /** Answers what the agent asks; undefined to ask in the chat. */
  allowsAll: boolean;
  allow(requestId: string, optionId: string): void;
}

/** Says that the agent is at work, and stays where it has done it without a word. */
const MARKS = { done: "✓", stopped: "⏹", failed: "⚠️" };

/** What happens in one turn, as the chat is told that it answers. */
export class Reply {
  readonly #options: ReplyOptions;
  readonly #answer: ChatAnswer;
  readonly #requests = new Set<string>();
  #text = "";
  /** The next words don't go on with the last ones. */
  #isInterrupted = false;

  constructor(options: ReplyOptions) {
    const { connection, messageId, isStreamed } = options;
    this.#options = options;
    this.#answer = connection.answer(messageId);
    if (isStreamed) this.#answer.show("");
  }

  get messageId(): string {
    return this.#options.messageId;
  }

  hasAsked(requestId: string): boolean {
    return this.#requests.has(requestId);
  }

  /** Once the turn has ended, answers what settles when the chat has been told. */
  hear(frame: ConversationFrame): Promise<void> | undefined {
    switch (frame.name) {
      case "session/update":
        this.#takeUpdate(frame.payload.update);
        return;
      case "session/request_permission":
        this.#ask(frame.payload);
        return;
      case "session/request_permission_resolved":
        this.#options.connection.settle(frame.payload.requestId, frame.payload.optionId);
        return;
      case "session/elicitation_create":
        void this.#tell(askedInProgram(frame.payload.message)).catch(() => {});
        return;
      case "session/prompt/complete":
        return frame.payload.response.stopReason === "cancelled"
          ? this.#finish("stopped", notices.stopped)
          : this.#finish("done");
      case "error":
        return this.#finish("failed", failed(frame.payload.message ?? ""));
    }
  }

  #takeUpdate(update: SessionUpdate): void {
    if (readParentToolUseId(update)) return;
    if (update.sessionUpdate === "tool_call") this.#isInterrupted = true;
    if (update.sessionUpdate !== "agent_message_chunk") return;
    const words = textOfContentBlock(update.content);
    if (!words) return;
    this.#text += (this.#isInterrupted && this.#text ? "\n\n" : "") + words;
    this.#isInterrupted = false;
    if (this.#options.isStreamed) this.#answer.show(this.#text);
  }

  #ask({
    requestId,
    toolCall,
    options,
  }: Extract<ConversationFrame, { name: "session/request_permission" }>["payload"]) {
    const { connection, messageId, allowsAll, allow } = this.#options;
    this.#requests.add(requestId);
    const once = options.find(({ kind }) => kind === "allow_once");
    if (allowsAll && once) return allow(requestId, once.optionId);
    const askedFor = readAskedFor({ ...toolCall, toolKind: toolCall?.kind });
    connection.ask(messageId, { requestId, askedFor, options });
  }

  async #finish(mark: keyof typeof MARKS, notice?: Parameters<ChatConnection["tell"]>[1]): Promise<void> {
    const { isStreamed } = this.#options;
    if (this.#text || isStreamed || !notice) await this.#answer.finish(this.#text || MARKS[mark]);
    if (notice) await this.#tell(notice);
  }

  #tell = (words: Parameters<ChatConnection["tell"]>[1]) =>
    this.#options.connection.tell(this.#options.messageId, words);
}
