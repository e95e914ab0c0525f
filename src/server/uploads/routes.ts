/*
 * Takes one file posted for the conversation named in the query and answers the absolute path
 * where it now lies.
 */
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import type { Uploads } from "./uploads.ts";

export function uploadRoutes(uploads: Uploads) {
  return new Hono<{ Bindings: HttpBindings }>().post("/upload", async (c) => {
    const absPath = await uploads.receive(c.req.query("conversation") ?? "", c.env.incoming);
    return c.json({ success: true, data: { absPath } });
  });
}
