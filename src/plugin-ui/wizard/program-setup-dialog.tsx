/*
 * Shows one dialog for a plug-in with an outside program and picks its contents from what is known
 * about the program. The outer component decides which plug-in is drawn and whether the dialog is
 * open; the inner one asks `useProgramSetup` for the status and the steps. From that status it
 * works out three flags, missing, too old and connected, and these choose the badge, the row under
 * the head, the body and the footer together. After a step the hook has the status fetched again,
 * and the flags move the dialog on without any step counter of its own.
 */
import { useTranslation } from "react-i18next";
import type { InstallStatus, PluginInfo } from "#service-api/plugins.ts";
import { Button } from "#ui/button.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { pluginNamespace } from "../look-ups.ts";
import type { SetupDialogProps } from "../plugin-ui.ts";
import { useProgramSetup } from "./program-setup.ts";
import { PluginWizardDialog } from "./wizard-dialog.tsx";
import {
  useConnectorComponents,
  WizardConnectedSummary,
  WizardError,
  WizardInstalledComponents,
  WizardInstallStep,
} from "./wizard-parts.tsx";

interface ProgramSetupDialogProps extends SetupDialogProps {
  /** Where the user finds the program. */
  installUrl: string;
}

/**
 * Stands in while the status query has no data: before the program is found, during the first
 * fetch and after a failed one. It reads as "skill not installed", so the dialog can't look
 * connected before an answer is there.
 */
const NOTHING_YET: InstallStatus = { bundleInstalled: false };

/** Sets up a plug-in that needs an outside program, a skill that teaches it, and no sign-in. */
export function ProgramSetupDialog({ plugin, ...rest }: ProgramSetupDialogProps) {
  // `open` follows the prop, but what is drawn follows `shown`, so the dialog can be told to close
  // and still have a plug-in to draw.
  const shown = useWhileClosing(plugin);
  return shown && <DialogOf plugin={shown} open={plugin !== null} {...rest} />;
}

function DialogOf({
  open,
  plugin: { id, installed, capabilities, enabled },
  name,
  description,
  icon,
  installUrl,
  onOpenChange,
  onToggleEnabled,
}: ProgramSetupDialogProps & { plugin: PluginInfo; open: boolean }) {
  const { t } = useTranslation("harness-presentation");
  // `installed` also switches the status query on, so nothing is asked about a program that hasn't
  // been detected.
  const { status, install, redetect, remove, error } = useProgramSetup(id, installed);
  const pluginNs = pluginNamespace(id);
  const { cli, skill } = useConnectorComponents(pluginNs);
  // An answer that leaves out `versionOk` counts as good enough. What remains in `versions`, such
  // as `currentVersion`, is handed on to the install step as props.
  const {
    bundleInstalled,
    versionOk = true,
    versionProbeFailed = false,
    ...versions
  } = status.data ?? NOTHING_YET;
  // A program whose version can't be read is treated like one that isn't there, so the user gets
  // the download link and the recheck again. `installed` is tested by itself because a
  // switched-off query keeps the data it fetched earlier.
  const isMissing = !installed || versionProbeFailed;
  // A failed probe mustn't count as too old as well: with `versionOk` false and
  // `versionProbeFailed` true, only `isMissing` holds.
  const isTooOld = !versionOk && !versionProbeFailed;
  // Installed with a fitting version but without the bundle, all three flags are false; that is
  // the state in which the footer offers to install.
  const isConnected = !isMissing && !isTooOld && bundleInstalled;
  const close = () => onOpenChange(false);
  const cancelButton = <Button onClick={close}>{t("plugin.wizard.cancel")}</Button>;

  // The last footer branch also waits for `status.isSuccess`, since during loading or after an
  // error the flags look just like "ready to install". In those cases, and for a program that is
  // too old, the footer is `false` and the frame draws none.
  return (
    <PluginWizardDialog
      open={open}
      onOpenChange={onOpenChange}
      name={name}
      description={description}
      icon={icon}
      status={isMissing ? "not-installed" : "ready"}
      steps={
        isConnected && (
          <WizardConnectedSummary
            capabilities={capabilities}
            enabled={enabled}
            onToggleEnabled={onToggleEnabled}
          />
        )
      }
      footer={
        isConnected ? (
          <>
            <Button
              variant="destructive"
              className="mr-auto"
              busy={remove.isPending}
              onClick={() => remove.mutate()}
            >
              {t(remove.isPending ? "plugin.wizard.removing" : "plugin.wizard.remove")}
            </Button>
            <Button variant="primary" onClick={close}>
              {t("plugin.wizard.close")}
            </Button>
          </>
        ) : isMissing ? (
          cancelButton
        ) : (
          status.isSuccess &&
          !isTooOld && (
            <>
              {cancelButton}
              <Button variant="primary" busy={install.isPending} onClick={() => install.mutate()}>
                {t(install.isPending ? "plugin.wizard.install.installing" : "plugin.wizard.install.install")}
              </Button>
            </>
          )
        )
      }
    >
      {isConnected ? (
        <>
          <WizardInstalledComponents
            capabilities={capabilities}
            components={[cli, skill].map((component) => ({ ...component, version: versions.currentVersion }))}
          />
          <WizardError>{error}</WizardError>
        </>
      ) : (
        <WizardInstallStep
          pluginNs={pluginNs}
          installUrl={installUrl}
          installed={installed}
          cliMissing={isMissing}
          bundleInstalled={bundleInstalled}
          loadingStatus={status.isLoading}
          statusError={status.isError}
          versionTooOld={isTooOld}
          {...versions}
          redetecting={redetect.isPending}
          onRedetect={() => redetect.mutate()}
          onRetryStatus={() => void status.refetch()}
          error={error}
        />
      )}
    </PluginWizardDialog>
  );
}
