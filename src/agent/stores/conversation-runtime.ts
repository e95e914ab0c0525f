import type { PromptResponse } from "#service-api/events.ts";
import { readPiParentToolUseId } from "#transcript/harness-meta.ts";
import { type HarnessNotice, readHarnessNotice } from "#transcript/harness-notice.ts";
import { isPlainObject } from "#transcript/values.ts";

/** What a window knows of a conversation's turn. */
export interface ConversationRuntime {
  /** "starting" until the agent says something, "cancelling" from the click on stop to the end of the turn. */
  status: "idle" | "starting" | "running" | "cancelling" | "error";
  /** The conversation's id, for a turn known only by what it sends. */
  activeTurnId?: string;
  isProcessing: boolean;
  /** Why the last prompt could not be answered. */
  error?: string;
  /** What the agent says while it makes the user wait. */
  notice?: HarnessNotice;
  /** The agent's last report on its context; it outlives the turn. */
  usage?: Record<string, unknown>;
}

/** Stands for every conversation without a runtime, so that reading it twice doesn't look like a change. */
export const DEFAULT_RUNTIME: ConversationRuntime = idleRuntime();

export function idleRuntime(usage?: ConversationRuntime["usage"]): ConversationRuntime {
  return { status: "idle", isProcessing: false, ...(usage && { usage }) };
}

/**
 * The runtime after an agent's report; the same one when the report doesn't change it. What an agent says after its turn
 * is over (a sub-agent's late words, a command in the background) doesn't make the conversation busy again, since no end
 * would follow.
 */
export function runtimeFromSessionUpdate(
  runtime: ConversationRuntime,
  conversationId: string,
  update: unknown,
  { isTurnOver = false }: { isTurnOver?: boolean } = {},
): ConversationRuntime {
  if (!isPlainObject(update)) return runtime;
  const { sessionUpdate, ...report } = update;
  switch (sessionUpdate) {
    case "agent_thought_chunk":
    case "agent_message_chunk":
    case "tool_call":
    case "tool_call_update":
      // Pi's sub-agents go on after the turn that started them.
      return isTurnOver || readPiParentToolUseId(update) ? runtime : markRunning(runtime, conversationId);
    case "usage_update":
      return { ...runtime, usage: report };
    case "session_info_update": {
      const notice = readHarnessNotice(update);
      return notice ? { ...runtime, notice: notice.ended ? undefined : notice } : runtime;
    }
    default:
      return runtime;
  }
}

export function markRunning(runtime: ConversationRuntime, turnId: string): ConversationRuntime {
  const status = runtime.status === "cancelling" ? "cancelling" : "running";
  const isKnown = runtime.status === status && runtime.activeTurnId === turnId && !runtime.notice;
  if (isKnown) return runtime;
  const { usage } = runtime;
  return { status, activeTurnId: turnId, isProcessing: true, ...(usage && { usage }) };
}

export function reducePromptComplete(
  runtime: ConversationRuntime,
  response: PromptResponse | undefined,
): ConversationRuntime {
  return idleRuntime(response?.usage ?? runtime.usage);
}
