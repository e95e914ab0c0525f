import type { ConversationFrame } from "#service-api/events.ts";
import type {
  ElicitationCreatePayload,
  PermissionRequestPayload,
  SessionUpdate,
} from "#service-api/messages.ts";
import { readParentToolUseId } from "#transcript/harness-meta.ts";
import { textOfContentBlock } from "#transcript/message-chunk.ts";
import type { LiveConversation } from "../turns/live-conversation.ts";
import { failed, notices, questionWords } from "./bot-words.ts";
import type { ChatAnswer, ChatConnection, ChatWords } from "./chat-platform.ts";
import { permissionOutcome, permissionRequest } from "./permission.ts";
import { QuestionForm } from "./question-form.ts";

export interface ReplyOptions {
  connection: ChatConnection;
  /** What it answers. */
  messageId: string;
  conversation: Pick<LiveConversation, "answer">;
  /** Whether the chat sees the answer grow. */
  isStreamed: boolean;
  /** Whether the agent may do what it asks for, without anybody being asked. */
  allowsAll: boolean;
}

/** Stand where the agent has said nothing. */
const MARKS = { done: "✓", stopped: "⏹", failed: "⚠️" };

/** What happens in one turn, as the chat is told that it answers. */
export class Reply {
  readonly #options: ReplyOptions;
  readonly #answer: ChatAnswer;
  readonly #permissions = new Map<string, PermissionRequestPayload>();
  #form: QuestionForm | undefined;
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

  /** Somebody has pressed an option. Does nothing where that was asked by another reply, or is no longer open. */
  choose(requestId: string, optionId: string): void {
    if (this.#permissions.has(requestId))
      this.#options.conversation.answer("permission", requestId, { optionId });
    else this.#form?.choose(requestId, optionId);
  }

  /** Answers whether the words are the answer to what the agent has asked. */
  takeWords(text: string): boolean {
    return this.#form?.write(text) ?? false;
  }

  /** Once the turn has ended, answers what settles when the chat has been told. */
  hear(frame: ConversationFrame): Promise<void> | undefined {
    switch (frame.name) {
      case "session/update":
        this.#takeUpdate(frame.payload.update);
        return;
      case "session/request_permission":
        this.#askPermission(frame.payload);
        return;
      case "session/request_permission_resolved":
        this.#settlePermission(frame.payload.requestId, frame.payload.optionId);
        return;
      case "session/elicitation_create":
        this.#askQuestions(frame.payload);
        return;
      case "session/elicitation_create_resolved":
        this.#form?.close();
        this.#form = undefined;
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

  #askPermission(request: PermissionRequestPayload): void {
    const { connection, messageId, conversation, allowsAll } = this.#options;
    const { requestId, options } = request;
    const once = options.find(({ kind }) => kind === "allow_once");
    if (allowsAll && once) {
      conversation.answer("permission", requestId, { optionId: once.optionId });
      return;
    }
    this.#permissions.set(requestId, request);
    connection.ask(messageId, permissionRequest(request));
  }

  #settlePermission(requestId: string, optionId: string | undefined): void {
    const request = this.#permissions.get(requestId);
    if (!request) return;
    this.#permissions.delete(requestId);
    this.#options.connection.settle(requestId, permissionOutcome(request.options, optionId));
  }

  #askQuestions(request: ElicitationCreatePayload): void {
    const { connection, messageId, conversation } = this.#options;
    const { requestId, message } = request;
    const form = new QuestionForm(request, {
      ask: (question) => connection.ask(messageId, question),
      settle: (id, outcome) => connection.settle(id, outcome),
      send: (content) => conversation.answer("elicitation", requestId, { action: "accept", content }),
    });
    if (form.isSimple) {
      this.#form = form;
      form.goOn();
    } else {
      const { open, inProgram } = questionWords;
      connection.ask(messageId, { requestId, heading: open, words: [message], hint: inProgram, options: [] });
    }
  }

  async #finish(mark: keyof typeof MARKS, notice?: ChatWords): Promise<void> {
    const { connection, messageId, isStreamed } = this.#options;
    if (this.#text || isStreamed || !notice) await this.#answer.finish(this.#text || MARKS[mark]);
    if (notice) await connection.tell(messageId, notice);
  }
}
