import { pickString, TEXT_FIELD_KEYS } from "#transcript/tool-calls/readers.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

const WRITING: unknown[] = ["pending", "in_progress"];

/** What a running tool call of the conversation on screen has written of its file so far. */
export function useStreamingFileText(toolCallId: string | undefined): string | undefined {
  const conversationId = useAcpRuntimeStore((state) => state.activeConversationId);
  return useMessageStore((state) => {
    if (!toolCallId || !conversationId) return undefined;
    const call = state
      .getMessages(conversationId)
      .findLast((message) => message.type === "tool_call" && message.raw.toolCallId === toolCallId);
    if (call?.type !== "tool_call" || !WRITING.includes(call.raw.status)) return undefined;
    return pickString(call.raw.rawInput, TEXT_FIELD_KEYS);
  });
}
