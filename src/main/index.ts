/** The host: it starts first, opens the window, and starts, watches and stops the background service. */
import { setFlagsFromString } from "node:v8";
import { FS_PROTOCOL, ORVEK_APP_SCHEME } from "#service-api/origins.ts";
import { createChromiumShell } from "#shell/chromium.ts";
import { initializeApp } from "./app.ts";
import { APP_NAME, APP_VERSION, PACKAGED, PATHS, RUN_AS_SCRIPT_VARIABLE } from "./build.ts";
import { ensurePackagedResourcesTrusted } from "./integrity/packaged-resources.ts";
import { serializeError } from "./log/bounded-fields.ts";
import { appendDesktopLog } from "./log/desktop-log.ts";
import { installQuitHandling } from "./quit.ts";
import { CRASH_DUMPS_DIR, installCrashReporter } from "./recovery/crash-reporter.ts";
import { applyGpuSetting } from "./recovery/graphics-acceleration.ts";
import { installGpuCrashRecovery } from "./recovery/graphics-recovery.ts";
import { createBackgroundService } from "./service/service.ts";
import { openProgramFolder } from "./updater/program-folder.ts";
import { raiseFirstWindow, showWindowFailure } from "./window/main-window.ts";
import { installNavigationGuard } from "./window/navigation.ts";

/** Stands over the box that gives up on the service. */
const PRODUCT_NAME = "Orvek";

// The launcher's own advice to this process; the programs started from here manage their memory themselves.
delete process.env.MALLOC_TRIM_THRESHOLD_;
delete process.env.MALLOC_MMAP_THRESHOLD_;

// What passes through the host is garbage as soon as it has arrived. By default the engine makes room for ever more of it.
setFlagsFromString("--semi-space-growth-factor=1");

appendDesktopLog("main.bootstrap", { pid: process.pid });
installCrashReporter();
process.on("uncaughtException", (error) =>
  appendDesktopLog("main.uncaughtException", { error: serializeError(error) }, "fatal"),
);
process.on("unhandledRejection", (reason) =>
  appendDesktopLog("main.unhandledRejection", { reason: serializeError(reason) }, "error"),
);
// The terminal that the program was started from may be closed before it.
for (const output of [process.stdout, process.stderr]) output.on("error", () => undefined);

const shell = createChromiumShell({
  name: APP_NAME,
  id: "zodivu",
  version: APP_VERSION,
  packaged: PACKAGED,
  folders: { resources: PATHS.resources, executable: PATHS.executable },
  scriptRuntime: { path: process.execPath, switchVariable: RUN_AS_SCRIPT_VARIABLE },
  relaunchCommand: PACKAGED
    ? { path: PATHS.executable, args: process.argv.slice(2) }
    : { path: process.execPath, args: process.argv.slice(1) },
  crashDir: PACKAGED ? CRASH_DUMPS_DIR : undefined,
  debuggingPort: process.env.ORVEK_TEST_DEBUGGING_PORT
    ? Number(process.env.ORVEK_TEST_DEBUGGING_PORT)
    : undefined,
});

if (await shell.app.acquireSingleInstance()) {
  // Takes a while, and whoever starts the service hears how it went.
  ensurePackagedResourcesTrusted().catch(() => undefined);
  shell.app.onSecondInstance(() => raiseFirstWindow(shell));
  const isAccelerated = applyGpuSetting(shell.app);
  shell.schemes.register([
    { scheme: ORVEK_APP_SCHEME, streaming: false },
    { scheme: FS_PROTOCOL, streaming: true },
  ]);
  installNavigationGuard(shell);
  const versions = PACKAGED ? openProgramFolder(PATHS.version) : undefined;
  const isFirstStart = () => versions?.isFirstStart() ?? false;
  const service = createBackgroundService(
    (text) => void shell.dialogs.showError(PRODUCT_NAME, text),
    isFirstStart,
  );
  const quitting = installQuitHandling(shell, service.stopServer);
  try {
    await startDesktop(isFirstStart());
    installGpuCrashRecovery(shell, isAccelerated, quitting.exitForRestart);
    await initializeApp(shell, service, quitting, versions);
  } catch (error) {
    appendDesktopLog("app.initialize.failed", { error: serializeError(error) }, "fatal");
    console.error("Failed to initialize app:", error);
    if (isFirstStart()) await quitting.giveWay();
    shell.app.quit();
  }
} else {
  await shell.app.exit(0);
}

async function startDesktop(isFirstStart: boolean): Promise<void> {
  try {
    await shell.app.start();
  } catch (error) {
    if (!isFirstStart) await showWindowFailure(shell, error);
    throw error;
  }
}
