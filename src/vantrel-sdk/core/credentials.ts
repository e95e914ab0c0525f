/*
 * Defines the record of one sign-in, the rules for when it expires and the store that keeps it in
 * a file. credentialsFromToken makes a record from a token answer by turning lifetimes into dates,
 * and normalizeCredentials makes one from whatever the file holds. StoredCredentialProvider sits
 * on top of the store and turns a missing sign-in into an error. The tokens marked as ended live
 * only in this process's memory, and there they overrule the dates in both expiry checks.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { VantrelError } from "./errors.ts";
import { AtomicJsonFile } from "./state-file.ts";
import { isRecord, withoutTrailingSlashes } from "./values.ts";

export type VantrelEdition = "cloud" | "private";

export const EDITION_NAMES = { cloud: "Cloud", private: "Private" } as const;

export const CREDENTIAL_SCHEMA_VERSION = 2;

/** One signed-in user, in the form that the platform's other programs share. */
export interface StoredCredentials {
  schema_version: typeof CREDENTIAL_SCHEMA_VERSION;
  edition: VantrelEdition;
  backend_base_url: string;
  access_token: string;
  /** Null after a sign-in by device code. */
  username: string | null;
  refresh_token: string | null;
  token_type: string;
  /** Null: never. */
  expires_at: string | null;
  refresh_expires_at: string | null;
  verify_ssl: boolean;
}

export interface TokenAnswer {
  access_token: string;
  refresh_token?: string | null;
  token_type?: string | null;
  /**
   * Both lifetimes are `unknown` because addSeconds does the checking: whatever isn't a finite
   * number means no expiry date.
   */
  expires_in?: unknown;
  refresh_expires_in?: unknown;
}

export function isVantrelEdition(value: unknown): value is VantrelEdition {
  return value === "cloud" || value === "private";
}

export function defaultCredentialsPath(): string {
  return join(homedir(), ".vantrel", "config.json");
}

export function credentialsFromToken({
  edition,
  backendBaseUrl,
  token,
  username = null,
  verifySsl = true,
  now = new Date(),
}: {
  edition: VantrelEdition;
  backendBaseUrl: string;
  token: TokenAnswer;
  username?: string | null;
  verifySsl?: boolean;
  now?: Date;
}): StoredCredentials {
  // Both dates are counted from the same `now`, so the caller should take it close to the moment
  // of the answer.
  return {
    schema_version: CREDENTIAL_SCHEMA_VERSION,
    edition,
    backend_base_url: withoutTrailingSlashes(backendBaseUrl),
    access_token: token.access_token,
    username,
    refresh_token: token.refresh_token ?? null,
    token_type: token.token_type ?? "Bearer",
    expires_at: addSeconds(now, token.expires_in),
    refresh_expires_at: addSeconds(now, token.refresh_expires_in),
    verify_ssl: verifySsl,
  };
}

/**
 * Undefined means that there is no usable record: the value is no object, or its address or access
 * token is no text. Gaps elsewhere are filled and don't void the sign-in.
 */
export function normalizeCredentials(value: unknown): StoredCredentials | undefined {
  if (!isRecord(value)) return undefined;
  const { backend_base_url: address, access_token: token } = value;
  if (typeof address !== "string" || typeof token !== "string") return undefined;
  // Wrong types and empty text both become null, so later code meets just one form of absence.
  const textOrNull = (name: string) => {
    const text = value[name];
    return typeof text === "string" && text ? text : null;
  };
  // An unknown edition counts as cloud. Certificate checks are off only for a literal false; a
  // missing value or the text "false" leaves them on.
  return {
    schema_version: CREDENTIAL_SCHEMA_VERSION,
    edition: isVantrelEdition(value.edition) ? value.edition : "cloud",
    backend_base_url: withoutTrailingSlashes(address),
    access_token: token,
    username: textOrNull("username"),
    refresh_token: textOrNull("refresh_token"),
    token_type: textOrNull("token_type") ?? "Bearer",
    expires_at: textOrNull("expires_at"),
    refresh_expires_at: textOrNull("refresh_expires_at"),
    verify_ssl: value.verify_ssl !== false,
  };
}

export function sameCredentials(first: StoredCredentials | undefined, second: StoredCredentials): boolean {
  const names = Object.keys(second) as (keyof StoredCredentials)[];
  // Plain === is enough, as the fields hold only text, numbers, booleans and null. A single
  // differing field, such as a refreshed token, makes it another sign-in.
  return first !== undefined && names.every((name) => first[name] === second[name]);
}

/**
 * Turns a lifetime into an ISO date: 3600 seconds from 10:00:00Z gives 11:00:00.000Z on the same
 * day. Null stands for no known end, and isExpired reads it as never.
 */
export function addSeconds(time: Date, seconds: unknown): string | null {
  if (typeof seconds !== "number" || !Number.isFinite(seconds)) return null;
  return new Date(time.getTime() + seconds * 1000).toISOString();
}

export function isExpired(time: string | null | undefined, now: Date): boolean {
  if (!time) return false;
  const at = Date.parse(time);
  // A date that can't be parsed counts as expired, and so does the exact moment of expiry.
  return Number.isNaN(at) || at <= now.getTime();
}

/**
 * Access tokens of sign-ins that the platform has ended before their time. By their dates they would still serve, and the
 * next sign-in would take them over.
 */
const ended = new Set<string>();

/**
 * Goes by access token, so a later sign-in with another token isn't affected. The mark lasts until
 * the process ends and is not written to the file.
 */
export function markEnded({ access_token: token }: StoredCredentials): void {
  ended.add(token);
}

export function isAccessTokenExpired(credentials: StoredCredentials, now = new Date()): boolean {
  return ended.has(credentials.access_token) || isExpired(credentials.expires_at, now);
}

export function isRefreshTokenExpired(credentials: StoredCredentials, now = new Date()): boolean {
  const { access_token: token, refresh_token: refreshToken, refresh_expires_at: at } = credentials;
  // Without a refresh token there is nothing to renew with, whatever the date says. The ended set
  // is asked for the access token, because that is what markEnded puts in.
  return !refreshToken || ended.has(token) || isExpired(at, now);
}

/** Keeps nothing in memory: a sign-in made by another program counts from the next call on. */
export class CredentialStore {
  readonly #file: AtomicJsonFile;

  constructor(path = defaultCredentialsPath()) {
    this.#file = new AtomicJsonFile(path, "凭证文件");
  }

  get path(): string {
    return this.#file.path;
  }

  async load(): Promise<StoredCredentials | undefined> {
    // Content that parses but holds no usable record gives undefined; broken JSON throws instead.
    return normalizeCredentials(await this.#file.read());
  }

  /** For who signs in or only looks: a damaged file counts as none, and the next sign-in replaces it. */
  async loadIfReadable(): Promise<StoredCredentials | undefined> {
    try {
      return await this.load();
    } catch (error) {
      // Only broken JSON is forgiven. Other read failures still throw, so they aren't mistaken for
      // being signed out.
      if (error instanceof SyntaxError) return undefined;
      throw error;
    }
  }

  save(record: StoredCredentials): Promise<void> {
    return this.#file.write(record);
  }

  remove(): Promise<boolean> {
    return this.#file.remove();
  }

  /** Undoes a sign-in that came too late, and no other. */
  removeIfMatches(record: StoredCredentials): Promise<boolean> {
    // The file's content is normalized before comparing, so defaults filled in on reading don't
    // make the same sign-in look different.
    return this.#file.removeIf((value) => sameCredentials(normalizeCredentials(value), record));
  }

  /**
   * Holds the file's lock until the operation settles, for work whose steps must not be mixed with
   * those of another holder.
   */
  withLock<T>(operation: () => Promise<T>): Promise<T> {
    return this.#file.runWithLock(operation);
  }
}

/**
 * What a user of credentials relies on: get either yields a record or rejects, so there is no
 * undefined to handle.
 */
export interface CredentialProvider {
  get(): Promise<StoredCredentials>;
  save(record: StoredCredentials): Promise<void>;
}

export const NOT_SIGNED_IN = "尚未登录岚序，请先执行 vantrel login";

export class StoredCredentialProvider implements CredentialProvider {
  readonly store: CredentialStore;

  constructor(store: CredentialStore) {
    this.store = store;
  }

  async get(): Promise<StoredCredentials> {
    // Uses load and not loadIfReadable, so a damaged file shows up as its own error and isn't
    // reported as a missing sign-in.
    const record = await this.store.load();
    if (!record) throw new VantrelError("AUTHENTICATION_REQUIRED", NOT_SIGNED_IN);
    return record;
  }

  save(record: StoredCredentials): Promise<void> {
    return this.store.save(record);
  }
}
