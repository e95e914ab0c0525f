import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { Button } from "#ui/button.tsx";
import { UpdateInstallDialog } from "./update-install-dialog.tsx";
import { useUpdaterState } from "./updater-state.ts";

/** Stands in the bar of every page while an update arrives, and then offers to install it. */
export function UpdateHeaderButton() {
  const { t } = useTranslation("desktop");
  const updater = useAppConfig().desktopSettings?.updater;
  const state = useUpdaterState(updater);
  const [isAsking, setAsking] = useState(false);
  if (!updater || !state) return null;
  const under = (text: string) => (
    <Button size="sm" disabled className="tabular-nums">
      {text}
    </Button>
  );
  return (
    <>
      {state.status === "downloading" &&
        under(t("update.headerDownloading", { percent: Math.round(state.progress.percent) }))}
      {state.status === "preparing-update" && under(t("update.preparing"))}
      {state.status === "preparing-install" && under(t("update.installing"))}
      {state.status === "downloaded" && (
        <Button size="sm" variant="primary" onClick={() => setAsking(true)}>
          {t("update.installNow")}
        </Button>
      )}
      {/* It outlives the button: a failed install is told in it. */}
      <UpdateInstallDialog open={isAsking} onOpenChange={setAsking} state={state} updater={updater} />
    </>
  );
}
