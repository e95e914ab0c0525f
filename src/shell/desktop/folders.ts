import { readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import type { ShellFolders, ShellSettings } from "../port.ts";

/** Where the desktop keeps things for its user, and this program its own. */
export function desktopFolders(settings: ShellSettings): ShellFolders {
  const home = homedir();
  const config = process.env.XDG_CONFIG_HOME || join(home, ".config");
  return {
    home,
    temp: tmpdir(),
    downloads: userFolder("DOWNLOAD", config, home) ?? join(home, "Downloads"),
    userData: join(config, settings.id),
    ...settings.folders,
  };
}

/** The desktop names its folders in the user's language and writes down which is which. */
function userFolder(purpose: string, config: string, home: string): string | undefined {
  let text: string;
  try {
    text = readFileSync(join(config, "user-dirs.dirs"), "utf8");
  } catch {
    return undefined;
  }
  const path = new RegExp(`^XDG_${purpose}_DIR="(.+)"`, "m").exec(text)?.[1];
  return path?.replace(/^\$HOME/, home);
}
