/*
 * Reads a folder's git state through React Query and checks out in it. The reading hooks stay
 * disabled until their arguments are there, so the empty strings that stand in for missing ones
 * reach only the cache key, not the service. A checkout then marks the cached families it affects
 * as outdated.
 */
import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { isNonRetryableHttpError } from "../client/service-errors.ts";
import { useAcpApiClient } from "../client-context.ts";
import { acpQueryKeys } from "./query-keys.ts";

const STATUS_EVERY_MS = 10_000;

export function useGitStatus(cwd: string | undefined) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.gitStatus(cwd ?? ""),
    queryFn: () => api.getStatus(cwd ?? ""),
    enabled: Boolean(cwd),
    // Polling goes on after a passing failure such as 503, but stops after one like 404, which
    // asking again can't mend. A later successful fetch, for instance on window focus, clears the
    // error and starts it again.
    refetchInterval: ({ state }) => (isNonRetryableHttpError(state.error) ? false : STATUS_EVERY_MS),
    refetchOnWindowFocus: true,
  });
}

export function useGitBranches(cwd: string | undefined, enabled = true) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.gitBranches(cwd ?? ""),
    queryFn: () => api.listBranches(cwd ?? ""),
    enabled: Boolean(cwd) && enabled,
  });
}

export function useGitCommitDetail(cwd: string | undefined, sha: string | undefined) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.gitCommitDetail(cwd ?? "", sha ?? ""),
    queryFn: () => api.getCommitDetail(cwd ?? "", sha ?? ""),
    enabled: Boolean(cwd && sha),
  });
}

export function useGitFileDiff(cwd: string | undefined, path: string | undefined, staged: boolean) {
  const api = useAcpApiClient();
  return useQuery({
    queryKey: acpQueryKeys.gitFileDiff(cwd ?? "", path ?? "", staged),
    queryFn: () => api.getFileDiff(cwd ?? "", path ?? "", staged),
    enabled: Boolean(cwd && path),
  });
}

export function useGitCheckout() {
  const api = useAcpApiClient();
  const queryClient = useQueryClient();
  return useMutation({
    mutationFn: api.checkout,
    onSuccess() {
      // The short keys match by prefix, so the queries of these families are refetched for all
      // folders, not just this one. The checkout doesn't wait for them.
      for (const family of ["git-status", "git-branches", "git-log", "worktrees"]) {
        void queryClient.invalidateQueries({ queryKey: ["acp", family] });
      }
    },
  });
}
