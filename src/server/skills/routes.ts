import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import type { Skills } from "./skills.ts";

export function skillRoutes(skills: Skills) {
  return new Hono<{ Bindings: HttpBindings }>()
    .get("/", (c) => c.json(skills.list()))
    .post("/upload", async (c) => {
      await skills.upload(c.env.incoming);
      return c.body(null, 204);
    })
    .post("/:name/enable", async (c) => {
      await skills.setEnabled(c.req.param("name"), true);
      return c.body(null, 204);
    })
    .post("/:name/disable", async (c) => {
      await skills.setEnabled(c.req.param("name"), false);
      return c.body(null, 204);
    })
    .delete("/:name", async (c) => {
      await skills.remove(c.req.param("name"));
      return c.body(null, 204);
    });
}
