import type { ShellWindow } from "#shell/port.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

const STARTUP_SNAPSHOT_DELAY_MS = 5000;
const BODY_TEXT_PREVIEW_CHARS = 500;
const ROOT_HTML_PREVIEW_CHARS = 1000;
/** On the document for as long as its boot screen shows. */
const BOOT_MARKER_ATTRIBUTE = "data-orvek-boot";

export type RendererSnapshot = ReturnType<typeof readPage>;

/** Looks at every page a while after it has loaded: one without any content is what users call a white screen. */
export function watchStartupSnapshots(window: ShellWindow): void {
  const timers = new Set<NodeJS.Timeout>();
  window.onLoadFinished(() => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      takeSnapshot(window);
    }, STARTUP_SNAPSHOT_DELAY_MS).unref();
    timers.add(timer);
  });
  window.onClosed(() => {
    for (const timer of timers) clearTimeout(timer);
  });
}

export function isWhiteScreen(snapshot: RendererSnapshot): boolean {
  return !snapshot.booting && (!snapshot.rootChildCount || !snapshot.bodyTextLength);
}

export function rendererSnapshotScript(): string {
  const limits = { text: BODY_TEXT_PREVIEW_CHARS, html: ROOT_HTML_PREVIEW_CHARS };
  return `(${readPage})(${JSON.stringify(BOOT_MARKER_ATTRIBUTE)}, ${JSON.stringify(limits)})`;
}

async function takeSnapshot(window: ShellWindow): Promise<void> {
  const windowId = window.id;
  try {
    const whole = (await window.evaluate(rendererSnapshotScript())) as RendererSnapshot;
    const { bodyTextPreview, rootHtmlPreview, ...snapshot } = whole;
    appendDesktopLog("renderer.startupSnapshot", { windowId, snapshot });
    if (isWhiteScreen(whole)) {
      appendDesktopLog("renderer.whiteScreenSuspected", { windowId, snapshot: whole }, "warn");
    }
  } catch (error) {
    appendDesktopLog("renderer.snapshot.failed", { windowId, error: serializeError(error) }, "warn");
  }
}

/** Travels to the page as text, so it may use nothing from outside itself. */
function readPage(bootMarker: string, limits: { text: number; html: number }) {
  const root = document.getElementById("root");
  // biome-ignore lint/performance/useDomNodeTextContent: what can be seen is what tells a blank page
  const text = (document.body?.innerText ?? "").trim();

  function countRules(sheet: CSSStyleSheet): number | "inaccessible" | null {
    try {
      return sheet.cssRules?.length ?? null;
    } catch {
      return "inaccessible";
    }
  }

  return {
    href: location.href,
    title: document.title,
    readyState: document.readyState,
    booting: document.documentElement.hasAttribute(bootMarker),
    bodyTextLength: text.length,
    rootChildCount: root?.childElementCount ?? null,
    bodyTextPreview: text.slice(0, limits.text),
    rootHtmlPreview: root?.innerHTML.slice(0, limits.html) ?? null,
    scriptCount: document.scripts.length,
    stylesheetCount: document.styleSheets.length,
    styles: [...document.styleSheets].map((sheet) => ({ href: sheet.href, rules: countRules(sheet) })),
  };
}
