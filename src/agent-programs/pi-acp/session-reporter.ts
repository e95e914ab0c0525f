import { randomUUID } from "node:crypto";
import type { SessionUpdate, ToolCall } from "@agentclientprotocol/sdk";
import type { AgentSessionEvent } from "@earendil-works/pi-coding-agent";
import { describeToolCall, toolResult, toolTitle } from "./tool-calls.ts";

type PiEvent<Type> = Extract<AgentSessionEvent, { type: Type }>;
type MessageEvent = PiEvent<"message_update">["assistantMessageEvent"];

/** Tells of what Pi says and does, in the order in which it happens. */
export class SessionReporter {
  readonly #send: (update: SessionUpdate) => void;
  readonly #cwd: string;
  /** The call inside which a sub-agent works. */
  readonly #parent: string | undefined;
  readonly #calls = new Map<string, ToolCall>();
  /** What each running command has printed so far. */
  readonly #printed = new Map<string, string>();
  #messageId = "";

  constructor(send: (update: SessionUpdate) => void, cwd: string, parentToolUseId?: string) {
    this.#cwd = cwd;
    this.#parent = parentToolUseId;
    this.#send = parentToolUseId
      ? (update) => send({ ...update, _meta: { ...update._meta, piAcp: { parentToolUseId } } })
      : send;
  }

  get parent(): string | undefined {
    return this.#parent;
  }

  /** A call that has begun and not ended yet. */
  call(toolCallId: string): ToolCall | undefined {
    return this.#calls.get(toolCallId);
  }

  report(event: AgentSessionEvent): void {
    switch (event.type) {
      case "message_start":
        this.#messageId = randomUUID();
        break;
      case "message_update":
        this.#reportMessage(event.assistantMessageEvent);
        break;
      case "tool_execution_start":
        this.#reportStart(event);
        break;
      case "tool_execution_update":
        this.#reportOutput(event);
        break;
      case "tool_execution_end":
        this.#reportEnd(event);
        break;
    }
  }

  #reportMessage(event: MessageEvent): void {
    switch (event.type) {
      case "text_delta":
      case "thinking_delta":
        this.#send({
          sessionUpdate: event.type === "text_delta" ? "agent_message_chunk" : "agent_thought_chunk",
          messageId: `${this.#messageId}-${event.contentIndex}`,
          content: { type: "text", text: event.delta },
        });
        break;
      case "toolcall_start": {
        // A long file takes a while to be written, and the user should see what is coming.
        const call = event.partial.content[event.contentIndex];
        if (call?.type !== "toolCall" || !call.id) break;
        const { kind } = describeToolCall(call.id, call.name, {}, this.#cwd);
        this.#send({
          sessionUpdate: "tool_call",
          toolCallId: call.id,
          title: toolTitle(call.name),
          kind,
          status: "pending",
        });
        break;
      }
    }
  }

  #reportStart({ toolCallId, toolName, args }: PiEvent<"tool_execution_start">): void {
    const call = describeToolCall(toolCallId, toolName, args, this.#cwd);
    this.#calls.set(toolCallId, call);
    this.#send({ sessionUpdate: "tool_call", ...call, status: "in_progress" });
  }

  /** Commands tell again and again the end of what they have printed; only what is new is passed on. */
  #reportOutput({ toolCallId, partialResult }: PiEvent<"tool_execution_update">): void {
    if (this.#calls.get(toolCallId)?.kind !== "execute") return;
    const text: string = partialResult?.content?.[0]?.text ?? "";
    const printed = this.#printed.get(toolCallId) ?? "";
    // Once it is too long the beginning is cut off; the rest comes with the end.
    if (text === printed || !text.startsWith(printed)) return;
    this.#printed.set(toolCallId, text);
    const data = text.slice(printed.length);
    this.#send({
      sessionUpdate: "tool_call_update",
      toolCallId,
      _meta: { terminal_output: { terminal_id: toolCallId, data } },
    });
  }

  #reportEnd({ toolCallId, result, isError }: PiEvent<"tool_execution_end">): void {
    const call = this.#calls.get(toolCallId);
    this.#calls.delete(toolCallId);
    this.#printed.delete(toolCallId);
    // The difference says more than "Successfully wrote 5 bytes".
    const keepsContent = call?.kind === "edit" && !isError;
    this.#send({
      sessionUpdate: "tool_call_update",
      toolCallId,
      status: isError ? "failed" : "completed",
      ...(!keepsContent && { content: toolResult(result?.content ?? []) }),
    });
  }
}
