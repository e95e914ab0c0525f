import type { Protocol } from "devtools-protocol";
import type { SchemeResponse } from "../port.ts";
import type { Session } from "./pipe.ts";
import { plainResponse, type Schemes } from "./schemes.ts";

type Paused = Protocol.Fetch.RequestPausedEvent;

/** What a page may load, and who hears how it went. */
export interface LoadingRules {
  /** Whether this frame may show a document from one of the browser's addresses. */
  mayShow(frameId: string, url: string): boolean;
  /** Whether this frame's own scripts have the rights of the program's page. */
  isTrusted(frameId: string): Promise<boolean>;
  onDocumentFailed(frameId: string, url: string, reason: string): void;
}

/**
 * Stands between a page and everything that it loads. Requests for the program's own schemes are answered here, inside
 * the browser's protocol and without any open port; documents are let through or refused.
 */
export async function interceptRequests(session: Session, schemes: Schemes, rules: LoadingRules) {
  session.on("Fetch.requestPaused", (paused) => {
    decide(session, schemes, rules, paused).catch(() => {
      // The page has gone in the meantime, and nobody waits for this request any more.
    });
  });
  await session.send("Fetch.enable", {
    patterns: [
      ...schemes.patterns.map((urlPattern) => ({ urlPattern })),
      { resourceType: "Document", requestStage: "Request" },
      { resourceType: "Document", requestStage: "Response" },
    ],
  });
}

async function decide(session: Session, schemes: Schemes, rules: LoadingRules, paused: Paused) {
  const { requestId, request, frameId, responseErrorReason, responseStatusCode } = paused;
  if (responseErrorReason) rules.onDocumentFailed(frameId, request.url, responseErrorReason);
  if (responseErrorReason || responseStatusCode !== undefined) {
    return session.send("Fetch.continueRequest", { requestId });
  }
  if (paused.resourceType === "Document" && !rules.mayShow(frameId, request.url)) {
    // To the page it's as if it had never asked to go there.
    return session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }
  const url = schemes.programUrl(request.url);
  const scheme = schemes.of(url);
  if (!scheme) return session.send("Fetch.continueRequest", { requestId });
  if (scheme.streaming) {
    // A document at such an address could read all others there, whoever wrote it.
    const isServed = paused.resourceType !== "Document" && (await rules.isTrusted(frameId));
    if (!isServed) return fulfill(session, requestId, plainResponse(403, "Forbidden"));
    const from = await schemes.streamFrom(url, request.headers);
    return session.send("Fetch.continueRequest", {
      requestId,
      url: from.url,
      headers: headerList(from.headers),
    });
  }
  const headers = lowerCased(request.headers);
  return fulfill(session, requestId, await schemes.answer({ url, method: request.method, headers }));
}

async function fulfill(session: Session, requestId: string, response: SchemeResponse) {
  await session.send("Fetch.fulfillRequest", {
    requestId,
    responseCode: response.status,
    responseHeaders: headerList(response.headers),
    body: await base64(response.body),
  });
}

function headerList(headers: Record<string, string>): Protocol.Fetch.HeaderEntry[] {
  return Object.entries(headers).map(([name, value]) => ({ name, value }));
}

function lowerCased(headers: Record<string, string>): Record<string, string> {
  return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
}

async function base64(body: SchemeResponse["body"]): Promise<string | undefined> {
  if (body === undefined) return undefined;
  if (typeof body === "string") return Buffer.from(body).toString("base64");
  const bytes = body instanceof Uint8Array ? body : await new Response(body).bytes();
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString("base64");
}
