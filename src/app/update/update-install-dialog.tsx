/*
 * Shows one of three faces for an update: a question, a locked wait, or word of a failure. Title,
 * text, lock and buttons all follow from `hasFailed`, `isManual` and `isInstalling`, which are
 * worked out afresh in each render. A press on install sets a local flag and calls the updater; a
 * failure comes back through the `state` prop and not through that call.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import type { DesktopUpdater, UpdaterState } from "#bridge/desktop.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogFooter } from "#ui/dialog.tsx";
import { isManualOnly, openDownloadPage } from "./updater-state.ts";

const UPDATE_APP_NAME = "Orvek";

/** Asks before the program quits for an update, since that ends what its agents are doing. */
export function UpdateInstallDialog({
  open,
  onOpenChange,
  state,
  updater,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  state: UpdaterState;
  updater: DesktopUpdater;
}) {
  const { t } = useTranslation("desktop");
  // The service needs a moment to end, and nothing else would show that the press has been heard.
  const [isAsked, setAsked] = useState(false);
  const hasFailed = state.status === "error";
  const isManual = isManualOnly(state);
  const isInstalling = state.status === "preparing-install" || (isAsked && !hasFailed);
  // Failure is tested first, so it wins over a press that still waits: `read-only` gives
  // `installFailed` with `manualOnly`, while `network` gives `installFailed` with
  // `installFailedHint`.
  const [title, description] = hasFailed
    ? (["installFailed", isManual ? "manualOnly" : "installFailedHint"] as const)
    : isInstalling
      ? (["installing", "installingHint"] as const)
      : (["confirmTitle", "confirmHint"] as const);

  async function install() {
    setAsked(true);
    // The state that follows tells of a failure.
    await updater.quitAndInstall().catch(() => undefined);
    // Reached after a rejected call too, as the catch swallows it. If the state is then neither
    // `preparing-install` nor `error`, the dialog unlocks and asks again.
    setAsked(false);
  }

  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      locked={isInstalling}
      title={t(`update.${title}`, { appName: UPDATE_APP_NAME })}
      description={t(`update.${description}`, { appName: UPDATE_APP_NAME })}
    >
      <DialogFooter className="mt-4">
        <Button disabled={isInstalling} onClick={() => onOpenChange(false)}>
          {t(hasFailed ? "update.close" : "update.later")}
        </Button>
        {!hasFailed && (
          <Button variant="primary" busy={isInstalling} onClick={install}>
            {t(isInstalling ? "update.installing" : "update.restartAndUpdate")}
          </Button>
        )}
        {isManual && updater.downloadPageUrl && (
          <Button variant="primary" onClick={() => openDownloadPage(updater)}>
            {t("update.goDownload")}
          </Button>
        )}
      </DialogFooter>
    </Dialog>
  );
}
