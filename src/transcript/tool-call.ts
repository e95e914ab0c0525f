import type { ConversationMessage, ToolCallMessage } from "#service-api/messages.ts";
import { readParentToolUseId, TERMINAL_OUTPUT_META_KEY } from "./harness-meta.ts";
import { isToolCallMessage } from "./message-readers.ts";
import { type FoldContext, findLastIndex, type MessageEdit } from "./message-state.ts";
import { isPlainObject, nonEmptyString } from "./values.ts";

/** A first report and a later one are taken alike: some agents repeat the first, others begin with an update. */
export function upsertToolCall(
  messages: readonly ConversationMessage[],
  update: Record<string, unknown>,
  context: FoldContext,
): MessageEdit | undefined {
  const toolCallId = nonEmptyString(update.toolCallId);
  if (!toolCallId) return undefined;
  const id = toolCallMessageId(toolCallId);
  const index = findLastIndex(
    messages,
    (message) => isToolCallMessage(message) && message.toolCallId === toolCallId,
  );
  const known = messages[index] ?? context.hydrate?.(id);
  const earlier = known && isToolCallMessage(known) ? known : undefined;
  const now = context.now();
  return {
    index: index < 0 ? messages.length : index,
    message: {
      ...(earlier ?? { id, type: "tool_call", toolCallId, turnId: context.turnId, createdAt: now }),
      ...mergeToolCall(earlier, toolCallId, update),
      updatedAt: now,
    },
  };
}

export function toolCallMessageId(toolCallId: string): string {
  return `tool-call-${toolCallId}`;
}

function mergeToolCall(
  earlier: ToolCallMessage | undefined,
  toolCallId: string,
  update: Record<string, unknown>,
): Pick<ToolCallMessage, "title" | "status" | "kind" | "parentToolUseId" | "raw"> {
  const told = presentFields({
    title: nonEmptyString(update.title) ?? earlier?.title,
    status: nonEmptyString(update.status) ?? earlier?.status,
  });
  const kind = nonEmptyString(update.kind) ?? earlier?.kind;
  const parentToolUseId = readParentToolUseId(update) ?? earlier?.parentToolUseId;
  const _meta = mergeToolCallMeta(earlier?.raw._meta, update._meta);
  return {
    ...told,
    ...presentFields({ kind, parentToolUseId }),
    raw: { ...earlier?.raw, ...presentFields(update), toolCallId, ...told, ...presentFields({ _meta }) },
  };
}

/** The keys of both, the later ones winning; only the terminal's output grows. */
export function mergeToolCallMeta(earlier: unknown, later: unknown): Record<string, unknown> | undefined {
  if (!isPlainObject(earlier)) return isPlainObject(later) ? later : undefined;
  if (!isPlainObject(later)) return earlier;
  const merged = { ...earlier, ...later };
  const before = earlier[TERMINAL_OUTPUT_META_KEY];
  const after = later[TERMINAL_OUTPUT_META_KEY];
  if (isPlainObject(before) && isPlainObject(after)) {
    merged[TERMINAL_OUTPUT_META_KEY] = {
      ...after,
      data: joinTerminalOutput(nonEmptyString(before.data) ?? "", nonEmptyString(after.data) ?? ""),
    };
  }
  return merged;
}

/** Some agents report all output so far, others what is new. */
function joinTerminalOutput(before: string, after: string): string {
  // The length first: comparing would copy the whole output together again for each new piece.
  const isCumulative = after.length >= before.length && after.startsWith(before);
  return isCumulative ? after : before + after;
}

/** In the agents' protocol null means "not told", so it must not wipe out what an earlier report said. */
function presentFields<T extends Record<string, unknown>>(record: T): Partial<T> {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value != null)) as Partial<T>;
}
