/**
 * Tells how far the user's sign-in has come; only the status is certain, the details are optional.
 */
export type AccountStatus =
  "local" | "authenticated" | "restoring" | "waiting_browser" | "unavailable" | "access_denied";

export interface AccountState {
  status: AccountStatus;
  lastError?: "denied" | "expired" | "protocol" | "network" | "unsupported" | "config";
  login?: { verificationUri: string };
  user?: { displayName: string };
  accessReason?: string;
}
