/*
 * Decides from the account state whether the pages or a screen in their place are drawn.
 * AccountGate checks in order for a missing account context, a failed load, a state not yet there
 * and an open status; whatever is left goes to a screen looked up by status. The screens act
 * through the functions of the account context, and signing in also opens the verification page in
 * a browser window. They keep no account state of their own, so a change of screen comes from a
 * new state in the context.
 */
import { LogIn } from "lucide-react";
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import type { AccountState, AccountStatus } from "#service-api/account.ts";
import { Button } from "#ui/button.tsx";
import { toast } from "#ui/toast.tsx";
import { showBootScreen } from "../boot/boot-screen.ts";
import { BrandLogo } from "../brand-logo.tsx";
import { type AccountContextValue, useAccount } from "./account-provider.tsx";

/**
 * With these statuses the pages show; any other leads to a screen.
 */
const ACCOUNT_OPEN_STATUSES: readonly AccountStatus[] = ["local", "authenticated"];

/** Lets the pages show once the service says that the user may work; until then a sign-in screen stands in their place. */
export function AccountGate({ children }: { children: ReactNode }) {
  const account = useAccount();
  // Without an account context there is nothing to gate, and the pages show at once.
  if (!account) return children;
  const { state, loadFailed } = account;
  // Tested before the state, so a failed load replaces the pages even if a state is present.
  if (loadFailed) {
    return (
      <AccountGateScreen>
        <ServiceUnreachable onRetry={account.reload} />
      </AccountGateScreen>
    );
  }
  // The page has just begun, and goes on looking so until the first answer.
  if (!state) return <div ref={showBootScreen} />;
  if (ACCOUNT_OPEN_STATUSES.includes(state.status)) return children;
  // A status without an entry in SCREENS gets the sign-in screen, so a newly added status ends up
  // there until it is given its own.
  const Screen = SCREENS[state.status] ?? SignedOut;
  return (
    <AccountGateScreen>
      <Screen state={state} account={account} />
    </AccountGateScreen>
  );
}

/**
 * The shared frame of the screens: logo and title above, the given content below, centred in the
 * full height.
 */
export function AccountGateScreen({ children }: { children: ReactNode }) {
  const { t } = useTranslation("web");
  return (
    <main className="relative flex h-full flex-col items-center justify-center overflow-y-auto bg-background p-6 text-center">
      {/* The window has no title bar of its own to move it by. */}
      <div aria-hidden className="absolute inset-x-0 top-0 h-12 [app-region:drag]" />
      <BrandLogo className="size-24" />
      <h1 className="mt-5 mb-6 font-semibold text-3xl tracking-[-0.024em]">{t("account.title")}</h1>
      <div className="flex max-w-96 flex-col items-center gap-3 text-balance">{children}</div>
    </main>
  );
}

function ServiceUnreachable({ onRetry }: { onRetry(): void }) {
  const { t } = useTranslation("web");
  return (
    <>
      <p role="alert">{t("account.localServiceError")}</p>
      <Button variant="primary" onClick={onRetry}>
        {t("account.retry")}
      </Button>
    </>
  );
}

interface ScreenProps {
  state: AccountState;
  account: AccountContextValue;
}

/**
 * Partial on purpose of the lookup above: open statuses don't get this far, and the rest fall back
 * to SignedOut.
 */
const SCREENS: Partial<Record<AccountStatus, (props: ScreenProps) => ReactNode>> = {
  restoring: Restoring,
  unavailable: Unavailable,
  waiting_browser: WaitingForBrowser,
  access_denied: AccessDenied,
};

function Restoring() {
  const { t } = useTranslation("web");
  return (
    <p role="status" className="text-muted-foreground">
      {t("account.restoring")}
    </p>
  );
}

function Unavailable({ state, account }: ScreenProps) {
  const { t } = useTranslation("web");
  // Local to this screen: it keeps the button busy from the click until account.retry has
  // resolved.
  const [retrying, setRetrying] = useState(false);
  async function retry() {
    setRetrying(true);
    await account.retry();
    setRetrying(false);
  }
  return (
    <>
      {/* Trying again doesn't mend a wrong address. */}
      {state.lastError !== "config" && (
        <Button variant="primary" busy={retrying} onClick={retry}>
          {t(retrying ? "account.retrying" : "account.retry")}
        </Button>
      )}
      <LastError state={state} />
    </>
  );
}

/**
 * Sign-in is under way in the browser, so its button is disabled. The user can copy the address to
 * open it elsewhere, or start over, which requests a new login through signIn.
 */
function WaitingForBrowser({ state, account }: ScreenProps) {
  const { t } = useTranslation("web");
  const address = state.login?.verificationUri;
  async function copyLink() {
    // The state may come without login details; the button then does nothing.
    if (!address) return;
    // The browser may refuse access to the clipboard, which rejects the promise; the user is then
    // told that copying failed.
    try {
      await navigator.clipboard.writeText(address);
      toast.success(t("account.linkCopied"));
    } catch {
      toast.error(t("account.linkCopyFailed"));
    }
  }
  return (
    <>
      <Button variant="primary" icon={LogIn} disabled>
        {t("account.signIn")}
      </Button>
      <div className="mt-3">
        <p>{t("account.waitingDesc")}</p>
        <p className="mt-0.5 text-muted-foreground text-xs">{t("account.copyLinkHint")}</p>
      </div>
      <div className="flex gap-2">
        <Button onClick={copyLink}>{t("account.copyLink")}</Button>
        <Button onClick={() => signIn(account)}>{t("account.restartLogin")}</Button>
      </div>
    </>
  );
}

/**
 * The account is known but may not be used, so the way on is to sign out. The reason from the
 * service is shown as it came, untranslated, if there is one.
 */
function AccessDenied({ state, account }: ScreenProps) {
  const { t } = useTranslation("web");
  return (
    <>
      <Button onClick={account.logout}>{t("account.signOut")}</Button>
      <div>
        <p role="alert">{t("account.accessDenied")}</p>
        {state.accessReason && <p className="mt-0.5 text-muted-foreground">{state.accessReason}</p>}
      </div>
    </>
  );
}

function SignedOut({ state, account }: ScreenProps) {
  const { t } = useTranslation("web");
  return (
    <>
      <Button variant="primary" icon={LogIn} onClick={() => signIn(account)}>
        {t("account.signIn")}
      </Button>
      <LastError state={state} />
    </>
  );
}

/**
 * The error code becomes part of the translation key: "config" reads account.error.config. A new
 * code therefore needs a text of its own. Without an error nothing is drawn.
 */
function LastError({ state }: { state: AccountState }) {
  const { t } = useTranslation("web");
  if (!state.lastError) return null;
  return (
    <p role="alert" className="text-destructive">
      {t(`account.error.${state.lastError}`)}
    </p>
  );
}

/**
 * Shared by the first sign-in and the restart. A window opens just when the returned state waits
 * for the browser and carries login details; with no state, or any other status, nothing opens
 * here.
 */
async function signIn({ startLogin }: AccountContextValue): Promise<void> {
  const state = await startLogin();
  if (state?.status === "waiting_browser" && state.login) {
    // With noopener and noreferrer the opened page gets neither a handle on this window nor its
    // address as referrer.
    window.open(state.login.verificationUri, "_blank", "noopener,noreferrer");
  }
}
