/*
 * Maps HTTP requests to calls of the specialists object and catches none of its failures here.
 * Changes are awaited before the empty 204 goes out. The upload hands over Node's raw request,
 * hence the HttpBindings, so its body must not have been consumed before.
 */
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import type { Specialists } from "./specialists.ts";

export function specialistRoutes(specialists: Specialists) {
  return new Hono<{ Bindings: HttpBindings }>()
    .get("/", (c) => c.json(specialists.list()))
    .get("/:name/content", (c) => c.json({ content: specialists.content(c.req.param("name")) }))
    .post("/upload", async (c) => {
      await specialists.upload(c.env.incoming);
      return c.body(null, 204);
    })
    .post("/:name/enable", async (c) => {
      await specialists.setEnabled(c.req.param("name"), true);
      return c.body(null, 204);
    })
    .post("/:name/disable", async (c) => {
      await specialists.setEnabled(c.req.param("name"), false);
      return c.body(null, 204);
    })
    .delete("/:name", async (c) => {
      await specialists.remove(c.req.param("name"));
      return c.body(null, 204);
    });
}
