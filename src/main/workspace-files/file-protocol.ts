/** Raw files of a workspace by address, for pictures and whatever else pages load that way. */
import { stat } from "node:fs/promises";
import { FS_PROTOCOL } from "#service-api/origins.ts";
import type { DesktopShell, SchemeRequest, SchemeResponse, ShellSchemes } from "#shell/port.ts";
import { resolveWithinRoot } from "./resolve-within-root.ts";

const MIME_BY_EXT: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".svg": "image/svg+xml",
  ".webp": "image/webp",
};

/** Only the program's own pages get this far; the shell turns everyone else away. */
export function registerFsProtocolHandler({ schemes }: DesktopShell): void {
  schemes.handle(FS_PROTOCOL, (request) => answerFileRequest(request, schemes.serveFile));
}

export async function answerFileRequest(
  request: SchemeRequest,
  serveFile: ShellSchemes["serveFile"],
): Promise<SchemeResponse> {
  const query = new URL(request.url).searchParams;
  const root = query.get("root");
  const path = query.get("path");
  if (!root || !path) return refusal(400, "Bad Request");
  let file: string;
  try {
    file = resolveWithinRoot(root, path);
  } catch {
    return refusal(403, "Forbidden");
  }
  try {
    const facts = await stat(file);
    if (!facts.isFile()) return refusal(422, "Not a file");
    // Pages ask how large a file is, and whether it has changed, before they load it.
    const answer =
      request.method === "HEAD"
        ? { status: 200, headers: { "content-length": String(facts.size) } }
        : await serveFile(file, request);
    const headers = {
      ...answer.headers,
      "content-type": mimeForPath(file),
      "access-control-allow-origin": "*",
      "access-control-expose-headers": "etag",
      etag: `"${facts.size}-${facts.mtimeMs}"`,
      "cache-control": "no-store",
      "content-disposition": `inline; filename*=UTF-8''${encodeURIComponent(fileName(path))}`,
    };
    return { ...answer, headers };
  } catch {
    return refusal(404, "Not Found");
  }
}

export function mimeForPath(path: string): string {
  const extension = path.slice(path.lastIndexOf(".")).toLowerCase();
  return MIME_BY_EXT[extension] ?? "application/octet-stream";
}

function fileName(path: string): string {
  return path.split(/[/\\]/).findLast(Boolean) ?? "download";
}

function refusal(status: number, body: string): SchemeResponse {
  return { status, headers: { "content-type": "text/plain", "access-control-allow-origin": "*" }, body };
}
