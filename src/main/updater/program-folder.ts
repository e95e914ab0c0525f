/**
 * How one version gives way to the next. The program's folder holds a folder for each version, and relative links say
 * what is to happen with them; renaming a link is all that ever changes, so a kill at any moment leaves a program.
 *
 * - `zodivu` names what starts.
 * - `next` names what has been loaded. The launcher of the old version finds it at the next start, renames it to
 *   `trying`, and starts the new version without leaving.
 * - The new version renames `trying` to `zodivu` once its window and its service are there. From then on it is the
 *   program, and the old one is removed.
 * - When it ends before that, the launcher renames `trying` to `failed` and starts the old version, which never takes
 *   the new one again. When something else has ended it (a signal, the user), `trying` stays, and the old version gives
 *   it one more chance.
 */
import { existsSync, readdirSync, readlinkSync, renameSync, rmSync, symlinkSync } from "node:fs";
import { rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import parseVersion from "semver/functions/valid.js";

const LAUNCHER = "zodivu";

export type ProgramFolder = ReturnType<typeof openProgramFolder>;

export function openProgramFolder(versionFolder: string) {
  const folder = dirname(versionFolder);
  const own = basename(versionFolder);

  /** The version that a link names. */
  function named(link: string): string | undefined {
    try {
      return dirname(readlinkSync(join(folder, link)));
    } catch {
      return undefined;
    }
  }

  const rename = (link: string, name: string) => renameSync(join(folder, link), join(folder, name));
  const unlink = (link: string) => rmSync(join(folder, link), { force: true });

  /** Where no program runs from it any more. A user can have several, each with a home of its own. */
  async function removeVersion(version: string): Promise<void> {
    if (!isInUse(join(folder, version))) await rm(join(folder, version), { recursive: true, force: true });
  }

  function point(link: string, version: string): void {
    unlink(`${link}.new`);
    symlinkSync(`${version}/${LAUNCHER}`, join(folder, `${link}.new`));
    rename(`${link}.new`, link);
  }

  let isFirstStart = named("trying") === own;

  return {
    /** Whether this start decides about this version. */
    isFirstStart: () => isFirstStart,

    /** This version is the program from now on. */
    keepThisVersion(): void {
      if (named("trying") === own) rename("trying", LAUNCHER);
      else point(LAUNCHER, own);
      unlink("interrupted");
      isFirstStart = false;
    },

    async removeOthers(): Promise<void> {
      const others = readdirSync(folder).filter((name) => parseVersion(name) && name !== own);
      await Promise.all(others.map(removeVersion));
    },

    startNext: (version: string) => point("next", version),

    startThisVersionNext: () => unlink("next"),

    /** The version that was tried in vain, and is not to be tried again. `forget` it once that is written down. */
    refused(): { version: string; forget(): Promise<void> } | undefined {
      const tried = named("trying");
      // Another user's folder of the same program may be trying it right now.
      if (tried && !isInUse(join(folder, tried))) {
        const isSecondTime = named("interrupted") === tried;
        rename("trying", isSecondTime ? "failed" : "interrupted");
      }
      const version = named("failed");
      if (!version) return undefined;
      return {
        version,
        async forget() {
          if (version !== own) await removeVersion(version);
          unlink("interrupted");
          unlink("failed");
        },
      };
    },
  };
}

function isInUse(folder: string): boolean {
  if (!existsSync("/proc/self")) return false;
  return readdirSync("/proc").some((name) => {
    try {
      return /^\d+$/.test(name) && readlinkSync(`/proc/${name}/exe`).startsWith(`${folder}/`);
    } catch {
      // It has just ended, or belongs to somebody else.
      return false;
    }
  });
}
