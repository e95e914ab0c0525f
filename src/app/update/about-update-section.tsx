/*
 * Draws the update rows of the about page from the desktop's updater. `CheckRow` follows the
 * updater's state, which decides both the status text and the buttons on offer; a click only calls
 * the updater, and the row changes when a new state arrives. `AutoUpdateRow` reads and writes the
 * automatic setting separately from that state.
 */
import type { TFunction } from "i18next";
import { useTranslation } from "react-i18next";
import type { DesktopUpdater, UpdaterState } from "#bridge/desktop.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { Button } from "#ui/button.tsx";
import { SettingRow } from "#ui/setting-row.tsx";
import { Switch } from "#ui/switch.tsx";
import { useHostSwitches } from "../settings/use-host-switches.ts";
import {
  formatUpdateBytes,
  formatUpdateSpeed,
  isManualOnly,
  openDownloadPage,
  useUpdaterState,
} from "./updater-state.ts";

/** Looks for updates, says how they stand, and lets the user switch off that they come by themselves. */
export function AboutUpdateSection({ currentVersion }: { currentVersion: string }) {
  // Taken from the app's config, not from a prop. Without an updater there, the section draws
  // nothing.
  const updater = useAppConfig().desktopSettings?.updater;
  if (!updater) return null;
  return (
    <>
      <CheckRow updater={updater} currentVersion={currentVersion} />
      <AutoUpdateRow updater={updater} />
    </>
  );
}

function CheckRow({ updater, currentVersion }: { updater: DesktopUpdater; currentVersion: string }) {
  const { t } = useTranslation("desktop");
  const state = useUpdaterState(updater);
  // A check may start before any state is known and whenever no work is under way. From `checking`
  // through `downloading` to `downloaded` and `preparing-install` the button is disabled.
  const canCheck = !state || ["idle", "not-available", "error", "available"].includes(state.status);
  return (
    <SettingRow
      title={t("update.check")}
      description={
        // On one line, so that nothing moves while the state changes.
        <span className="flex flex-wrap gap-x-3 tabular-nums">
          {currentVersion && <span>v{currentVersion}</span>}
          <span role="status">{state && statusText(state, t)}</span>
        </span>
      }
    >
      <div className="flex flex-wrap justify-end gap-2">
        {isManualOnly(state) && updater.downloadPageUrl && (
          <Button onClick={() => openDownloadPage(updater)}>{t("update.goDownload")}</Button>
        )}
        {state?.status === "available" && (
          <Button variant="primary" onClick={() => updater.download()}>
            {t("update.download")}
          </Button>
        )}
        <Button disabled={!canCheck} onClick={() => updater.check()}>
          {t("update.check")}
        </Button>
      </div>
    </SettingRow>
  );
}

/**
 * Gives one line for each status, in the language of the `t` passed in.
 */
function statusText(state: UpdaterState, t: TFunction<"desktop">): string | undefined {
  switch (state.status) {
    case "idle":
      // The status element stays in place, just without text.
      return undefined;
    case "checking":
      return t("update.checking");
    case "not-available":
      return t("update.upToDate");
    case "available":
      // The whole state is handed over, so the text can fill its placeholders from the state's
      // fields.
      return t("update.available", state);
    case "downloading": {
      // The percentage is rounded to a whole number, so 41.6 shows as 42; speed and sizes go
      // through the shared formatters.
      const { percent, bytesPerSecond, transferred, total } = state.progress;
      return t("update.downloading", {
        percent: Math.round(percent),
        speed: formatUpdateSpeed(bytesPerSecond),
        transferred: formatUpdateBytes(transferred),
        total: formatUpdateBytes(total),
      });
    }
    case "preparing-update":
      return t("update.preparing");
    case "downloaded":
      return t("update.ready", state);
    case "preparing-install":
      return t("update.installing");
    case "error":
      // The order matters: the manual-only case is tested first and wins over the codes below. Of
      // the remaining codes, `dev-install-unsupported` and `did-not-start` have their own texts,
      // and any other gets the general failure text.
      if (isManualOnly(state)) return t("update.manualOnly");
      if (state.code === "dev-install-unsupported") return t("update.devUnsupported");
      return t(state.code === "did-not-start" ? "update.installFailedHint" : "update.failed");
  }
}

function AutoUpdateRow({ updater }: { updater: DesktopUpdater }) {
  const { t } = useTranslation("desktop");
  // There is a single switch here, so the setter ignores the name it is given. Until
  // `getAutoUpdate` has answered, `switches` is empty and the control is shown off and disabled,
  // which keeps the user from flipping a value not yet known.
  const { switches, flip } = useHostSwitches(
    "updates",
    async () => ({ automatic: await updater.getAutoUpdate() }),
    (_name, on) => updater.setAutoUpdate(on),
  );
  return (
    <SettingRow title={t("update.autoUpdate")} description={t("update.autoUpdateDesc")}>
      <Switch
        checked={switches?.automatic ?? false}
        disabled={!switches}
        onCheckedChange={(on) => flip("automatic", on)}
      />
    </SettingRow>
  );
}
