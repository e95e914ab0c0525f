/*
 * Cancels the running turn of a conversation. The window's state is marked as cancelling before
 * the service is asked, and that mark is taken back if the call fails.
 */
import { type QueryClient, useMutation, useQueryClient } from "@tanstack/react-query";
import type { AcpApiClient } from "#service-client/client/acp-api-client.ts";
import { useAcpTransport } from "#service-client/client-context.ts";
import { turnCancelled } from "../events/conversation-state.ts";
import { useAcpRuntimeStore } from "../stores/runtime-store.ts";
import { isAtRest, serviceStatus } from "./service-status.ts";

export function useCancelTurn(conversationId: string) {
  const transport = useAcpTransport();
  const queryClient = useQueryClient();
  return useMutation({ mutationFn: () => cancelRunningTurn(transport, queryClient, conversationId) });
}

/** Asks the agent to stop; the turn itself ends through its stream. */
export async function cancelRunningTurn(
  transport: Pick<AcpApiClient, "cancelTurn">,
  queryClient: QueryClient,
  conversationId: string,
): Promise<void> {
  const { isProcessing, activeTurnId } = useAcpRuntimeStore.getState().getRuntime(conversationId);
  // After a reload of the window only the service knows of the turn.
  const status = serviceStatus(queryClient, conversationId);
  // Either source is enough: with `isProcessing` false but a service status that isn't at rest,
  // the cancel still goes out. With no status known, it throws.
  if (!isProcessing && (!status || isAtRest(status))) throw new Error("No active ACP turn to cancel");
  const goOn = turnCancelled(conversationId);
  try {
    // The conversation's id stands in when this window knows no turn id.
    await transport.cancelTurn(conversationId, activeTurnId ?? conversationId);
  } catch (error) {
    goOn();
    throw error;
  }
}
