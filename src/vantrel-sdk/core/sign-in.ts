/*
 * Builds the sign-in of an edition from a `post` function that knows how to reach it. Password and
 * device sign-in each trade something for a token answer, which becomes a credentials record that
 * the caller has to store. The device way takes two steps: ask for an authorization, then exchange
 * its device code until the user has confirmed. Refreshing instead reads the old record from a
 * provider and saves the new one there before returning it.
 */
import {
  type CredentialProvider,
  credentialsFromToken,
  EDITION_NAMES,
  type StoredCredentials,
  type TokenAnswer,
  type VantrelEdition,
} from "./credentials.ts";
import { VantrelApiError, VantrelError } from "./errors.ts";
import { isHttpAddress } from "./values.ts";

export const DEVICE_CODE_GRANT_TYPE = "urn:ietf:params:oauth:grant-type:device_code";
export const DEFAULT_DEVICE_SCOPE = "openid profile email";
const SHORTEST_INTERVAL_SECONDS = 5;

export interface DeviceAuthorization {
  deviceCode: string;
  /** What the user confirms in the browser. */
  userCode: string;
  verificationUri: string;
  expiresIn: number;
  /** Seconds between two exchanges. */
  interval: number;
}

interface DeviceCodeAnswer {
  device_code: string;
  user_code: string;
  verification_uri: string;
  verification_uri_complete?: string;
  expires_in: number;
  interval?: number;
}

export interface PasswordSignIn {
  backendBaseUrl: string;
  username: string;
  password: string;
  verifySsl?: boolean;
}

export interface SignIn {
  edition: VantrelEdition;
  /** Stores nothing, like the other exchanges; only `refresh` does. */
  loginWithPassword(options: PasswordSignIn): Promise<StoredCredentials>;
  requestDeviceAuthorization(backendBaseUrl: string, verifySsl?: boolean): Promise<DeviceAuthorization>;
  /** Fails with "authorization_pending" in the error until the user has confirmed. */
  exchangeDeviceCode(
    backendBaseUrl: string,
    deviceCode: string,
    verifySsl?: boolean,
  ): Promise<StoredCredentials>;
  refresh(provider: CredentialProvider): Promise<StoredCredentials>;
}

/** The sign-in of one edition; the editions differ in the addresses and in how an answer is wrapped. */
export function createSignIn({
  edition,
  post,
  keepsOldRefreshToken,
}: {
  edition: VantrelEdition;
  /**
   * Must resolve to the bare answer, with any wrapping removed: the methods below read fields such
   * as `device_code` straight from it. Password and device code share the "token" exchange and
   * differ in `grant_type`.
   */
  post(
    backendBaseUrl: string,
    exchange: "token" | "deviceCode" | "refresh",
    body: Record<string, string>,
    verifySsl: boolean,
  ): Promise<unknown>;
  /** Where an answer without a new refresh token leaves the old one in force. */
  keepsOldRefreshToken: boolean;
}): SignIn {
  return {
    edition,

    async loginWithPassword({ backendBaseUrl, username, password, verifySsl = true }) {
      const body = { grant_type: "password", username, password };
      const token = (await post(backendBaseUrl, "token", body, verifySsl)) as TokenAnswer;
      return credentialsFromToken({ edition, backendBaseUrl, token, username, verifySsl });
    },

    async requestDeviceAuthorization(backendBaseUrl, verifySsl = true) {
      const body = { scope: DEFAULT_DEVICE_SCOPE };
      const answer = (await post(backendBaseUrl, "deviceCode", body, verifySsl)) as DeviceCodeAnswer;
      // The complete address is preferred where the platform sends one; either way the check below
      // applies to the one that is handed out.
      const verificationUri = answer.verification_uri_complete ?? answer.verification_uri;
      // Pages open it, and whoever answers for the platform could let it run a script there.
      if (!isHttpAddress(verificationUri))
        throw new VantrelApiError("岚序返回的授权地址不是有效的 http/https 地址", {
          details: { verification_uri: verificationUri },
        });
      // The interval never falls below 5 seconds: an answer of 2 gives 5, 10 stays 10, and a
      // missing one counts as 0 and gives 5.
      return {
        deviceCode: answer.device_code,
        userCode: answer.user_code,
        verificationUri,
        expiresIn: answer.expires_in,
        interval: Math.max(SHORTEST_INTERVAL_SECONDS, answer.interval ?? 0),
      };
    },

    async exchangeDeviceCode(backendBaseUrl, deviceCode, verifySsl = true) {
      const body = { grant_type: DEVICE_CODE_GRANT_TYPE, device_code: deviceCode };
      const token = (await post(backendBaseUrl, "token", body, verifySsl)) as TokenAnswer;
      return credentialsFromToken({ edition, backendBaseUrl, token, verifySsl });
    },

    // Does nothing against two refreshes at once; `renewCredentials` sees to that and passes a
    // provider of its own, whose `get` returns the record it has already compared.
    async refresh(provider) {
      const old = await provider.get();
      // Checked before any request, so a record of another edition never sends its refresh token
      // to this one's address.
      if (old.edition !== edition || !old.refresh_token) {
        throw new VantrelError("RELOGIN_REQUIRED", `${EDITION_NAMES[edition]} 登录凭证无法刷新，请重新登录`);
      }
      // Address, certificate setting and username carry over from the old record, as the refresh
      // answer isn't asked for them.
      const { backend_base_url: backendBaseUrl, verify_ssl: verifySsl, username } = old;
      const body = { refresh_token: old.refresh_token };
      const token = (await post(backendBaseUrl, "refresh", body, verifySsl)) as TokenAnswer;
      const renewed = credentialsFromToken({ edition, backendBaseUrl, token, username, verifySsl });
      // Token and expiry move together, so that the kept token isn't paired with another one's
      // end. Without `keepsOldRefreshToken`, the record stays as the answer made it.
      if (keepsOldRefreshToken && !token.refresh_token) {
        renewed.refresh_token = old.refresh_token;
        renewed.refresh_expires_at = old.refresh_expires_at;
      }
      // A failed save fails the whole refresh, although the platform has already answered with new
      // tokens; that is why `renewCredentials` passes a `save` that keeps trying while the lock is
      // taken.
      await provider.save(renewed);
      return renewed;
    },
  };
}
