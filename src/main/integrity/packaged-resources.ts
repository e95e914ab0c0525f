import { PACKAGED, PATHS } from "../build.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { verifyResourceIntegrity } from "./verify.ts";

let packagedIntegrityCheck: Promise<void> | undefined;

/**
 * Whether the service and the agents are those that the build has made. The first call begins the check; its outcome
 * holds for as long as the program runs.
 */
export function ensurePackagedResourcesTrusted(): Promise<void> {
  packagedIntegrityCheck ??= PACKAGED ? check() : Promise.resolve();
  return packagedIntegrityCheck;
}

async function check(): Promise<void> {
  appendDesktopLog("resources.integrity.start");
  await verifyResourceIntegrity({
    resourceRoot: PATHS.resources,
    manifestPath: PATHS.integrityManifest,
    appExecutable: PATHS.executable,
    onTiming: appendDesktopLog,
  });
  appendDesktopLog("resources.integrity.ok");
}
