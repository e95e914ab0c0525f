/*
 * Turns the running servings of a signed-in account into model services with address, key and
 * model names. listVantrelModels opens a source, takes one account key and walks the workspaces;
 * toService then finds out what each serving offers. One time budget spans the whole listing.
 * Failures of sign-in, key or workspace list end it as NoModels, while a failing workspace or
 * probe costs only its own results. Probe results outlive a listing in a map of the module.
 */
import { setTimeout as pause } from "node:timers/promises";
import { versionedAddress } from "#harness/provider-address.ts";
import type { FoundModelService, PluginModelListing } from "#harness-contract/plugins.ts";
import { allSettledWithConcurrency } from "#vantrel-sdk/calls/side-queries.ts";
import type { StoredCredentials } from "#vantrel-sdk/core/credentials.ts";
import { codeOf, messageOf, VantrelApiError } from "#vantrel-sdk/core/errors.ts";
import { fetchWithSslVerification, type HttpCall } from "#vantrel-sdk/core/http.ts";
import { filledText, isRecord } from "#vantrel-sdk/core/values.ts";
import { isSignInMissing, isVantrelNetworkUnreachable } from "./failures.ts";
import { type ModelSource, openModelSource, type ServingRow } from "./model-sources.ts";

const WORKSPACE_CONCURRENCY = 4;
/**
 * Counts within one workspace, so up to 4 × 6 = 24 servings are looked at together.
 */
const SERVING_CONCURRENCY = 6;
const RUNNING_STATUS = "RUNNING";
const CUSTOM_SERVING_TYPE = "CUSTOM";
const MODELS_PROBE_TIMEOUT_MS = 5000;
const MODELS_PROBE_CACHE_TTL_MS = 300_000;
const REFRESH_BUDGET_MS = 30_000;
/** Before the second, third and fourth attempt at a call that the platform has put off. */
const RETRY_BACKOFF_MS = [400, 1200, 3000];
const TOO_MANY_REQUESTS = 429;

export type Warn = (message: string, detail?: unknown) => void;

interface Listing {
  source: ModelSource;
  apiKey: string;
  fetch: HttpCall;
  budget: AbortSignal;
  warn: Warn;
}

/** Ends a listing: pages say why, by a text of theirs. */
class NoModels extends Error {
  /**
   * Its wording decides the outcome, too: listVantrelModels reports a key with ".error." in it as
   * failed and others as unsupported.
   */
  readonly key: string;

  constructor(key: string, cause?: unknown) {
    super(key, { cause });
    this.key = key;
  }
}

/** The running servings of whoever is signed in, as models for agents. */
export async function listVantrelModels(
  credentials: StoredCredentials,
  warn: Warn,
): Promise<PluginModelListing> {
  const { edition, backend_base_url, username, verify_ssl } = credentials;
  // Tells accounts apart by edition, backend and user; without a username the last part is empty.
  const ownerKey = [edition, backend_base_url, username ?? ""].join("|");
  // Starts before the source is opened, so a slow sign-in leaves less time for the servings.
  const budget = AbortSignal.timeout(REFRESH_BUDGET_MS);
  try {
    const source = await inTime(budget, () => openModelSource(edition)).catch(signInFailure);
    const apiKey = await readAccountKey(source, budget);
    const listing = { source, apiKey, budget, warn, fetch: fetchWithSslVerification(verify_ssl) };
    // Complete means that the listing ran to its end. Whether a single workspace could be read
    // stands in its scope.
    return { status: "complete", ownerKey, ...(await listServices(listing)) };
  } catch (error) {
    // Anything but NoModels is unexpected and goes on to the caller.
    if (!(error instanceof NoModels)) throw error;
    const { key, cause } = error;
    // An account without keys gives no cause and isn't logged, as nothing has failed.
    if (cause) warn(`[vantrel] ${key}`, { code: codeOf(cause), message: messageOf(cause) });
    return key.includes(".error.")
      ? { status: "failed", ownerKey, errorKey: key }
      : { status: "unsupported", ownerKey, reasonKey: key };
  }
}

/** Servings know their users by one of the account's keys: the oldest, which is the last that anybody deletes. */
async function readAccountKey(source: ModelSource, budget: AbortSignal): Promise<string> {
  // keyIds is passed without its source, as workspaces is in listServices. That works because both
  // sources reach their clients through closures and not through this.
  const [id] = await inTime(budget, source.keyIds).catch(signInFailure);
  if (!id) throw new NoModels("pluginModels.reason.noApiKey");
  const apiKey = await inTime(budget, () => source.revealKey(id)).catch(signInFailure);
  if (apiKey) return apiKey;
  // Gets a cause of its own, so that it is logged like other failures.
  throw new NoModels("pluginModels.error.credential", new Error("The platform shows no key."));
}

/**
 * Never returns, so a catch with it leaves the type of the awaited value unchanged. A refusal is
 * tested first, then the network, and the general text takes the rest.
 */
function signInFailure(cause: unknown): never {
  const isRefused = cause instanceof VantrelApiError && cause.statusCode === 401;
  if (isRefused || isSignInMissing(cause)) throw new NoModels("pluginModels.error.unauthorized", cause);
  if (isVantrelNetworkUnreachable(cause)) throw new NoModels("pluginModels.error.credentialRefresh", cause);
  throw new NoModels("pluginModels.error.credential", cause);
}

async function listServices(listing: Listing) {
  const { source, budget, warn } = listing;
  const workspaces = await inTime(budget, source.workspaces).catch((cause) => {
    throw new NoModels("pluginModels.error.workspaces", cause);
  });
  const outcomes = await allSettledWithConcurrency(workspaces, WORKSPACE_CONCURRENCY, async (workspace) => {
    // A disabled workspace is known to offer nothing, so it counts as complete without a call.
    if (!workspace.isEnabled) return { services: [], complete: true };
    const { items, exhausted } = await inTime(budget, () => source.servings(workspace.id));
    const found = await allSettledWithConcurrency(items, SERVING_CONCURRENCY, (row) =>
      toService(row, workspace.id, listing),
    );
    // Tells whether paging reached the end. A serving that toService failed on is left out without
    // changing it.
    return {
      services: found.flatMap((one) => (one.status === "fulfilled" ? one.value : [])),
      complete: exhausted,
    };
  });
  const services: FoundModelService[] = [];
  // Outcomes are matched to workspaces by position. If the first of two answers and the second
  // fails, both get a scope, complete true and false, and the services come from the first alone.
  const scopes = workspaces.map(({ id }, index) => {
    const outcome = outcomes[index];
    if (outcome?.status === "fulfilled") services.push(...outcome.value.services);
    else warn("[vantrel] list servings failed", { workspaceId: id, message: messageOf(outcome?.reason) });
    return { id, complete: outcome?.status === "fulfilled" && outcome.value.complete };
  });
  return { scopes, services };
}

async function toService(row: ServingRow, scopeId: string, listing: Listing): Promise<FoundModelService> {
  const { id, name, projectName, baseUrl, platformModel, servingType, status } = row;
  const service = {
    id,
    scopeId,
    name,
    ...(projectName && { projectName }),
    baseUrl,
    protocol: "openai",
  } as const;
  // The sources ask for running servings only, so this catches rows that come back with another
  // status. They get neither key nor probe.
  if (status !== RUNNING_STATUS) {
    const reasonKey = "pluginModels.reason.stopped";
    return { ...service, apiKey: "", models: [], status: "stopped", reasonKey };
  }
  const probed = baseUrl ? await modelsOf(id, baseUrl, listing) : undefined;
  // What runs in a container of the user's own need not be the model that it was made from.
  const known = servingType !== CUSTOM_SERVING_TYPE && platformModel ? [platformModel] : [];
  // Undefined after a failed probe or without an address, probed gives way to the platform's
  // model. A custom serving then has no models but is still listed as available.
  return { ...service, apiKey: listing.apiKey, models: probed ?? known, status: "available" };
}

/**
 * Holds promises instead of results, so that callers who come while a probe is running share it.
 */
const probes = new Map<string, { until: number; models: Promise<string[] | undefined> }>();

/** What a serving says that it serves. Remembered for a while, also when it says nothing. */
function modelsOf(servingId: string, endpoint: string, listing: Listing): Promise<string[] | undefined> {
  // With the address in the key, a serving that has moved is asked again at once.
  const key = `${servingId}|${endpoint}`;
  const known = probes.get(key);
  if (known && known.until > Date.now()) return known.models;
  const models = probeModels(servingId, endpoint, listing);
  probes.set(key, { until: Date.now() + MODELS_PROBE_CACHE_TTL_MS, models });
  return models;
}

async function probeModels(
  servingId: string,
  endpoint: string,
  { apiKey, fetch, budget, warn }: Listing,
): Promise<string[] | undefined> {
  // Logs and gives undefined in one go, so that callers can return it directly.
  const refused = (reason: string) =>
    void warn("[vantrel] probe /v1/models failed", { servingId, endpoint, reason });
  try {
    const answer = await fetch(`${versionedAddress(endpoint)}/models`, {
      headers: { accept: "application/json", authorization: `Bearer ${apiKey}` },
      signal: AbortSignal.any([budget, AbortSignal.timeout(MODELS_PROBE_TIMEOUT_MS)]),
    });
    if (!answer.ok) return refused(`HTTP ${answer.status}`);
    const body: unknown = await answer.json();
    const data = isRecord(body) && Array.isArray(body.data) ? body.data : [];
    const ids = data.flatMap((model) => (isRecord(model) && filledText(model.id)) || []);
    // An empty list counts as a failed probe, which lets toService fall back on the platform's
    // model.
    return ids.length > 0 ? ids : refused("no models");
  } catch (error) {
    return refused(messageOf(error));
  }
}

/** The work's answer, unless the budget runs out first. */
async function inTime<T>(budget: AbortSignal, work: () => Promise<T>): Promise<T> {
  // A signal that has already aborted fires no event, so without this line the work would start
  // and the race would miss the end of the budget.
  budget.throwIfAborted();
  const { promise: ranOut, reject } = Promise.withResolvers<never>();
  const stop = () => reject(budget.reason);
  budget.addEventListener("abort", stop);
  try {
    // Losing the race doesn't stop the work; only its result is no longer waited for.
    return await Promise.race([patiently(work), ranOut]);
  } finally {
    // The budget's signal serves many calls, and their listeners would pile up on it.
    budget.removeEventListener("abort", stop);
  }
}

async function patiently<T>(work: () => Promise<T>): Promise<T> {
  for (const waitMs of RETRY_BACKOFF_MS) {
    try {
      return await work();
    } catch (error) {
      // Only a 429 is worth another try; other errors leave at once.
      if (!(error instanceof VantrelApiError) || error.statusCode !== TOO_MANY_REQUESTS) throw error;
      // The timer doesn't keep the process alive by itself.
      await pause(waitMs, undefined, { ref: false });
    }
  }
  // The fourth attempt, after waits of 4.6 seconds in all, stands outside the loop so that its
  // error reaches the caller, even a 429.
  return work();
}
