import type { QueryClient } from "@tanstack/react-query";
import type { ConfigOption, SessionInfo } from "#service-api/conversations.ts";
import { acpQueryKeys } from "./query-keys.ts";

/** A change of one option may change what the others offer, so the service always answers with the whole list. */
export function cacheConfigOptions(
  queryClient: QueryClient,
  conversationId: string,
  configOptions: ConfigOption[],
): void {
  queryClient.setQueryData<SessionInfo>(
    acpQueryKeys.sessionInfo(conversationId),
    (info) => info && { ...info, configOptions },
  );
}

/** The option that sets what the agent may do without asking. */
export function isModeOption({ id, category }: Pick<ConfigOption, "id" | "category">): boolean {
  return id === "mode" || category === "mode";
}

/** Whether the id names such an option. Before a conversation has a session, only its agent's own answer tells. */
export function isModeOptionId(queryClient: QueryClient, configId: string): boolean {
  const known = ["session-info", "agent-session-info"].flatMap((family) =>
    queryClient.getQueriesData<SessionInfo>({ queryKey: ["acp", family] }),
  );
  return (
    isModeOption({ id: configId }) ||
    known.some(([, info]) =>
      info?.configOptions.some((option) => option.id === configId && isModeOption(option)),
    )
  );
}
