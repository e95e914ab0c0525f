/** The way of the plug-in's screens to its tasks. */
import { useMutation, useQuery, useQueryClient } from "@tanstack/react-query";
import { createContext, useContext, useMemo } from "react";
import type { ClientProviderProps, PluginEventObserver } from "#plugin-ui/plugin-ui.ts";
import type { CronEventName, CronJob, CronRun, CronTrigger } from "#service-api/crons.ts";
import { createJsonFetcher, jsonBody } from "#service-client/client/json-fetcher.ts";
import { joinUrl } from "#service-client/client/service-address.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { toast } from "#ui/toast.tsx";

/**
 * What an edit may change; a field left out stays as it is. Pausing and resuming aren't part of it
 * but have calls of their own.
 */
export interface CronPatch {
  name?: string;
  prompt?: string;
  trigger?: CronTrigger;
}

/**
 * Reading and refreshing share this key; with a different one on either side the list would go
 * stale after a change.
 */
const CRON_QUERY_KEY = ["crons"] as const;
const CRON_RUNNING_REFETCH_MS = 5000;
/**
 * `satisfies` checks the names against the real events, while the wider type lets `includes` take
 * any event name.
 */
const CRON_EVENT_NAMES: readonly string[] = ["run_started", "run_finished"] satisfies CronEventName[];

/**
 * The methods are closures without `this`, so they can be taken out of the object, as
 * `useCronJobs` does with `list`, or passed straight on as a `mutationFn`.
 */
export function createCronApiClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(joinUrl(baseUrl, "/api/plugins/cron"));
  const job = (id: string) => `/${encodeURIComponent(id)}`;
  const post = { method: "POST" };
  return {
    list: () => call<CronJob[]>(""),
    create: (body: object) => call<CronJob>("", jsonBody("POST", body)),
    update: (id: string, patch: CronPatch) => call<CronJob>(job(id), jsonBody("PATCH", patch)),
    remove: (id: string) => call(job(id), { method: "DELETE" }),
    pause: (id: string) => call<CronJob>(`${job(id)}/pause`, post),
    resume: (id: string) => call<CronJob>(`${job(id)}/resume`, post),
    /** Runs it now. */
    trigger: (id: string) => call<{ conversationId?: string }>(`${job(id)}/trigger`, post),
    runs: (id: string) => call<CronRun[]>(`${job(id)}/runs`),
  };
}

interface CronSurroundings {
  api: ReturnType<typeof createCronApiClient>;
  host: ClientProviderProps["host"];
}

/**
 * `null` marks a missing provider, which `useSurroundings` turns into a clear error.
 */
const CronContext = createContext<CronSurroundings | null>(null);

export function CronApiClientProvider({ baseUrl, host, children }: ClientProviderProps) {
  // Without the memo each render would make a new client and re-render everything that reads the
  // context.
  const value = useMemo(() => ({ api: createCronApiClient({ baseUrl }), host }), [baseUrl, host]);
  return <CronContext value={value}>{children}</CronContext>;
}

function useSurroundings(): CronSurroundings {
  const surroundings = useContext(CronContext);
  if (!surroundings) throw new Error("CronApiClientProvider is missing");
  return surroundings;
}

export const useCronApi = () => useSurroundings().api;
export const useCronHost = () => useSurroundings().host;

export function useCronJobs() {
  const { list } = useCronApi();
  return useQuery({
    queryKey: CRON_QUERY_KEY,
    queryFn: list,
    // While at least one task runs, the list is fetched every 5 seconds, so the end of a run shows
    // even if its event doesn't arrive. With none running, or no data yet, the polling rests.
    refetchInterval: ({ state }) => state.data?.some(({ running }) => running) && CRON_RUNNING_REFETCH_MS,
  });
}

/** The list is fetched again after each. What fails is told. */
export function useCronMutations() {
  const api = useCronApi();
  const refresh = useRefresh();
  // `onSuccess` returns the promise of the refresh, so a mutation stays pending until the list has
  // been fetched again. `onError` doesn't wait: the message appears at once.
  const options = {
    onSuccess: refresh,
    onError(error: Error) {
      toast.error(getErrorMessage(error));
      // Somebody else may have changed it.
      void refresh();
    },
  };
  return {
    update: useMutation({
      ...options,
      // A mutation function takes a single argument, hence the object around id and patch; the
      // others need just the id.
      mutationFn: ({ id, patch }: { id: string; patch: CronPatch }) => api.update(id, patch),
    }),
    remove: useMutation({ ...options, mutationFn: api.remove }),
    pause: useMutation({ ...options, mutationFn: api.pause }),
    resume: useMutation({ ...options, mutationFn: api.resume }),
    trigger: useMutation({ ...options, mutationFn: api.trigger }),
  };
}

/**
 * Lets events from the service refresh the list, so runs that were started elsewhere show up too.
 */
export function useCronEventObserver(): PluginEventObserver {
  const refresh = useRefresh();
  return {
    onEvent({ name }) {
      if (CRON_EVENT_NAMES.includes(name)) void refresh();
    },
    // Events sent while the connection was down are lost to this page, so the list is fetched
    // whatever happened.
    onReconnect: () => void refresh(),
  };
}

/**
 * Marks the list as stale; if a screen shows it, it is fetched at once, otherwise when next
 * needed.
 */
function useRefresh() {
  const queryClient = useQueryClient();
  return () => queryClient.invalidateQueries({ queryKey: CRON_QUERY_KEY });
}
