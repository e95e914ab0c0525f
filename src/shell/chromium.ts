/*
 * Assembles the shell from its parts and hands back one object of functions and services.
 * `Browser` starts no process until a window is opened, so settings can still change before then.
 * Windows and navigation share one `Schemes`, and an address the browser wanted to show in a
 * window of its own goes to that same `Navigation`. Until `app.start` has settled, the desktop
 * counts as light.
 */
import { join } from "node:path";
import { Browser } from "./chromium/browser.ts";
import { childProcessGone } from "./chromium/child-processes.ts";
import { ColorScheme } from "./chromium/color-scheme.ts";
import type { BrowserSettings } from "./chromium/command.ts";
import { findBrowser } from "./chromium/find-browser.ts";
import { Navigation } from "./chromium/navigation.ts";
import { Schemes } from "./chromium/schemes.ts";
import { ChromiumWindows } from "./chromium/windows.ts";
import { isDesktopDark } from "./desktop/dark-desktop.ts";
import { DesktopDialogs } from "./desktop/dialogs.ts";
import { desktopFolders } from "./desktop/folders.ts";
import { DesktopNotifications } from "./desktop/notifications.ts";
import { openExternal } from "./desktop/open-external.ts";
import { Quitting } from "./desktop/quitting.ts";
import { SingleInstance } from "./desktop/single-instance.ts";
import type { ChildProcessGone, DesktopShell, ShellSettings } from "./port.ts";
import { Signal } from "./signal.ts";

/** The desktop shell on Linux: Chromium draws the windows, the desktop's own programs do the rest. */
export function createChromiumShell(settings: ShellSettings): DesktopShell {
  const { name, version, packaged, scriptRuntime } = settings;
  const folders = desktopFolders(settings);
  // `Browser` keeps this very object and reads it again at each start, so later changes must be
  // made in place; a copy would go unnoticed.
  const browserSettings: BrowserSettings = {
    name,
    id: settings.id,
    path: settings.browserPath,
    folder: join(folders.userData, "browser"),
    hardwareAcceleration: true,
    crashDir: settings.crashDir,
    debuggingPort: settings.debuggingPort,
  };
  const childGone = new Signal<[ChildProcessGone]>();
  const schemes = new Schemes();
  const navigation = new Navigation(schemes);
  const browser = new Browser(browserSettings, {
    onOutput(line) {
      // Most lines yield nothing. One with `exit_code=9` for the GPU process gives 9 & 0x7f = 9,
      // hence the reason "killed".
      const gone = childProcessGone(line);
      if (gone) childGone.emit(gone);
    },
    onWindowRefused: (url) => navigation.windowRefused(url),
  });
  const colorScheme = new ColorScheme();
  // "My App" at version 1.2.0 becomes "MyApp/1.2.0".
  const product = `${name.replaceAll(" ", "")}/${version}`;
  const windows = new ChromiumWindows({
    product,
    inDevelopment: !packaged,
    browser,
    schemes,
    navigation,
    colorScheme,
  });
  const instance = new SingleInstance(folders.userData);
  // Closing is final: afterwards `openWindow` throws instead of starting the browser again.
  const quitting = new Quitting(settings.relaunchCommand, () => browser.close());

  return {
    app: {
      name,
      version,
      packaged,
      platform: process.platform,
      arch: process.arch,
      folders,
      scriptRuntime,
      acquireSingleInstance: () => instance.acquire(),
      onSecondInstance: instance.onSecond,
      // Counts from the browser's next start, which then adds `--disable-gpu`; a browser that
      // already runs keeps its flags.
      disableHardwareAcceleration() {
        browserSettings.hardwareAcceleration = false;
      },
      async start() {
        findBrowser(browserSettings);
        // A plain field, so setting it updates no open page; pages get it when the colour scheme
        // is next applied to them.
        colorScheme.isDesktopDark = await isDesktopDark();
      },
      // Only macOS has a dock whose icon asks for a window.
      onActivate: () => () => undefined,
      onAllWindowsClosed: windows.onAllClosed,
      onBeforeQuit: quitting.onBeforeQuit,
      quit: quitting.quit,
      exit: quitting.exit,
      relaunch: quitting.relaunch,
      onChildProcessGone: childGone.listen,
      openExternal,
      setColorScheme: (source) => colorScheme.set(source),
      prefersDark: () => colorScheme.isDark,
    },
    windows,
    schemes,
    dialogs: new DesktopDialogs(name),
    notifications: new DesktopNotifications(name),
  };
}
