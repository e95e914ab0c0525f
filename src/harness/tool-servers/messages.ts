/** What the service itself reads of the messages between agents and tool servers. */
export interface RpcMessage {
  id?: string | number | null;
  method?: string;
  params?: Record<string, unknown>;
}

/** The id of the call that the agent no longer waits for. */
export function cancelledCall({ method, params }: RpcMessage): unknown {
  return method === "notifications/cancelled" ? params?.requestId : undefined;
}

/** Where the agent has asked for signs of progress. */
export function progressToken({ params }: RpcMessage): unknown {
  return (Object(params?._meta) as { progressToken?: unknown }).progressToken;
}
