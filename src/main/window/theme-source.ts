/**
 * The theme that the user chose for the pages, known before there is any page: a window of the wrong colour would flash
 * at every start.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { IpcChannels } from "#bridge/channels.ts";
import type { ThemeSource } from "#bridge/desktop.ts";
import type { DesktopShell } from "#shell/port.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

const THEME_SOURCES: readonly ThemeSource[] = ["system", "light", "dark"];

/** Takes the theme of the last run, and from then on what the pages say. */
export function followThemeSource({ app, windows }: DesktopShell): void {
  const file = join(app.folders.userData, "theme");
  let current = readThemeSource(file);
  app.setColorScheme(current);
  windows.on(IpcChannels.ThemeSetSource, (_window, source: unknown) => {
    const chosen = knownSource(source);
    if (!chosen) return;
    app.setColorScheme(chosen);
    if (chosen === current) return;
    current = chosen;
    try {
      mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
      writeFileSync(file, chosen);
    } catch (error) {
      appendDesktopLog("window.theme.notKept", { file, error: serializeError(error) }, "warn");
    }
  });
}

function readThemeSource(file: string): ThemeSource {
  try {
    return knownSource(readFileSync(file, "utf8")) ?? "system";
  } catch {
    // The first start of this user.
    return "system";
  }
}

function knownSource(source: unknown): ThemeSource | undefined {
  return THEME_SOURCES.find((theme) => theme === source);
}
