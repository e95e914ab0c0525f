import type { ConversationMessage } from "#service-api/messages.ts";
import { pickString, TEXT_FIELD_KEYS } from "#transcript/tool-calls/readers.ts";
import { useGlance } from "../stores/glance.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

const WRITING: unknown[] = ["pending", "in_progress"];

/** What a running tool call of the conversation on screen has written of its file so far; null while it hasn't told yet. */
export function useStreamingFileText(toolCallId: string | undefined): string | null | undefined {
  const conversationId = useAcpRuntimeStore((state) => state.activeConversationId) ?? "";
  return useGlance(conversationId, (messages) =>
    toolCallId ? textWrittenBy(toolCallId, messages) : undefined,
  );
}

function textWrittenBy(
  toolCallId: string,
  messages: readonly ConversationMessage[],
): string | null | undefined {
  const call = messages.findLast(
    (message) => message.type === "tool_call" && message.toolCallId === toolCallId,
  );
  if (call?.type !== "tool_call" || !WRITING.includes(call.raw.status)) return undefined;
  return pickString(call.raw.rawInput, TEXT_FIELD_KEYS) ?? null;
}
