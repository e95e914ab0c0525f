import type { AccountState } from "#service-api/account.ts";

/** Who uses the program. An organisation's sign-in would be another implementation of this. */
export interface Account {
  state(): AccountState;
  startLogin(): Promise<AccountState>;
  cancelLogin(): Promise<AccountState>;
  logOut(): Promise<AccountState>;
  retry(): Promise<AccountState>;
}

/** Without an organisation's address nobody has to sign in. With one, saying so is all that this program can do. */
export function createLocalAccount(organisationUrl: () => string): Account {
  const state = (): AccountState => {
    const address = organisationUrl();
    if (!address) return { status: "local" };
    const isAddress = /^https?:$/.test(URL.parse(address)?.protocol ?? "");
    return { status: "unavailable", lastError: isAddress ? "unsupported" : "config" };
  };
  const unchanged = async () => state();
  return { state, startLogin: unchanged, cancelLogin: unchanged, logOut: unchanged, retry: unchanged };
}
