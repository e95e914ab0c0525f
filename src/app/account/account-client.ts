/*
 * Offers the service's account endpoints as functions without arguments, each of which sends one
 * request and resolves to the account state in the answer.
 */
import type { AccountState } from "#service-api/account.ts";
import { joinUrl } from "#service-client/client/service-address.ts";

export const ACCOUNT_PATHS = {
  state: "/api/account/state",
  loginStart: "/api/account/login/start",
  loginCancel: "/api/account/login/cancel",
  logout: "/api/account/logout",
  retry: "/api/account/retry",
} as const;

export type AccountClient = ReturnType<typeof createAccountClient>;

/** Asks the background service who uses the program, and tells it to change that. */
export function createAccountClient(baseUrl = "") {
  // Builds the function and sends nothing until that is called.
  const call = (method: "GET" | "POST", path: string) => async (): Promise<AccountState> => {
    const response = await fetch(joinUrl(baseUrl, path), { method });
    // fetch doesn't reject on an HTTP error, so a 503 is made to throw "GET /api/account/state
    // failed: 503".
    if (!response.ok) throw new Error(`${method} ${path} failed: ${response.status}`);
    return response.json();
  };
  return {
    getState: call("GET", ACCOUNT_PATHS.state),
    startLogin: call("POST", ACCOUNT_PATHS.loginStart),
    cancelLogin: call("POST", ACCOUNT_PATHS.loginCancel),
    logout: call("POST", ACCOUNT_PATHS.logout),
    retry: call("POST", ACCOUNT_PATHS.retry),
  };
}
