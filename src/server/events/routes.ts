/*
 * Keeps each GET open as an event stream that the hub writes to; the returned marker stops Hono
 * from sending a response of its own.
 */
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { Hono } from "hono";
import { EventStream } from "../http/event-stream.ts";
import { GLOBAL_HEARTBEAT, type GlobalEventHub } from "./global-events.ts";

export function eventRoutes(events: GlobalEventHub) {
  return new Hono<{ Bindings: HttpBindings }>().get("/", (c) => {
    events.add(new EventStream(c.env.outgoing, GLOBAL_HEARTBEAT));
    return RESPONSE_ALREADY_SENT;
  });
}
