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
import type { ChatAnswer, ChatConnection, ChatRequest, ChatWords } from "./chat-platform.ts";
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

/** Where the agent ends without a word, the chat should know that it has ended. */
const DONE = "✓";

/** What happens in one turn, as the chat is told that it answers. */
export class Reply {
  readonly #options: ReplyOptions;
  readonly #permissions = new Map<string, PermissionRequestPayload>();
  readonly #told: Promise<void>[] = [];
  #form: QuestionForm | undefined;
  /** What the agent is saying. What it says after a question stands below that. */
  #speech: { answer: ChatAnswer; text: string } | undefined;
  /** The next words don't go on with the last ones. */
  #isInterrupted = false;

  constructor(options: ReplyOptions) {
    this.#options = options;
    options.connection.acknowledge(options.messageId);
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
          ? this.#finish(notices.stopped)
          : this.#finish();
      case "error": {
        const { message = "", errorCode, errorValues } = frame.payload;
        return this.#finish(failed({ error: message, code: errorCode, values: errorValues }));
      }
    }
  }

  #takeUpdate(update: SessionUpdate): void {
    if (readParentToolUseId(update)) return;
    if (update.sessionUpdate === "tool_call") this.#isInterrupted = true;
    if (update.sessionUpdate !== "agent_message_chunk") return;
    const words = textOfContentBlock(update.content);
    if (!words) return;
    const { connection, messageId, isStreamed } = this.#options;
    this.#speech ??= { answer: connection.answer(messageId), text: "" };
    const { answer, text } = this.#speech;
    this.#speech.text = text + (this.#isInterrupted && text ? "\n\n" : "") + words;
    this.#isInterrupted = false;
    if (isStreamed) answer.show(this.#speech.text);
  }

  #endSpeech(): void {
    if (this.#speech) this.#note(this.#speech.answer.finish(this.#speech.text));
    this.#speech = undefined;
  }

  #ask(request: ChatRequest): void {
    this.#endSpeech();
    this.#options.connection.ask(this.#options.messageId, request);
  }

  #askPermission(request: PermissionRequestPayload): void {
    const { conversation, allowsAll } = this.#options;
    const { requestId, options } = request;
    const once = options.find(({ kind }) => kind === "allow_once");
    if (allowsAll && once) {
      conversation.answer("permission", requestId, { optionId: once.optionId });
      return;
    }
    this.#permissions.set(requestId, request);
    this.#ask(permissionRequest(request));
  }

  #settlePermission(requestId: string, optionId: string | undefined): void {
    const request = this.#permissions.get(requestId);
    if (!request) return;
    this.#permissions.delete(requestId);
    this.#options.connection.settle(requestId, permissionOutcome(request.options, optionId));
  }

  #askQuestions(request: ElicitationCreatePayload): void {
    const { connection, conversation } = this.#options;
    const { requestId, message } = request;
    const form = new QuestionForm(request, {
      ask: (question) => this.#ask(question),
      settle: (id, outcome) => connection.settle(id, outcome),
      send: (content) => conversation.answer("elicitation", requestId, { action: "accept", content }),
    });
    if (form.isSimple) {
      this.#form = form;
      form.goOn();
    } else {
      const { open, inProgram } = questionWords;
      this.#ask({ requestId, heading: open, words: [message], hint: inProgram, options: [] });
    }
  }

  async #finish(notice?: ChatWords): Promise<void> {
    const { connection, messageId } = this.#options;
    if (!this.#speech && !notice) this.#note(connection.answer(messageId).finish(DONE));
    this.#endSpeech();
    if (notice) this.#note(connection.tell(messageId, notice));
    await Promise.all(this.#told);
  }

  #note(told: Promise<void>): void {
    this.#told.push(told);
    // Whoever waits for the end of the turn hears of it.
    told.catch(() => {});
  }
}
