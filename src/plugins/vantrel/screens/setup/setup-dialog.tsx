/*
 * Leads the user through setup: look over and install the components, sign in, then see the
 * connection and end it if wanted. The outer component mounts a fresh wizard for each opening; the
 * inner one works out what to show from the queried status, the login and one chosen step. Closing
 * goes through `changeOpen`, which also resets the login. While the status first loads, only a
 * spinner is shown, without steps or footer buttons.
 */
import { Boxes, GraduationCap, Plug } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { SetupDialogProps } from "#plugin-ui/plugin-ui.ts";
import { pluginStatusOf } from "#plugin-ui/plugins.ts";
import { PluginWizardDialog, WizardSteps } from "#plugin-ui/wizard/wizard-dialog.tsx";
import {
  InstalledMark,
  WizardComponentList,
  WizardConnectedSummary,
  WizardError,
  WizardInstalledComponents,
} from "#plugin-ui/wizard/wizard-parts.tsx";
import type { PluginInfo } from "#service-api/plugins.ts";
import { Button } from "#ui/button.tsx";
import { useJustArrived } from "#ui/just-arrived.ts";
import { Spinner } from "#ui/spinner.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { useVantrelConnection } from "#vantrel-web/connection/connection-context.tsx";
import { useLoginPopup } from "#vantrel-web/connection/device-login.ts";
import { LoginStep } from "./login-step.tsx";
import { useVantrelSetupState } from "./setup-state.ts";

/**
 * The order gives the position in the step bar, and the names are part of the translation keys. On
 * "done" a summary takes the place of the bar.
 */
const SETUP_STEPS = ["overview", "login", "done"] as const;
type SetupStep = (typeof SETUP_STEPS)[number];

export function VantrelSetupDialog({ plugin, ...rest }: SetupDialogProps) {
  const shown = useWhileClosing(plugin);
  // Built afresh at each opening: the dialog begins where the user is by then.
  const [openings, setOpenings] = useState({ isOpen: false, count: 0 });
  const isOpen = plugin !== null;
  // Setting state while rendering makes React render again at once, and the condition stops that
  // after one round. Only an opening adds to the count: closed is 0, open 1, closing still 1, open
  // again 2. The key therefore stays the same while the dialog closes, and the next opening starts
  // with new state.
  if (openings.isOpen !== isOpen) setOpenings({ isOpen, count: openings.count + Number(isOpen) });
  return shown && <VantrelSetupWizard key={openings.count} plugin={shown} open={isOpen} {...rest} />;
}

function VantrelSetupWizard({
  open,
  plugin,
  name,
  description,
  icon,
  onOpenChange,
  onToggleEnabled,
}: SetupDialogProps & { plugin: PluginInfo; open: boolean }) {
  const { t } = useTranslation("plugin-vantrel");
  const wizard = (key: string) => t(`harness-presentation:plugin.wizard.${key}`);
  const { fixedBackendBaseUrl } = useVantrelConnection();
  const { status, authorized, login, logout, logoutError, bundle } = useVantrelSetupState({
    isOpen: open,
    isAuthorized: plugin.authorized,
  });
  const { startView, failure } = login;

  const [chosenStep, setChosenStep] = useState<SetupStep>("overview");
  // "done" is never chosen but follows from `authorized`, so a sign-in noticed from elsewhere
  // moves the dialog too. When the authorization ends, the step chosen last comes back: "overview"
  // if the dialog was opened already connected.
  const step: SetupStep = authorized ? "done" : chosenStep;
  // The footer is inert while this is true, so a second click meant for the old step's button
  // can't press the one that has replaced it.
  const hasJustArrived = useJustArrived(step);
  const [typedAddress, setTypedAddress] = useState<string>();
  // Undefined means that the user hasn't typed. An emptied field is "" and stays empty, since `??`
  // doesn't fall back from it to the address in the status.
  const address = fixedBackendBaseUrl ?? typedAddress ?? status.data?.backendBaseUrl ?? "";
  const isInProgress = startView !== undefined && !failure;
  const openPopup = useLoginPopup(startView?.verificationUri, open && step === "login" && !failure);

  function startLogin() {
    // The button is hidden or disabled in these cases, but a submit needn't come from the button.
    if (!isHttpUrl(address) || login.starting || isInProgress) return;
    // Comes before the request, still within the submit event: browsers tend to block windows that
    // open without a user's action.
    openPopup();
    login.startLogin(address);
  }
  function changeOpen(next: boolean) {
    if (!next) login.reset();
    onOpenChange(next);
  }
  const close = () => changeOpen(false);
  // Serves both "disconnect" and "switch". The address is kept first because the status read after
  // a sign-out has no stored one and falls back to the one offered to all. If signing out fails,
  // the step stays "done" and the error appears below the components.
  function signOut() {
    // Most come back to the same platform.
    setTypedAddress(address);
    logout.mutate(undefined, { onSuccess: () => setChosenStep("login") });
  }

  const { bundleInstalled = false, sdkVersion } = status.data ?? {};
  // The skill gets a version only once the bundle is installed, and the model never has one.
  // Before installation the list shows the version for "mcp" and "pending" for the other two;
  // afterwards the version for "mcp" and "skill", and the installed mark for "model".
  const components = [
    { key: "mcp", icon: Plug, version: sdkVersion, isReady: true },
    {
      key: "skill",
      icon: GraduationCap,
      slug: t("skillSlug"),
      version: bundleInstalled ? sdkVersion : undefined,
      isReady: bundleInstalled,
    },
    { key: "model", icon: Boxes, isReady: bundleInstalled },
  ].map((component) => ({
    ...component,
    name: t(`${component.key}Name`),
    description: t(`${component.key}Desc`),
  }));

  const cancelButton = <Button onClick={close}>{wizard("cancel")}</Button>;
  // The overview's main button first installs and then leads on: the status is fetched again after
  // the installation, and `bundleInstalled` swaps the button. The step itself changes only on the
  // next click.
  const buttons = {
    overview: (
      <>
        {cancelButton}
        {bundleInstalled ? (
          <Button variant="primary" disabled={status.isError} onClick={() => setChosenStep("login")}>
            {wizard("install.next")}
          </Button>
        ) : (
          <Button
            variant="primary"
            disabled={status.isError}
            busy={bundle.isPending}
            onClick={() => bundle.mutate()}
          >
            {wizard(bundle.isPending ? "install.installing" : "install.install")}
          </Button>
        )}
      </>
    ),
    login: (
      <>
        <Button
          className="mr-auto"
          onClick={() => {
            // Going back resets the login just as closing does, so its progress or failure isn't
            // carried into the next visit to this step.
            login.reset();
            setChosenStep("overview");
          }}
        >
          {wizard("install.back")}
        </Button>
        {cancelButton}
        {!isInProgress && (
          <Button type="submit" variant="primary" disabled={!isHttpUrl(address)} busy={login.starting}>
            {t(login.starting ? "starting" : "startLogin")}
          </Button>
        )}
      </>
    ),
    done: (
      <>
        <span className="mr-auto flex flex-wrap gap-2">
          <Button variant="destructive" busy={logout.isPending} onClick={signOut}>
            {t("disconnect")}
          </Button>
          {!fixedBackendBaseUrl && (
            <Button disabled={logout.isPending} onClick={signOut}>
              {t("switchBackend")}
            </Button>
          )}
        </span>
        <Button variant="primary" onClick={close}>
          {wizard("close")}
        </Button>
      </>
    ),
  };

  function body() {
    // True only for the first load; fetching again later leaves the current step on screen.
    if (status.isLoading) {
      return (
        <div role="status" className="grid h-full place-items-center">
          <Spinner size={20} label={t("agent:common.loading")} />
        </div>
      );
    }
    // Stands before the steps, so a failed status hides even a finished sign-in until a retry
    // succeeds. The footer remains, with the overview's main button disabled.
    if (status.isError) {
      return (
        <div className="flex h-full flex-col items-center justify-center gap-3 text-center">
          <p role="alert" className="text-destructive">
            {t("statusFailed")}
          </p>
          <Button busy={status.isFetching} onClick={() => void status.refetch()}>
            {wizard("retry")}
          </Button>
        </div>
      );
    }
    if (step === "overview") {
      return (
        <>
          <WizardError>{bundle.isError && t("installFailed")}</WizardError>
          <WizardComponentList
            title={wizard("install.title")}
            hint={t("overviewHint")}
            items={components.map(({ version, isReady, ...component }) => ({
              ...component,
              status: version ? (
                <span className="text-muted-foreground text-xs">v{version}</span>
              ) : isReady ? (
                <InstalledMark />
              ) : (
                <span className="text-muted-foreground text-xs">{wizard("install.pending")}</span>
              ),
            }))}
          />
        </>
      );
    }
    // With a fixed address the field is left out altogether. An address counts as wrong only after
    // the user has typed, so an empty field isn't marked at the start.
    if (step === "login") {
      return (
        <LoginStep
          address={fixedBackendBaseUrl ? undefined : address}
          isAddressWrong={typedAddress !== undefined && !isHttpUrl(address)}
          onAddressChange={setTypedAddress}
          isInProgress={isInProgress}
          verificationUri={startView?.verificationUri}
          polling={login.polling}
          failure={failure}
          onRetry={login.reset}
        />
      );
    }
    return (
      <>
        <WizardInstalledComponents capabilities={plugin.capabilities} components={components} />
        <WizardError>{logoutError}</WizardError>
      </>
    );
  }

  // Only the login step takes a submit; its start button is of type "submit" and has no click
  // handler, so it depends on `onSubmit` being passed here.
  return (
    <PluginWizardDialog
      open={open}
      onOpenChange={changeOpen}
      name={name}
      description={description}
      icon={icon}
      status={pluginStatusOf(plugin)}
      steps={
        status.isLoading ? null : step === "done" ? (
          <WizardConnectedSummary
            capabilities={plugin.capabilities}
            enabled={plugin.enabled}
            onToggleEnabled={onToggleEnabled}
            user={status.data?.username ?? ""}
          />
        ) : (
          <WizardSteps
            steps={SETUP_STEPS.map((key) => ({ key, label: t(`steps.${key}`) }))}
            current={SETUP_STEPS.indexOf(step)}
          />
        )
      }
      footer={
        !status.isLoading && (
          <div inert={hasJustArrived} className="flex flex-1 flex-wrap items-center justify-end gap-2">
            {buttons[step]}
          </div>
        )
      }
      onSubmit={step === "login" ? startLogin : undefined}
    >
      {body()}
    </PluginWizardDialog>
  );
}

/**
 * Text that can't be parsed gives null, then "", and fails. The protocol has to be compared
 * because `localhost:3000` does parse, with "localhost:" as its protocol, and is refused here.
 */
function isHttpUrl(text: string): boolean {
  return /^https?:$/.test(URL.parse(text)?.protocol ?? "");
}
