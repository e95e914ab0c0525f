/*
 * Learns which service actions a private backend offers and answers questions about them. `load`
 * prefers a young enough cache file, otherwise asks the backend, and falls back to the old record,
 * marked stale, when asking fails. Cached and fetched results pass the same shape check before
 * they become a snapshot with its capabilities. A client has to be bound to its discovery first;
 * `loadPrivateDiscovery` looks it up by that client object.
 */
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { writeOwnedFile } from "#harness/owned-file.ts";
import { privateV2OperationKey } from "#vantrel-sdk/operations/private.ts";
import { codeOf, VantrelError } from "../core/errors.ts";
import type { HttpCall } from "../core/http.ts";
import { isRecord, withoutTrailingSlashes } from "../core/values.ts";

export const DEFAULT_DISCOVERY_TTL_MILLISECONDS = 86_400_000;

interface DiscoveryResult {
  Version: string;
  Services: { Name: string; Path: string; Description: string; Actions: { Name: string }[] }[];
}

/**
 * These names are the file's format: a record that lacks the required ones counts as no cache.
 */
interface DiscoveryCacheRecord {
  backend_base_url: string;
  etag: string | null;
  cached_at: string;
  result: DiscoveryResult;
}

export interface DiscoverySnapshot {
  capabilities: PrivateCapabilities;
  etag: string | null;
  /**
   * Also renewed when the backend answers that nothing has changed.
   */
  fetchedAt: string;
  result: DiscoveryResult;
  /** The backend couldn't be asked; this is what it said last. */
  stale: boolean;
  version: string;
}

/** What a private backend offers, by service and action. */
export class PrivateCapabilities {
  readonly version: string;
  readonly stale: boolean;
  /**
   * One string for each service and action, built by the same function that `has` uses, so that
   * both sides always match.
   */
  readonly #keys: ReadonlySet<string>;

  constructor({ Version, Services }: DiscoveryResult, stale: boolean) {
    this.version = Version;
    this.stale = stale;
    this.#keys = new Set(
      Services.flatMap(({ Name: service, Actions }) =>
        Actions.map(({ Name: action }) => privateV2OperationKey({ service, action })),
      ),
    );
  }

  has(service: string, action: string): boolean {
    return this.#keys.has(privateV2OperationKey({ service, action }));
  }

  require(service: string, action: string): void {
    if (this.has(service, action)) return;
    // Tells the reader of the error whether the refusal rests on an old record.
    const { version, stale } = this;
    throw new VantrelError("CAPABILITY_NOT_DISCOVERED", `Private Backend 未公开 ${service}.${action}`, {
      details: { service, action, version, stale },
    });
  }
}

/** Asks a backend what it offers, and remembers it for a day in a file that the platform's other programs share. */
export class PrivateDiscoveryClient {
  readonly #backendBaseUrl: string;
  readonly #fetch: HttpCall;
  readonly #path: string;

  constructor(backendBaseUrl: string, fetch: HttpCall, path?: string) {
    // Trimmed so that an address with a final slash and one without share the same cache record.
    this.#backendBaseUrl = withoutTrailingSlashes(backendBaseUrl);
    this.#fetch = fetch;
    this.#path = path ?? defaultPrivateDiscoveryCachePath(backendBaseUrl);
  }

  async load({
    force = false,
    ttlMilliseconds = DEFAULT_DISCOVERY_TTL_MILLISECONDS,
  } = {}): Promise<DiscoverySnapshot> {
    // Read even when `force` is set, since the record still supplies the etag and the fallback.
    const cached = await this.#loadMatchingCache();
    // With the default limit, a record one hour old (3,600,000 ms) is returned without a request.
    // An unreadable date gives NaN, which fails the comparison and so counts as expired.
    if (!force && cached && Date.now() - Date.parse(cached.cached_at) < ttlMilliseconds)
      return snapshotOf(cached, false);
    try {
      const record = await this.#ask(cached);
      writeOwnedFile(this.#path, `${JSON.stringify(record, null, 2)}\n`);
      return snapshotOf(record, false);
    } catch (cause) {
      // Age doesn't matter here: any matching record is better than none, and `stale` marks it.
      if (cached) return snapshotOf(cached, true);
      throw new VantrelError("DISCOVERY_UNAVAILABLE", "无法获取 Private Backend Discovery", { cause });
    }
  }

  async #ask(cached: DiscoveryCacheRecord | undefined): Promise<DiscoveryCacheRecord> {
    // The etag is stored without quotes, so they are put back for the header.
    const response = await this.#fetch(`${this.#backendBaseUrl}/discovery`, {
      headers: { Accept: "application/json", ...(cached?.etag && { "If-None-Match": `"${cached.etag}"` }) },
    });
    const now = new Date().toISOString();
    // A 304 has no body, so the old result is kept; the new time starts its lifetime again.
    if (response.status === 304 && cached) return { ...cached, cached_at: now };
    if (!response.ok) {
      // Releases the unread body, so that it doesn't hold the connection.
      await response.body?.cancel();
      throw new Error(`Discovery HTTP ${response.status}`);
    }
    return {
      backend_base_url: this.#backendBaseUrl,
      etag: trimEtag(response.headers.get("etag")),
      cached_at: now,
      result: parseDiscoveryEnvelope(await response.json()),
    };
  }

  /**
   * Gives undefined for a file that is absent, isn't JSON, has the wrong shape or belongs to
   * another backend. Other read errors, such as denied permission, are thrown.
   */
  async #loadMatchingCache(): Promise<DiscoveryCacheRecord | undefined> {
    let content: unknown;
    try {
      content = JSON.parse(readFileSync(this.#path, "utf8"));
    } catch (error) {
      if (error instanceof SyntaxError || codeOf(error) === "ENOENT") return undefined;
      throw error;
    }
    if (!isRecord(content)) return undefined;
    const { backend_base_url: address, etag, cached_at: cachedAt, result } = content;
    if (typeof address !== "string" || typeof cachedAt !== "string" || !isDiscoveryResult(result))
      return undefined;
    // The path can be passed in, and the default one holds only part of a hash, so the file name
    // alone doesn't prove which backend the record is for.
    if (withoutTrailingSlashes(address) !== this.#backendBaseUrl) return undefined;
    return {
      backend_base_url: this.#backendBaseUrl,
      etag: typeof etag === "string" ? etag : null,
      cached_at: cachedAt,
      result,
    };
  }
}

export function defaultPrivateDiscoveryCachePath(backendBaseUrl: string): string {
  // Trims like the constructor does, or one backend would get two files. Twelve hex digits are 48
  // bits of the hash.
  const hash = createHash("sha256").update(withoutTrailingSlashes(backendBaseUrl)).digest("hex");
  return join(homedir(), ".vantrel", "cache", `private-discovery-${hash.slice(0, 12)}.json`);
}

/** Ends with the client that it belongs to. */
const bound = new WeakMap<object, PrivateDiscoveryClient>();

/**
 * Binding the same client again replaces its earlier discovery.
 */
export function bindPrivateDiscovery(client: object, discovery: PrivateDiscoveryClient): void {
  bound.set(client, discovery);
}

export async function loadPrivateDiscovery(
  client: object,
  options?: { force?: boolean; ttlMilliseconds?: number },
): Promise<DiscoverySnapshot> {
  const discovery = bound.get(client);
  if (!discovery) throw new VantrelError("CONFIGURATION_ERROR", "Private Client 的 Discovery 尚未初始化");
  return discovery.load(options);
}

function snapshotOf({ etag, cached_at: fetchedAt, result }: DiscoveryCacheRecord, stale: boolean) {
  const capabilities = new PrivateCapabilities(result, stale);
  return { capabilities, etag, fetchedAt, result, stale, version: result.Version };
}

/**
 * Both errors are thrown inside the `try` of `load`, so a malformed answer is treated like an
 * unreachable backend.
 */
function parseDiscoveryEnvelope(body: unknown): DiscoveryResult {
  if (!isRecord(body)) throw new Error("Discovery response is not an object");
  const { ResponseMetadata: metadata, Result: result } = body;
  const isRight = isRecord(metadata) && metadata.Action === "DescribeCommandTree" && !metadata.Error;
  if (!isRight || !isDiscoveryResult(result)) throw new Error("Invalid Discovery response envelope");
  return result;
}

/**
 * One bad action rejects the whole result, while an empty service list passes. `Parameters` may be
 * absent or null, but `Response` may only be absent or an array.
 */
function isDiscoveryResult(value: unknown): value is DiscoveryResult {
  const areAll = (list: unknown, fits: (item: Record<string, unknown>) => boolean) =>
    Array.isArray(list) && list.every((item) => isRecord(item) && fits(item));
  const hasTexts = (record: Record<string, unknown>, ...names: string[]) =>
    names.every((name) => typeof record[name] === "string");
  return (
    isRecord(value) &&
    hasTexts(value, "Version") &&
    areAll(
      value.Services,
      (service) =>
        hasTexts(service, "Name", "Path", "Description") &&
        areAll(
          service.Actions,
          (action) =>
            hasTexts(action, "Name", "Description") &&
            (action.Parameters == null || Array.isArray(action.Parameters)) &&
            (action.Response === undefined || Array.isArray(action.Response)),
        ),
    )
  );
}

/**
 * Turns W/"abc" into abc. A missing header and an empty tag both give null.
 */
function trimEtag(header: string | null): string | null {
  return header?.replace(/^W\//, "").replace(/^"|"$/g, "") || null;
}
