/*
 * Ends the trial of an update, seen from whichever version now runs. On its first start a version
 * takes the program's place and clears away the others; otherwise a refused version is noted in
 * the settings and then forgotten. An error is logged and goes no further.
 */
import { readDesktopSettings, writeDesktopSettings } from "../desktop-settings.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import type { BackgroundService } from "../service/service.ts";
import type { ProgramFolder } from "./program-folder.ts";

/** Window and service are there: the version that has managed that is the program, whichever was tried last. */
export async function settleVersion(
  versions: ProgramFolder,
  service: Pick<BackgroundService, "keepVersion">,
): Promise<void> {
  try {
    if (versions.isFirstStart()) {
      versions.keepThisVersion();
      service.keepVersion();
      appendDesktopLog("updater.firstStart.kept");
      await versions.removeOthers();
      return;
    }
    const refused = versions.refused();
    if (!refused) return;
    const { pendingUpdateVersion } = readDesktopSettings();
    // Stands before `forget`, which removes the `failed` link: after a kill in between, the next
    // start still finds the refused version.
    writeDesktopSettings({
      uninstallableUpdateVersion: refused.version,
      ...(pendingUpdateVersion === refused.version && { pendingUpdateVersion: undefined }),
    });
    appendDesktopLog("updater.firstStart.failed", { version: refused.version }, "warn");
    await refused.forget();
  } catch (error) {
    appendDesktopLog("updater.firstStart.notSettled", { error: serializeError(error) }, "error");
  }
}
