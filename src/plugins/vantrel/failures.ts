import { ServiceFailure } from "#harness-contract/failures.ts";
import { codeOf, messageOf, VantrelError } from "#vantrel-sdk/core/errors.ts";

export const NETWORK_UNREACHABLE_CAUSE_CODES: readonly unknown[] = [
  "ENOTFOUND",
  "EAI_AGAIN",
  "ECONNREFUSED",
  "ECONNRESET",
  "ETIMEDOUT",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "EPIPE",
  "UND_ERR_CONNECT_TIMEOUT",
  "UND_ERR_SOCKET",
];
const MAX_CAUSE_DEPTH = 4;

/** Whether nobody answered, which the user's network or VPN may explain. */
export function isVantrelNetworkUnreachable(error: unknown, depth = 0): boolean {
  if (!(error instanceof Error) || depth > MAX_CAUSE_DEPTH) return false;
  if (NETWORK_UNREACHABLE_CAUSE_CODES.includes(codeOf(error))) return true;
  return isVantrelNetworkUnreachable(error.cause, depth + 1);
}

/** What the pages are told when the platform or its sign-in has failed. */
export function platformFailure(cause: unknown): ServiceFailure {
  if (isVantrelNetworkUnreachable(cause))
    return new ServiceFailure(502, "无法连接岚序平台", { code: "NETWORK_UNREACHABLE", cause });
  const code = (cause instanceof VantrelError && cause.code) || "UPSTREAM_ERROR";
  return new ServiceFailure(502, "岚序服务调用失败", { code, values: { words: messageOf(cause) }, cause });
}

/** Nobody is signed in, or the platform takes neither the token nor its renewal. */
export class NotAuthorized extends Error {
  override name = "NotAuthorized";
}

/** Nothing is wrong but that the user has to sign in. */
export function isSignInMissing(error: unknown): boolean {
  return ["AUTHENTICATION_REQUIRED", "RELOGIN_REQUIRED"].includes(codeOf(error) ?? "");
}
