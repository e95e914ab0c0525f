import type { IncomingHttpHeaders } from "node:http";
import type { HttpBindings } from "@hono/node-server";
import type { MiddlewareHandler } from "hono";
import { isOwnUser } from "./own-user.ts";

const METHODS = "GET, POST, PUT, PATCH, DELETE";
const HEADERS = "content-type, accept, last-event-id";
const PREFLIGHT_KEPT_S = 600;
/** What a browser sends when no other site had a hand in the request. */
const OWN_FETCH_SITES: readonly unknown[] = [undefined, "same-origin", "none"];

/**
 * The service can start programs and knows keys, and every web page that the user opens in a browser can reach its port,
 * and so can everybody else who works on this machine. Only the program's own pages get in, and whoever is no browser and
 * runs for the same user: agents and their hooks send none of these headers.
 */
export function guardOrigin(appOrigins: readonly string[]): MiddlewareHandler<{ Bindings: HttpBindings }> {
  return async (c, next) => {
    const { incoming, outgoing } = c.env;
    const port = incoming.socket.localPort;
    if (isForeign(incoming.headers, port, appOrigins) || !(await isOwnUser(incoming.socket))) {
      return c.json(
        { error: "This address answers only the program that it belongs to.", code: "CROSS_SITE_FORBIDDEN" },
        403,
      );
    }
    // The browser would keep what it gets on the disk: conversations that are deleted later, and keys.
    outgoing.setHeader("Cache-Control", "no-store");
    const { origin } = incoming.headers;
    if (origin) {
      // On the answer itself, since event streams are written past the router.
      outgoing.setHeader("Access-Control-Allow-Origin", origin);
      outgoing.setHeader("Vary", "Origin");
    }
    if (c.req.method !== "OPTIONS") return next();
    return c.body(null, 204, {
      "Access-Control-Allow-Methods": METHODS,
      "Access-Control-Allow-Headers": HEADERS,
      "Access-Control-Max-Age": String(PREFLIGHT_KEPT_S),
      "Access-Control-Allow-Private-Network": "true",
    });
  };
}

export function isForeign(
  headers: IncomingHttpHeaders,
  port: number | undefined,
  appOrigins: readonly string[],
): boolean {
  if (!isOwnHost(headers.host, port)) return true;
  const { origin } = headers;
  if (origin === undefined) return !OWN_FETCH_SITES.includes(headers["sec-fetch-site"]);
  return !appOrigins.includes(origin) && !isOwnOrigin(origin, port);
}

/** A foreign name that leads to this machine would make a foreign page look like one of ours. */
function isOwnHost(host: string | undefined, port: number | undefined): boolean {
  const [, name, told] = /^([^:]+)(?::(\d+))?$/.exec(host ?? "") ?? [];
  return name !== undefined && Number(told ?? 80) === port && /^(127\.0\.0\.1|(.+\.)?localhost)$/i.test(name);
}

function isOwnOrigin(origin: string, port: number | undefined): boolean {
  return origin.startsWith("http://") && isOwnHost(origin.slice("http://".length), port);
}
