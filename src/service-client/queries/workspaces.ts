/*
 * Fetches the workspaces and runs each change to them through one shared mutation, which refreshes
 * the list once the service has agreed. A failed change leaves the cached list as it is.
 */
import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import type { Workspace } from "#service-api/conversations.ts";
import { useAcpApiClient } from "../client-context.ts";
import { LIST_STALE_MS } from "./agents.ts";
import { acpQueryKeys, invalidateConversationLists } from "./query-keys.ts";

export function useWorkspaceList() {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.workspaces,
    queryFn: api.listWorkspaces,
    staleTime: LIST_STALE_MS,
  });
}

export function useCreateWorkspace() {
  return useWorkspaceMutation(useAcpApiClient().createWorkspace);
}

export function useUpdateWorkspace() {
  const api = useAcpApiClient();
  // The id picks the workspace and stays out of the patch.
  return useWorkspaceMutation(({ id, ...patch }: Pick<Workspace, "id"> & Partial<Workspace>) =>
    api.updateWorkspace(id, patch),
  );
}

/** Its conversations go with it. */
export function useDeleteWorkspace() {
  const { deleteWorkspace } = useAcpApiClient();
  const queryClient = useQueryClient();
  return useWorkspaceMutation(async (id: string) => {
    await deleteWorkspace(id);
    // Reached only when the deletion has succeeded, and not waited for: these lists refresh in the
    // background.
    invalidateConversationLists(queryClient);
  });
}

function useWorkspaceMutation<I, R>(change: (input: I) => Promise<R>) {
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: (input: I) => change(input),
    // Being returned, the promise keeps the mutation pending until a list on screen has been
    // fetched again.
    onSuccess: () => queryClient.invalidateQueries({ queryKey: acpQueryKeys.workspaces }),
  });
}
