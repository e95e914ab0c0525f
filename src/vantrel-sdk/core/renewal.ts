import { setTimeout as sleep } from "node:timers/promises";
import {
  type CredentialProvider,
  EDITION_NAMES,
  isAccessTokenExpired,
  isRefreshTokenExpired,
  markEnded,
  StoredCredentialProvider,
  type StoredCredentials,
} from "./credentials.ts";
import { codeOf, VantrelApiError, VantrelError } from "./errors.ts";
import type { SignIn } from "./sign-in.ts";
import { LOCK_TIMEOUT_MILLISECONDS, STALE_LOCK_MILLISECONDS } from "./state-file.ts";
import { inheritOwner } from "./token-owner.ts";

/** By credential file: whoever meets a refused token waits for the renewal that is already on its way. */
const underWay = new Map<unknown, Promise<StoredCredentials>>();

/** Others tell of a platform that is out of order. */
const REFUSALS = [400, 401, 403];

/** How long another program may take to write down the tokens that it was given in our place. */
const OTHER_PROGRAM_MS = 2000;
const LOOK_AGAIN_MS = 50;

/**
 * The one place where tokens are renewed. The platform may take each refresh token only once, so a second renewal at the
 * same time would sign the user out.
 */
export async function renewCredentials(
  provider: CredentialProvider,
  refusedToken: string,
  signIn: SignIn,
): Promise<StoredCredentials> {
  const key = provider instanceof StoredCredentialProvider ? provider.store.path : provider;
  for (;;) {
    let renewal = underWay.get(key);
    if (!renewal) {
      renewal = renew(provider, refusedToken, signIn).finally(() => underWay.delete(key));
      underWay.set(key, renewal);
    }
    const record = await renewal;
    // One that had begun earlier may have brought the very token that is refused by now.
    if (record.access_token !== refusedToken) return record;
  }
}

async function renew(
  provider: CredentialProvider,
  refusedToken: string,
  signIn: SignIn,
): Promise<StoredCredentials> {
  const current = await provider.get();
  if (current.access_token !== refusedToken) return current;
  try {
    const renewed = await signIn.refresh({
      get: async () => current,
      save: (record) => saveAtAnyRate(provider, record),
    });
    inheritOwner(refusedToken, renewed.access_token);
    return renewed;
  } catch (error) {
    const status = error instanceof VantrelApiError ? error.statusCode : undefined;
    const fromOthers = status !== undefined && (await changedRecord(provider, refusedToken));
    if (fromOthers) return fromOthers;
    if (status !== undefined && REFUSALS.includes(status)) markEnded(current);
    throw error;
  }
}

/** The old refresh token is spent: giving up on a lock that a dead program has left would end the sign-in. */
async function saveAtAnyRate(provider: CredentialProvider, record: StoredCredentials): Promise<void> {
  const deadline = Date.now() + STALE_LOCK_MILLISECONDS + LOCK_TIMEOUT_MILLISECONDS;
  for (;;) {
    try {
      return await provider.save(record);
    } catch (error) {
      if (codeOf(error) !== "CONFIGURATION_ERROR" || Date.now() > deadline) throw error;
    }
  }
}

async function changedRecord(
  provider: CredentialProvider,
  refusedToken: string,
): Promise<StoredCredentials | undefined> {
  const deadline = Date.now() + OTHER_PROGRAM_MS;
  do {
    const record = await provider.get();
    if (record.access_token !== refusedToken) return record;
    await sleep(LOOK_AGAIN_MS);
  } while (Date.now() < deadline);
  return undefined;
}

/** The record to connect with: of the right edition, and with an access token that hasn't run out. */
export async function usableCredentials(
  credentials: StoredCredentials,
  provider: CredentialProvider,
  signIn: SignIn,
): Promise<StoredCredentials> {
  const name = EDITION_NAMES[signIn.edition];
  if (credentials.edition !== signIn.edition)
    throw new VantrelError("CONFIGURATION_ERROR", `${name} Client 不能使用 ${credentials.edition} 凭证`);
  if (!isAccessTokenExpired(credentials)) return credentials;
  if (isRefreshTokenExpired(credentials))
    throw new VantrelError("RELOGIN_REQUIRED", `${name} 登录凭证已过期，请重新登录`);
  return renewCredentials(provider, credentials.access_token, signIn);
}
