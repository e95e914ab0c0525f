import { mkdirSync } from "node:fs";
import { join } from "node:path";
import { resolveOrvekDir } from "#harness/data-folder.ts";
import { PACKAGED } from "../build.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

/** Whatever dies leaves its traces here; they never leave the machine. */
export const CRASH_DUMPS_DIR = join(resolveOrvekDir(), "crash");

/** For the service's runtime. The environment stays out of all reports, since it can hold keys. */
export const CRASH_REPORT_FLAGS = [
  "--report-on-fatalerror",
  "--report-exclude-env",
  `--report-directory=${CRASH_DUMPS_DIR}`,
];

export function installCrashReporter(): void {
  if (!PACKAGED) return;
  try {
    mkdirSync(CRASH_DUMPS_DIR, { recursive: true, mode: 0o700 });
    Object.assign(process.report, {
      directory: CRASH_DUMPS_DIR,
      reportOnFatalError: true,
      excludeEnv: true,
    });
    appendDesktopLog("crashReporter.started", { dir: CRASH_DUMPS_DIR });
  } catch (error) {
    appendDesktopLog("crashReporter.install.failed", { error: serializeError(error) }, "error");
  }
}
