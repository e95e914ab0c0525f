/*
 * Marks the file queries stale when agents complete tool calls or turns, with one timer for all
 * conversations so that a burst of calls costs a single refresh.
 */
import type { QueryClient } from "@tanstack/react-query";
import { fsQueryKeys } from "#file/query-keys.ts";
import type { ConversationFrames } from "#service-api/events.ts";
import type { DispatcherEffect } from "./event-dispatcher.ts";

const REFRESH_DELAY_MS = 2_000;

let timer: ReturnType<typeof setTimeout> | undefined;

/** Agents write files: the file trees follow, soon after a tool call and at once after a turn. */
export const fileTreeRefreshEffect: DispatcherEffect = (
  _conversationId,
  { name, payload },
  { queryClient },
) => {
  if (name === "session/prompt/complete") refreshFileTreeNow(queryClient);
  if (name !== "session/update") return;
  const { update } = payload as ConversationFrames["session/update"];
  if (update?.sessionUpdate !== "tool_call_update" || update.status !== "completed") return;
  // The first call sets the time and later ones join it: calls completed at 0, 500 and 1900 ms
  // share the refresh at 2000 ms.
  timer ??= setTimeout(() => refreshFileTreeNow(queryClient), REFRESH_DELAY_MS);
};

export function refreshFileTreeNow(queryClient: QueryClient): void {
  // A refresh still pending would only repeat this one.
  clearTimeout(timer);
  timer = undefined;
  void queryClient.invalidateQueries({ queryKey: fsQueryKeys.root });
}
