/** Starts the page: a boot screen at once, and the app as soon as the background service answers. */
import { lazy, StrictMode, Suspense } from "react";
import { createRoot } from "react-dom/client";
import type { DesktopBridge, ThemeSource } from "#bridge/desktop.ts";
import { version } from "../../package.json" with { type: "json" };
import type { AppRootProps } from "./app-root.tsx";
import { BOOT_MARKER_ATTRIBUTE, BootScreen } from "./boot/boot-screen.tsx";
import { desktop, logBootEvent } from "./boot/log-boot-event.ts";
import { RELEASE_FEATURES } from "./boot/release-features.ts";
import { RenderPhaseMarker } from "./boot/render-phase-marker.tsx";
import { subscribeThemeChanges, useAppStateStore } from "./stores/app-state.ts";
import { textsReady } from "./translations/setup.ts";
import { createWorkspaceFileSystem } from "./workspace-file-system.ts";

const MOUNT_SNAPSHOT_DELAY_MS = 3000;
/**
 * The script is fetched when such a page is first drawn, not at the start. `lazy` wants a default
 * export, so the named one is wrapped as such.
 */
const DesktopWebPage = lazy(async () => ({
  default: (await import("./web-page/desktop-web-page.tsx")).DesktopWebPage,
}));

const apiBase = desktop?.apiBase ?? "";
const rootElement = document.getElementById("root");

// The host gets the saved theme once here, and later changes through the subscription that
// follows.
desktop?.setThemeSource?.(savedThemeSource());
subscribeThemeChanges((theme) => desktop?.setThemeSource?.(theme));

logBootEvent("renderer.boot", {
  apiBase,
  href: location.href,
  userAgent: navigator.userAgent,
  hasRoot: rootElement !== null,
});
reportPaints();

// Comes after the first log entry, so that a missing root is on record as `hasRoot: false` before
// the start breaks off.
if (!rootElement) throw new Error('The page has no element "root".');
/**
 * One root serves both the boot screen and the app: renderApp draws into it again, and that
 * replaces the boot screen.
 */
const root = createRoot(rootElement);
document.documentElement.setAttribute(BOOT_MARKER_ATTRIBUTE, "");
root.render(
  <RenderPhaseMarker phase="boot">
    <BootScreen />
  </RenderPhaseMarker>,
);

// The app's own script loads while the service starts.
const app = import("./app-root.tsx");
// The import above is already running, so the two waits overlap: a service that takes 2 s and a
// script that takes 1.5 s cost about 2 s together, not 3.5 s.
await serverReady();
await renderApp();

/**
 * The host knows just three sources, so a stored theme other than light or dark is told to it as
 * "system".
 */
function savedThemeSource(): ThemeSource {
  const { theme } = useAppStateStore.getState();
  return theme === "light" || theme === "dark" ? theme : "system";
}

function reportPaints(): void {
  if (!PerformanceObserver.supportedEntryTypes.includes("paint")) return;
  const observer = new PerformanceObserver((list) => {
    for (const { name, startTime } of list.getEntries()) {
      logBootEvent("renderer.document.paint", { name, startTimeMs: startTime });
      if (name === "first-contentful-paint") observer.disconnect();
    }
  });
  // `buffered` also delivers paints from before this script ran. The first contentful paint is the
  // last one of interest, so the observer stops there.
  observer.observe({ type: "paint", buffered: true });
}

/** A service that doesn't start is the host's business; the app shows what it can't reach. */
async function serverReady(): Promise<void> {
  const start = performance.now();
  logBootEvent("renderer.serverReady.wait", { hasBridge: desktop?.whenServerReady !== undefined });
  // A failure is logged and swallowed here, so renderApp runs either way. Without a bridge there
  // is nothing to wait for and this goes on at once.
  try {
    await desktop?.whenServerReady?.();
    logBootEvent("renderer.serverReady.resolved", { durationMs: performance.now() - start });
  } catch (error) {
    desktop?.log?.("renderer.serverReady.failed", { error: String(error) });
  }
}

async function renderApp(): Promise<void> {
  // Waits for the translations as well as the script, so that the first render of the app already
  // has its texts.
  const [{ AppRoot }] = await Promise.all([app, textsReady]);
  logBootEvent("renderer.app.renderRequested");
  document.documentElement.removeAttribute(BOOT_MARKER_ATTRIBUTE);
  // The outermost element changes from the marker to StrictMode, so React takes the boot tree down
  // and mounts the app's marker afresh. StrictMode may run effects twice in development; the
  // marker remembers its phase and reports it once.
  root.render(
    <StrictMode>
      <RenderPhaseMarker phase="app">
        <AppRoot {...hostProps()} />
      </RenderPhaseMarker>
    </StrictMode>,
  );
  // Counted from the request to render, not from its completion, so the entry is also written when
  // the app has failed to draw.
  setTimeout(() => {
    desktop?.log?.("renderer.mountSnapshot", {
      scheduledDelayMs: MOUNT_SNAPSHOT_DELAY_MS,
      href: location.href,
      // biome-ignore lint/performance/useDomNodeTextContent: what can be seen is what tells a blank page
      bodyTextLength: document.body.innerText.trim().length,
      rootChildCount: rootElement?.childElementCount ?? null,
    });
  }, MOUNT_SNAPSHOT_DELAY_MS);
}

/**
 * What the bridge offers decides what the app gets: where a member is absent, `&&` leaves the prop
 * undefined and the feature stays out. Without `embedWebPage`, AppRoot falls back to its frame.
 */
function hostProps(): AppRootProps {
  const fs = desktop?.fs;
  const isMac = navigator.userAgent.includes("Macintosh");
  return {
    apiBaseUrl: apiBase,
    useHashRouter: true,
    appVersion: version,
    assetPrefix: "./v",
    showAgentSetting: RELEASE_FEATURES.showAgentSetting,
    sidebarTriggerOffsetClassName: "ml-18",
    sidebarBrandOffsetClassName: isMac ? "mt-10" : undefined,
    directoryPicker: desktop?.selectDirectory && (() => pickDirectory(desktop as DesktopBridge)),
    fileSystemProviderFactory: fs && ((workspace) => createWorkspaceFileSystem(fs, workspace)),
    desktopNotifications: desktop?.notifications,
    desktopSettings: desktop?.relaunchApp && (desktop as DesktopBridge),
    renderWebPage:
      desktop?.embedWebPage &&
      ((page) => (
        <Suspense>
          <DesktopWebPage {...page} />
        </Suspense>
      )),
  };
}

/**
 * Null passes through when no path was chosen. The name is the last piece between slashes of
 * either kind: "/work/notes/" gives "notes", since the piece after the final slash is skipped. A
 * path of slashes alone, such as "/", has no such piece and serves as its own name.
 */
async function pickDirectory(bridge: DesktopBridge) {
  const path = await bridge.selectDirectory();
  if (path === null) return null;
  return { name: path.split(/[/\\]/).findLast((piece) => piece !== "") ?? path, path };
}
