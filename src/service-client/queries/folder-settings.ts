import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { useAcpApiClient } from "../client-context.ts";
import { acpQueryKeys } from "./query-keys.ts";

const LOOK_EVERY_MS = 10_000;

/** The project's settings that the agent works without until the user allows them. */
export function useWithheldSettings(agentId: string | undefined, folder: string | undefined) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.withheldSettings(agentId ?? "", folder ?? ""),
    queryFn: () => api.listWithheldSettings(agentId ?? "", folder ?? ""),
    enabled: Boolean(agentId && folder),
    refetchInterval: LOOK_EVERY_MS,
  });
}

export function useAllowSettings() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: api.allowSettings,
    // What the agent offers may come from these settings.
    onSettled: () =>
      Promise.all(
        ["withheld-settings", "agent-session-info"].map((family) =>
          queryClient.invalidateQueries({ queryKey: ["acp", family] }),
        ),
      ),
  });
}
