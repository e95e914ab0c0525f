/** What Pi does on its own account: trying again, making room in its memory, naming the session. */
import { randomUUID } from "node:crypto";
import type { SessionUpdate } from "@agentclientprotocol/sdk";
import type { AgentSession, AgentSessionEvent } from "@earendil-works/pi-coding-agent";

type PiEvent<Type> = Extract<AgentSessionEvent, { type: Type }>;

/**
 * Pi tells of a needless compaction as an error; its wording is the only thing here that sets it
 * apart from a real failure.
 */
const NOTHING_TO_COMPACT = /nothing to compact|already compacted/i;

export class SessionNews {
  readonly #send: (update: SessionUpdate) => void;
  /**
   * Set from the start of a compaction to its end, to give both updates the same call id and to
   * measure the time. There is room for one at a time.
   */
  #compaction: { id: string; start: number } | undefined;

  constructor(send: (update: SessionUpdate) => void) {
    this.#send = send;
  }

  /**
   * Events of other types are passed over in silence.
   */
  report(event: AgentSessionEvent): void {
    switch (event.type) {
      case "session_info_changed":
        if (event.name) this.#send({ sessionUpdate: "session_info_update", title: event.name });
        break;
      case "auto_retry_start": {
        const { attempt, maxAttempts, delayMs, errorMessage: text } = event;
        this.#notice({ kind: event.type, attempt, maxAttempts, delayMs, text });
        break;
      }
      case "auto_retry_end":
        this.#notice({ kind: event.type });
        break;
      case "compaction_start":
        this.#beginCompaction(event);
        break;
      case "compaction_end":
        this.#endCompaction(event);
        break;
    }
  }

  /**
   * Sends nothing while Pi has no usage to tell. An unknown count goes out as 0 with a mark beside
   * it, since 0 alone would look like an empty context.
   */
  reportUsage(session: AgentSession): void {
    const usage = session.getContextUsage();
    if (!usage) return;
    this.#send({
      sessionUpdate: "usage_update",
      used: usage.tokens ?? 0,
      size: usage.contextWindow,
      // Right after a compaction nobody knows until the model has answered again.
      ...(usage.tokens === null && { _meta: { piAcp: { contextTokensUnknown: true } } }),
    });
  }

  /**
   * A compaction is shown as a tool call, which stays in progress until the end event. One that Pi
   * begins by itself is also announced by a notice.
   */
  #beginCompaction({ reason }: PiEvent<"compaction_start">): void {
    this.#compaction = { id: `compaction-${randomUUID()}`, start: performance.now() };
    if (reason !== "manual") this.#notice({ kind: "auto_compaction_start" });
    this.#send({
      sessionUpdate: "tool_call",
      toolCallId: this.#compaction.id,
      title: "compact",
      kind: "other",
      status: "in_progress",
      _meta: { contextCompaction: { version: 1, trigger: reason } },
    });
  }

  #endCompaction({ reason, result, aborted, errorMessage }: PiEvent<"compaction_end">): void {
    // Without a known start there is no call to update, so a stray or second end is ignored.
    if (!this.#compaction) return;
    const { id, start } = this.#compaction;
    this.#compaction = undefined;
    if (reason !== "manual") this.#notice({ kind: "auto_compaction_end" });
    const isSkipped = NOTHING_TO_COMPACT.test(errorMessage ?? "");
    // Token counts and duration are there only with a result. An error text goes under "skipped"
    // or "error", never both: "Already compacted" is skipped and the call completes, while
    // "Request timed out" is an error and the call fails. An aborted compaction fails in either
    // case.
    const contextCompaction = {
      version: 1,
      trigger: reason,
      ...(result && { preTokens: result.tokensBefore, postTokens: result.estimatedTokensAfter }),
      ...(result && { durationMs: Math.round(performance.now() - start) }),
      ...(isSkipped ? { skipped: errorMessage } : errorMessage && { error: errorMessage }),
    };
    this.#send({
      sessionUpdate: "tool_call_update",
      toolCallId: id,
      status: aborted || (errorMessage && !isSkipped) ? "failed" : "completed",
      _meta: { contextCompaction },
    });
  }

  /**
   * Notices ride in the metadata of a session update that has no title, so they leave the
   * session's name alone.
   */
  #notice(notice: Record<string, unknown>): void {
    this.#send({ sessionUpdate: "session_info_update", _meta: { piAcp: { notice } } });
  }
}
