/** How the agents' programs are found: at fixed places in a packaged app, through their packages in a source tree. */
import { accessSync, constants } from "node:fs";
import { createRequire } from "node:module";
import type { ProbeContext } from "#harness-contract/agents.ts";

const ACCESS = { executable: constants.X_OK, readable: constants.R_OK };

/** Whether all files are there, tested in order; the first that isn't goes to the log. */
export function probePaths(
  context: ProbeContext,
  files: [path: string, access: keyof typeof ACCESS][],
): boolean {
  return files.every(([path, access]) => {
    try {
      accessSync(path, ACCESS[access]);
      return true;
    } catch {
      context.log?.("builtin.probe.miss", { path });
      return false;
    }
  });
}

export function executableFileName(name: string, platform: string = process.platform): string {
  return platform === "win32" ? `${name}.exe` : name;
}

/** A file of an installed package, or none when the package is missing. */
export function resolvePackageFile(request: string, base: string = import.meta.url): string | undefined {
  try {
    return createRequire(base).resolve(request);
  } catch {
    return undefined;
  }
}

/** Native programs ship in one package for each platform, which only their main package can be sure to reach. */
export function resolvePlatformFile(
  mainPackage: string,
  platformFile: string,
  base?: string,
): string | undefined {
  const manifest = resolvePackageFile(`${mainPackage}/package.json`, base);
  return manifest && resolvePackageFile(executableFileName(platformFile), manifest);
}
