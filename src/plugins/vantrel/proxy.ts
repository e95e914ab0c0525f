import type { ServerResponse } from "node:http";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import type { Dispatcher } from "undici";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { tenantCookie } from "#vantrel-sdk/cloud/executor.ts";
import { agentWithSslVerification } from "#vantrel-sdk/core/http.ts";
import { withoutTrailingSlashes } from "#vantrel-sdk/core/values.ts";
import { CLIENT_SOURCE_HEADERS } from "#vantrel-sdk/private/transport.ts";
import { createAuthorizations, type VantrelAuthorization } from "./sign-in/authorization.ts";

const PROXY_MARKER = "/proxy";
const PROXY_ALLOWED_PREFIXES = ["/api/v1/", "/api/v2/"];
const PROXY_FORWARD_HEADERS = ["accept", "accept-language", "content-type"];
/** Until the answer begins; after that only silence ends it, since a file may take hours. */
const VANTREL_PROXY_TIMEOUT_MS = 30_000;
/** More than one piece of an upload. What is larger passes through, and can't be sent again. */
const LARGEST_KEPT_BODY = 8 * 1024 * 1024;

const authorizations = createAuthorizations();

/**
 * The pages' way to the platform: they know neither its address nor the user's keys. The answer is written past the router,
 * whose streams would take most of the time of a short one and a hundred megabytes for a long one.
 */
export async function passToPlatform(asked: Request, outgoing: ServerResponse): Promise<void> {
  const target = targetOf(asked.url);
  const authorization = await authorizations.read();
  const isKept = Number(asked.headers.get("content-length") ?? Number.POSITIVE_INFINITY) <= LARGEST_KEPT_BODY;
  const body = asked.body && (isKept ? await asked.bytes() : Readable.fromWeb(asked.body as ReadableStream));

  async function send({ credentials, tenantId }: VantrelAuthorization) {
    const { origin, pathname } = new URL(credentials.backend_base_url);
    const begun = new AbortController();
    const timer = setTimeout(() => begun.abort(new Error("岚序长时间没有响应")), VANTREL_PROXY_TIMEOUT_MS);
    try {
      return await agentWithSslVerification(credentials.verify_ssl).request({
        origin,
        path: withoutTrailingSlashes(pathname) + target,
        method: asked.method as Dispatcher.HttpMethod,
        headers: headersOf(asked.headers, { credentials, tenantId }),
        body,
        signal: AbortSignal.any([begun.signal, asked.signal]),
      });
    } finally {
      clearTimeout(timer);
    }
  }

  let answer = await send(authorization);
  if (answer.statusCode === 401 && (!body || isKept)) {
    await answer.body.dump();
    answer = await send(await authorizations.renew(authorization));
  }
  const { "content-type": type = "application/json", "content-encoding": encoding } = answer.headers;
  outgoing.writeHead(answer.statusCode, {
    "content-type": String(type),
    ...(encoding && { "content-encoding": String(encoding) }),
    // A file of the platform's that is opened as a page must not speak in the service's name.
    "content-security-policy": "sandbox",
    "x-content-type-options": "nosniff",
  });
  // When either side breaks off, the other one sees it.
  pipeline(answer.body, outgoing).catch(() => {});
}

/**
 * What follows the marker in the address. It is judged as it will be read: whoever gets it takes steps like ".." out, and
 * some read an encoded slash as one.
 */
function targetOf(url: string): string {
  const marker = url.indexOf(PROXY_MARKER);
  const target = marker < 0 ? "" : url.slice(marker + PROXY_MARKER.length);
  const [path = ""] = target.split("?");
  const isStraight = URL.parse(`http://platform${target}`)?.pathname === path && !/%2f|%5c/i.test(path);
  if (isStraight && PROXY_ALLOWED_PREFIXES.some((prefix) => path.startsWith(prefix))) return target;
  throw new ServiceFailure(403, "不允许代理该路径", { code: "PATH_NOT_ALLOWED" });
}

function headersOf(asked: Headers, { credentials, tenantId }: VantrelAuthorization): Record<string, string> {
  const { token_type: type, access_token: token } = credentials;
  const passed = PROXY_FORWARD_HEADERS.flatMap((name) => {
    const value = asked.get(name);
    return value ? [[name, value]] : [];
  });
  return {
    ...Object.fromEntries(passed),
    ...CLIENT_SOURCE_HEADERS,
    "accept-encoding": "gzip",
    authorization: `${type} ${token}`,
    "x-vantrel-api-format": "pascal",
    "vantrel-api": "true",
    ...(tenantId && { cookie: tenantCookie(tenantId) }),
  };
}
