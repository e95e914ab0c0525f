import { queryOptions, useMutation, useQueryClient } from "@tanstack/react-query";
import type { AcpApiClient } from "../client/acp-api-client.ts";
import { useAcpApiClient } from "../client-context.ts";
import { acpQueryKeys } from "./query-keys.ts";

const LOOK_EVERY_MS = 10_000;

/** The settings that could start programs in the folder, as long as nobody has said that it may be trusted. */
export function unapprovedSettings(api: AcpApiClient, folder: string) {
  return queryOptions({
    queryKey: acpQueryKeys.unapprovedSettings(folder),
    queryFn: () => api.listUnapprovedSettings(folder),
    enabled: folder !== "",
    refetchInterval: LOOK_EVERY_MS,
  });
}

export function useTrustFolder() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: api.trustFolder,
    onSuccess(_answer, folder) {
      queryClient.setQueryData(unapprovedSettings(api, folder).queryKey, []);
      // What the agent offers may come from these settings.
      void queryClient.invalidateQueries({ queryKey: ["acp", "agent-session-info"] });
    },
  });
}
