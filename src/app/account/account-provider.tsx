/*
 * Keeps the account's state in the query cache under one key and hands it, with the calls that
 * change it, to the tree below through a context. The query loads the state and polls while the
 * service is in the middle of something; the actions write their answers into the same cache
 * entry, so readers see a result without another load. AccountUserProfile reads that context and
 * passes the name and a sign-out on to the sidebar, so it has to stand inside AccountProvider to
 * have a profile to give.
 */
import { useQuery, useQueryClient } from "@tanstack/react-query";
import { createContext, type ReactNode, use, useMemo } from "react";
import type { AccountState, AccountStatus } from "#service-api/account.ts";
import { useApiBase } from "../api-base.ts";
import { UserProfileProvider } from "../sidebar/user-profile.tsx";
import { type AccountClient, createAccountClient } from "./account-client.ts";

export interface AccountContextValue {
  /** Null before the first answer. */
  state: AccountState | null;
  loadFailed: boolean;
  reload(): void;
  /** Answers null after a failure, as the others say nothing about theirs: the last known state goes on showing. */
  startLogin(): Promise<AccountState | null>;
  cancelLogin(): Promise<AccountState | null>;
  logout(): Promise<AccountState | null>;
  retry(): Promise<AccountState | null>;
}

const ACCOUNT_QUERY_KEY = ["account"];
const ACCOUNT_POLL_INTERVAL_MS = 1000;
/** In these the service waits for something that it alone hears of. */
const ACCOUNT_POLLED_STATUSES: readonly AccountStatus[] = ["restoring", "waiting_browser"];

const AccountContext = createContext<AccountContextValue | undefined>(undefined);

/** Undefined where nobody asks for an account. */
export function useAccount(): AccountContextValue | undefined {
  return use(AccountContext);
}

export function AccountProvider({ api, children }: { api?: AccountClient; children: ReactNode }) {
  const { apiBaseUrl } = useApiBase();
  // A client that is handed in wins over one made from the address. Its methods are passed on as
  // bare functions below, so they must work without `this`.
  const client = useMemo(() => api ?? createAccountClient(apiBaseUrl), [api, apiBaseUrl]);
  const queryClient = useQueryClient();
  const { data, isSuccess, errorUpdateCount, refetch } = useQuery({
    queryKey: ACCOUNT_QUERY_KEY,
    queryFn: client.getState,
    retry: false,
    refetchOnWindowFocus: false,
    // Looked at anew after each result: "restoring" asks again in 1000 ms, while a settled status
    // or a failed load ends the polling.
    refetchInterval: ({ state }) =>
      state.status === "success" && state.data && ACCOUNT_POLLED_STATUSES.includes(state.data.status)
        ? ACCOUNT_POLL_INTERVAL_MS
        : false,
  });
  // The error count alone won't do, as a later success doesn't reset it. Without the count, a
  // first load still under way would pass for a failed one.
  const loadFailed = !isSuccess && errorUpdateCount > 0;

  const value = useMemo<AccountContextValue>(() => {
    // The cache is written only after the call has answered, so a call that throws leaves the old
    // state in place and gives null.
    const action = (call: () => Promise<AccountState>) => async () => {
      try {
        return queryClient.setQueryData<AccountState>(ACCOUNT_QUERY_KEY, await call()) ?? null;
      } catch {
        return null;
      }
    };
    return {
      state: data ?? null,
      loadFailed,
      reload: () => void refetch(),
      startLogin: action(client.startLogin),
      cancelLogin: action(client.cancelLogin),
      logout: action(client.logout),
      retry: action(client.retry),
    };
  }, [client, queryClient, data, loadFailed, refetch]);
  return <AccountContext value={value}>{children}</AccountContext>;
}

/** Tells the sidebar who is signed in. */
export function AccountUserProfile({ children }: { children: ReactNode }) {
  const account = useAccount();
  const displayName = account?.state?.user?.displayName;
  const logout = account?.logout;
  // Without a signed-in name, or outside the provider, the sidebar gets no profile at all rather
  // than a half-filled one.
  const profile = useMemo(
    () => (displayName && logout ? { user: { displayName }, signOut: () => void logout() } : undefined),
    [displayName, logout],
  );
  return <UserProfileProvider value={profile}>{children}</UserProfileProvider>;
}
