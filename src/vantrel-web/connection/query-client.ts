import { QueryClient } from "@tanstack/react-query";
import { clearUnauthorized } from "./unauthorized.ts";

/** Of all the platform's screens. What the platform refuses isn't asked again by itself. */
export const vantrelQueryClient = new QueryClient({
  defaultOptions: { queries: { retry: false, networkMode: "always" }, mutations: { networkMode: "always" } },
});

export function installStatusKey(baseUrl: string) {
  return ["vantrel", "install-status", baseUrl] as const;
}

/** After a sign-in: everything is asked again, in the new user's name. */
export function resetAllPlatformQueries(baseUrl: string): void {
  clearUnauthorized(baseUrl);
  void vantrelQueryClient.resetQueries();
}

/** After a sign-out: what is on the screen learns it from the status, without asking the platform in nobody's name. */
export function resetPlatformQueriesAfterLogout(baseUrl: string): void {
  clearUnauthorized(baseUrl);
  void vantrelQueryClient.resetQueries({ type: "inactive" });
  void vantrelQueryClient.resetQueries({ queryKey: installStatusKey(baseUrl), exact: true });
}
