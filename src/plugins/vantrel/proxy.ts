import type { Context } from "hono";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { tenantCookie } from "#vantrel-sdk/cloud/executor.ts";
import { fetchWithSslVerification } from "#vantrel-sdk/core/http.ts";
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

/** Passing on a stream takes milliseconds, which would be most of the time of a usual answer. */
const LONGEST_SHORT_BODY = 256 * 1024;

/**
 * The pages' way to the platform: they know neither its address nor the user's keys. What it answers passes through as it
 * comes.
 */
export async function passToPlatform(c: Context): Promise<Response> {
  const { raw } = c.req;
  const target = targetOf(raw.url);
  const authorization = await authorizations.read();
  const isKept = Number(raw.headers.get("content-length") ?? Number.POSITIVE_INFINITY) <= LARGEST_KEPT_BODY;
  const body = raw.body && (isKept ? await raw.bytes() : raw.body);

  const send = async ({ credentials, tenantId }: VantrelAuthorization) => {
    const begun = new AbortController();
    const timer = setTimeout(() => begun.abort(new Error("岚序长时间没有响应")), VANTREL_PROXY_TIMEOUT_MS);
    try {
      return await fetchWithSslVerification(credentials.verify_ssl)(
        withoutTrailingSlashes(credentials.backend_base_url) + target,
        {
          method: raw.method,
          headers: headersOf(raw.headers, { credentials, tenantId }),
          body,
          duplex: "half",
          redirect: "manual",
          signal: AbortSignal.any([begun.signal, raw.signal]),
        },
      );
    } finally {
      clearTimeout(timer);
    }
  };

  let answer = await send(authorization);
  if (answer.status === 401 && (!body || isKept)) {
    await answer.body?.cancel();
    answer = await send(await authorizations.renew(authorization));
  }
  const isShort =
    Number(answer.headers.get("content-length") ?? Number.POSITIVE_INFINITY) <= LONGEST_SHORT_BODY;
  return new Response(
    isShort && answer.body ? await answer.arrayBuffer() : (answer.body as ReadableStream | null),
    {
      status: answer.status,
      headers: {
        "content-type": answer.headers.get("content-type") ?? "application/json",
        // A file of the platform's that is opened as a page must not speak in the service's name.
        "content-security-policy": "sandbox",
        "x-content-type-options": "nosniff",
      },
    },
  );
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
    authorization: `${type} ${token}`,
    "x-vantrel-api-format": "pascal",
    "vantrel-api": "true",
    ...(tenantId && { cookie: tenantCookie(tenantId) }),
  };
}
