/**
 * What plug-ins have found on their platforms to run models: kept until the next listing, and part of what agents are
 * started with. It holds the keys, so it lies in a file for the user alone, and pages get it without them.
 */
import { readFileSync } from "node:fs";
import { orvekPaths } from "#harness/data-folder.ts";
import { writeOwnedFile } from "#harness/owned-file.ts";
import type {
  FoundModelService,
  HarnessPlugin,
  PluginModelListing,
  PluginModels,
} from "#harness-contract/plugins.ts";
import type { ModelProvider, StaleModel } from "#service-api/models.ts";
import type { PluginModelChange, PluginModelSnapshot } from "#service-api/plugins.ts";
import type { Log } from "../process/log.ts";

export interface ModelSnapshotsOptions {
  plugins: readonly HarnessPlugin<never>[];
  orvekDir: string;
  /** Whether agents get something from the plug-in now. */
  isActive(pluginId: string): boolean;
  /** Makes a change that agents must hear of, and names those that hear of it only after their turn. */
  changeEnvironment(change: () => void): Promise<{ busy: string[] }>;
  /** Those that conversations have been set to, of providers whose ids begin so. */
  chosenModels(idPrefix: string): string[];
  /** Pages show another list now. */
  onChanged(pluginId: string): void;
  log: Log;
}

interface StoredSnapshot {
  /** Whose services these are. */
  ownerKey?: string;
  fetchedAt?: number;
  lastError?: { messageKey: string };
  partialScopes?: { incomplete: number; total: number };
  services: FoundModelService[];
  /** Services that the user has switched off. */
  blacklist: string[];
  /** Names of services that could be used once. */
  gone: Record<string, string>;
}

interface Listing {
  /** It was begun for somebody who has signed out or in since. */
  isOutdated: boolean;
  answer: Promise<PluginModelChange>;
}

const NOTHING: StoredSnapshot = { services: [], blacklist: [], gone: {} };

export type ModelSnapshots = ReturnType<typeof createModelSnapshots>;

export function createModelSnapshots({
  plugins,
  orvekDir,
  isActive,
  changeEnvironment,
  chosenModels,
  onChanged,
  log,
}: ModelSnapshotsOptions) {
  const { pluginModelsFile } = orvekPaths(orvekDir);
  /** Nobody else writes these files, and every prompt asks for them. */
  const known = new Map<string, StoredSnapshot>();
  const listings = new Map<string, Listing>();
  const providing = plugins.filter(({ modelProvider }) => modelProvider).map(({ id }) => id);

  function read(id: string): StoredSnapshot {
    let snapshot = known.get(id);
    if (!snapshot) {
      snapshot = readStored(pluginModelsFile(id));
      known.set(id, snapshot);
    }
    return snapshot;
  }

  async function change(id: string, edit: (snapshot: StoredSnapshot) => StoredSnapshot) {
    const { busy } = await changeEnvironment(() => {
      const next = edit(read(id));
      writeOwnedFile(pluginModelsFile(id), JSON.stringify(next));
      known.set(id, next);
    });
    onChanged(id);
    return { ...toPluginModelSnapshotView(id, read(id)), busyAgents: busy };
  }

  function refresh(id: string): Promise<PluginModelChange> {
    const underWay = listings.get(id);
    if (underWay) return underWay.answer;
    const listing: Listing = { isOutdated: false, answer: runRefresh(id, () => listing.isOutdated) };
    listings.set(id, listing);
    const end = () => {
      if (listings.get(id) === listing) listings.delete(id);
    };
    listing.answer.then(end, end);
    return listing.answer;
  }

  function outdate(id: string): void {
    const underWay = listings.get(id);
    if (underWay) underWay.isOutdated = true;
    listings.delete(id);
  }

  async function runRefresh(id: string, isOutdated: () => boolean): Promise<PluginModelChange> {
    const provider = plugins.find((plugin) => plugin.id === id)?.modelProvider;
    const warn = (message: string, detail?: unknown) => log.warn({ plugin: id, detail }, message);
    const found = await provider?.listModels({ orvekDir, warn });
    if (!found || isOutdated()) return { ...toPluginModelSnapshotView(id, read(id)), busyAgents: [] };
    return change(id, (snapshot) => withListing(snapshot, found, Date.now()));
  }

  return {
    of: (id: string): PluginModels => ({
      read: () => toPluginModelSnapshotView(id, read(id)),
      refresh: () => refresh(id),
      refreshForNewUser() {
        outdate(id);
        return refresh(id);
      },
      setEnabled: (serviceId, enabled) =>
        change(id, (snapshot) => {
          const others = snapshot.blacklist.filter((one) => one !== serviceId);
          return { ...snapshot, blacklist: enabled ? others : [...others, serviceId] };
        }),
      async purge() {
        outdate(id);
        await change(id, ({ blacklist, services, gone }) => ({
          ...NOTHING,
          blacklist,
          gone: withNames(gone, services),
        }));
      },
    }),

    /** As agents get them, beside the user's own. */
    providers: (): ModelProvider[] =>
      providing.filter(isActive).flatMap((pluginId) => {
        const { services, blacklist } = read(pluginId);
        return services
          .filter((service) => isUsable(service) && !blacklist.includes(service.id))
          .map(({ id, name, baseUrl, apiKey, protocol, models }) => ({
            id: providerId(pluginId, id),
            name,
            baseUrl,
            apiKey,
            protocol,
            models,
            pluginId,
          }));
      }),

    /** Models that conversations use and that aren't there any more. */
    staleModels(): StaleModel[] {
      const present = new Map(this.providers().map(({ id, models = [] }) => [id, models]));
      return providing.flatMap((pluginId) => {
        const { services, gone, ownerKey } = read(pluginId);
        const names = withNames(gone, services);
        return chosenModels(providerId(pluginId, "")).flatMap((chosen) => {
          const serviceId = Object.keys(names).find((id) =>
            chosen.startsWith(`${providerId(pluginId, id)}/`),
          );
          if (!serviceId) return [];
          const provider = providerId(pluginId, serviceId);
          const model = chosen.slice(provider.length + 1);
          if (present.get(provider)?.includes(model)) return [];
          const reason = ownerKey ? "unavailable" : "unauthorized";
          const service = services.find(({ id }) => id === serviceId);
          return {
            providerId: provider,
            model,
            name: names[serviceId] ?? serviceId,
            pluginId,
            reasonKey: service?.reasonKey ?? `pluginModels.reason.${reason}`,
          };
        });
      });
    },
  };
}

const providerId = (pluginId: string, serviceId: string) => `${pluginId}.${serviceId}`;

function isUsable({ status, baseUrl, models }: FoundModelService): boolean {
  return status === "available" && baseUrl !== "" && models.length > 0;
}

function withNames(gone: Record<string, string>, services: FoundModelService[]): Record<string, string> {
  return { ...gone, ...Object.fromEntries(services.filter(isUsable).map(({ id, name }) => [id, name])) };
}

/** What the listing says replaces what was known, as far as it has seen everything. */
function withListing(old: StoredSnapshot, listing: PluginModelListing, now: number): StoredSnapshot {
  const { ownerKey } = listing;
  const { blacklist } = old;
  const before = old.ownerKey === ownerKey ? old : NOTHING;
  const gone = withNames(old.gone, old.services);
  if (listing.status === "failed")
    return { ...before, ownerKey, blacklist, gone, lastError: { messageKey: listing.errorKey } };
  if (listing.status === "unsupported") {
    const lastError = { messageKey: listing.reasonKey };
    return { services: [], blacklist, gone, fetchedAt: now, lastError, ...(ownerKey && { ownerKey }) };
  }
  const { scopes, services } = listing;
  const unseen = scopes.filter(({ complete }) => !complete).map(({ id }) => id);
  const isNew = (id: string) => services.some((service) => service.id === id);
  const kept = before.services.filter(({ id, scopeId }) => unseen.includes(scopeId) && !isNew(id));
  return {
    ownerKey,
    fetchedAt: now,
    ...(unseen.length > 0 && { partialScopes: { incomplete: unseen.length, total: scopes.length } }),
    services: [...services, ...kept],
    blacklist,
    gone,
  };
}

export function toPluginModelSnapshotView(
  pluginId: string,
  { fetchedAt, lastError, partialScopes, services, blacklist }: StoredSnapshot,
): PluginModelSnapshot {
  return {
    pluginId,
    ...(fetchedAt && { fetchedAt }),
    ...(lastError && { lastError }),
    ...(partialScopes && { partialScopes }),
    services: services.map(({ apiKey: _, protocol: __, ...service }) => ({
      ...service,
      enabled: !blacklist.includes(service.id),
    })),
  };
}

/** A damaged file costs a refresh, no more. */
function readStored(file: string): StoredSnapshot {
  try {
    return { ...NOTHING, ...JSON.parse(readFileSync(file, "utf8")) };
  } catch {
    return NOTHING;
  }
}
