/*
 * Decides where an address may open. The program's own pages, and those of the development server,
 * may load in the window; other navigations and all requests for a new window go through route. It
 * hands web addresses to the browser and only logs the rest. When the browser can't be opened, the
 * user gets the address to copy.
 */
import { ORVEK_APP_HOST, ORVEK_APP_SCHEME } from "#service-api/origins.ts";
import type { DesktopShell } from "#shell/port.ts";
import { APP_NAME, DEV_SERVER_URL } from "../build.ts";
import { serializeError } from "../log/bounded-fields.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";

const SAFE_EXTERNAL_PROTOCOLS = new Set(["http:", "https:"]);

/** By the language of a page. */
const NOT_OPENED = {
  en: "This address could not be opened in a browser:",
  "zh-CN": "无法在浏览器中打开此地址：",
};

export function isSafeExternalUrl(address: string): boolean {
  // An address that doesn't parse is turned down too, as is "mailto:".
  return SAFE_EXTERNAL_PROTOCOLS.has(URL.parse(address)?.protocol ?? "");
}

/** Top-level pages stay with the program's own bundle, or with the page server of a run from source. */
export function isAllowedNavigation(address: string, developmentOrigin?: string): boolean {
  const url = URL.parse(address);
  if (!url) return false;
  if (url.protocol === `${ORVEK_APP_SCHEME}:`) return url.host === ORVEK_APP_HOST;
  // An origin includes the port, so another port on the same host is refused. Without a
  // development origin, so is everything that reaches this line.
  return developmentOrigin !== undefined && URL.parse(developmentOrigin)?.origin === url.origin;
}

export function installNavigationGuard(shell: DesktopShell): void {
  const route = (url: string, via: "window-open" | "will-navigate") => {
    if (!isSafeExternalUrl(url)) {
      appendDesktopLog("nav.deny", { url, via });
      return;
    }
    appendDesktopLog("nav.external", { url, via });
    shell.app.openExternal(url).catch((error) => {
      appendDesktopLog("nav.external.failed", { url, error: serializeError(error) }, "warn");
      return showAddress(shell, url);
    });
  };
  shell.windows.onWindowOpen((url) => route(url, "window-open"));
  shell.windows.setNavigationGuard(
    (url) => isAllowedNavigation(url, DEV_SERVER_URL),
    (url) => route(url, "will-navigate"),
  );
}

async function showAddress({ dialogs, windows }: DesktopShell, url: string): Promise<void> {
  // With no window, or a page that can't answer, this is undefined and the text is English. The
  // match is exact, so "zh-TW" gets English as well.
  const language = await windows
    .all()[0]
    ?.evaluate("document.documentElement.lang")
    .catch(() => undefined);
  await dialogs.showToCopy(APP_NAME, NOT_OPENED[language === "zh-CN" ? language : "en"], url);
}
