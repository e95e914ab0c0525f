import { type QueryClient, useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { acpQueryKeys } from "#service-client/queries/query-keys.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";

/** Makes the conversation the one on screen for as long as the caller shows it. */
export function useActiveConversation(id: string | undefined): void {
  const queryClient = useQueryClient();
  useEffect(() => {
    activateConversation(queryClient, id);
    return () => useAcpRuntimeStore.getState().setActiveConversation(undefined);
  }, [queryClient, id]);
}

export function activateConversation(queryClient: QueryClient, id: string | undefined): void {
  const { setActiveConversation, runtimeByConversation } = useAcpRuntimeStore.getState();
  setActiveConversation(id);
  if (id === undefined) return;
  const running = Object.keys(runtimeByConversation).filter(
    (key) => runtimeByConversation[key]?.isProcessing,
  );
  for (const dropped of useMessageStore.getState().touchConversation(id, running)) {
    // Its copy in the cache is as old as the first look at it.
    queryClient.removeQueries({ queryKey: acpQueryKeys.conversationMessages(dropped) });
  }
}
