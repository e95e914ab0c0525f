/**
 * Starts the page: a boot screen at once, and the app as soon as the background service answers. The app's script, with
 * every library that it needs, loads meanwhile.
 */
import { BOOT_MARKER_ATTRIBUTE, readSavedThemeSource, showBootScreen } from "./boot/boot-screen.ts";
import { desktop, logBootEvent, reportRenderPhase } from "./boot/log-boot-event.ts";

const MOUNT_SNAPSHOT_DELAY_MS = 3000;

const rootElement = document.getElementById("root");

desktop?.setThemeSource?.(readSavedThemeSource() ?? "system");
logBootEvent("renderer.boot", {
  apiBase: desktop?.apiBase ?? "",
  href: location.href,
  userAgent: navigator.userAgent,
  hasRoot: rootElement !== null,
});
reportPaints();

if (!rootElement) throw new Error('The page has no element "root".');
document.documentElement.setAttribute(BOOT_MARKER_ATTRIBUTE, "");
showBootScreen(rootElement);
reportRenderPhase("boot");

const app = import("./start-app.tsx");
await serverReady();
const { startApp } = await app;
logBootEvent("renderer.app.renderRequested");
document.documentElement.removeAttribute(BOOT_MARKER_ATTRIBUTE);
startApp(rootElement);
setTimeout(() => {
  desktop?.log?.("renderer.mountSnapshot", {
    scheduledDelayMs: MOUNT_SNAPSHOT_DELAY_MS,
    href: location.href,
    // biome-ignore lint/performance/useDomNodeTextContent: what can be seen is what tells a blank page
    bodyTextLength: document.body.innerText.trim().length,
    rootChildCount: rootElement.childElementCount,
  });
}, MOUNT_SNAPSHOT_DELAY_MS);

function reportPaints(): void {
  if (!PerformanceObserver.supportedEntryTypes.includes("paint")) return;
  const observer = new PerformanceObserver((list) => {
    for (const { name, startTime } of list.getEntries()) {
      logBootEvent("renderer.document.paint", { name, startTimeMs: startTime });
      if (name === "first-contentful-paint") observer.disconnect();
    }
  });
  observer.observe({ type: "paint", buffered: true });
}

/** A service that doesn't start is the host's business; the app shows what it can't reach. */
async function serverReady(): Promise<void> {
  const start = performance.now();
  logBootEvent("renderer.serverReady.wait", { hasBridge: desktop?.whenServerReady !== undefined });
  try {
    await desktop?.whenServerReady?.();
    logBootEvent("renderer.serverReady.resolved", { durationMs: performance.now() - start });
  } catch (error) {
    desktop?.log?.("renderer.serverReady.failed", { error: String(error) });
  }
}
