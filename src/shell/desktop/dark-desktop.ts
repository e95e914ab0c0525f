import { hasSessionBus, runDesktopProgram } from "./desktop-program.ts";
import { findProgram } from "./find-program.ts";

/** Whether the user has made the whole desktop dark. */
export async function isDesktopDark(): Promise<boolean> {
  if (isDarkTheme(process.env.GTK_THEME)) return true;
  const asking = findProgram("gdbus");
  if (!asking || !hasSessionBus()) return false;
  const { output } = await runDesktopProgram(asking, [
    "call",
    "--session",
    "--timeout=1",
    "--dest=org.freedesktop.portal.Desktop",
    "--object-path=/org/freedesktop/portal/desktop",
    "--method=org.freedesktop.portal.Settings.Read",
    "org.freedesktop.appearance",
    "color-scheme",
  ]);
  return output.includes("uint32 1");
}

/** Whether this value of `GTK_THEME` makes the desktop's programs dark. */
export function isDarkTheme(theme = ""): boolean {
  return /[:-]dark$/i.test(theme);
}
