/*
 * Answers requests for the program's own scheme with files from one folder. An address first goes
 * through resolveBundleFile, which gives a path or undefined, and a path then goes to the shell to
 * be served. A refused address and a file that can't be served both end as the same 404; the log
 * tells them apart.
 */
import { ORVEK_APP_HOST, ORVEK_APP_SCHEME } from "#service-api/origins.ts";
import type { DesktopShell, SchemeRequest, SchemeResponse } from "#shell/port.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { resolveWithinRoot } from "../workspace-files/resolve-within-root.ts";

const INDEX_HTML = "index.html";
const NOT_FOUND: SchemeResponse = {
  status: 404,
  headers: { "content-type": "text/plain" },
  body: "Not Found",
};

/** Serves the pages from the folder that ships beside the host. */
export function registerAppProtocolHandler(shell: DesktopShell, rendererDir: string): void {
  shell.schemes.handle(ORVEK_APP_SCHEME, async (request: SchemeRequest) => {
    const file = resolveBundleFile(request.url, rendererDir);
    if (!file) {
      appendDesktopLog("appProtocol.rejected", { url: request.url }, "warn");
      return NOT_FOUND;
    }
    try {
      // The await keeps a rejection inside this try. A bare return would hand it to the shell in
      // place of the 404.
      return await shell.schemes.serveFile(file, request);
    } catch {
      appendDesktopLog("appProtocol.notFound", { url: request.url, file }, "warn");
      return NOT_FOUND;
    }
  });
}

export function resolveBundleFile(address: string, rendererDir: string): string | undefined {
  const url = URL.parse(address);
  if (url?.protocol !== `${ORVEK_APP_SCHEME}:` || url.host !== ORVEK_APP_HOST) return undefined;
  try {
    // Decoded first, so that resolveWithinRoot sees "%2e%2e%2f" as "../". A malformed escape such
    // as "%zz" throws and ends as undefined.
    const path = decodeURIComponent(url.pathname);
    return resolveWithinRoot(rendererDir, path === "" || path === "/" ? INDEX_HTML : path);
  } catch {
    return undefined;
  }
}
