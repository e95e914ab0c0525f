import { useQueryClient } from "@tanstack/react-query";
import { useEffect } from "react";
import { conversationLeft, conversationOpened } from "../events/conversation-state.ts";

/** Makes the conversation the one on screen for as long as the caller shows it. */
export function useActiveConversation(id: string | undefined): void {
  const queryClient = useQueryClient();
  useEffect(() => {
    if (id === undefined) return;
    conversationOpened(queryClient, id);
    return conversationLeft;
  }, [queryClient, id]);
}
