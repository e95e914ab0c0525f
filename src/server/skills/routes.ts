/*
 * Turns HTTP requests into calls on the skills object it is given, answering reads with JSON and
 * changes with an empty 204 once the awaited call is done. No handler catches a failure, so a
 * refused change never reaches its 204.
 */
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { z } from "zod";
import { fullPath, plainText, readJson } from "../http/input.ts";
import type { Skills } from "./skills.ts";

export function skillRoutes(skills: Skills) {
  return new Hono<{ Bindings: HttpBindings }>()
    .get("/", (c) => c.json(skills.list()))
    .post("/upload", async (c) => {
      // Takes Node's own request, whose body can be read only once, so nothing may consume it
      // before this.
      await skills.upload(c.env.incoming);
      return c.body(null, 204);
    })
    .post("/install", async (c) => {
      await skills.installFrom((await readJson(c, z.object({ sourcePath: fullPath }))).sourcePath);
      return c.body(null, 204);
    })
    .get("/marketplace", async (c) => c.json(await skills.offers()))
    .post("/marketplace/install", async (c) => {
      // The id is also the name the package's SKILL.md must carry; another name ends in a 502.
      await skills.installFromMarket((await readJson(c, z.object({ id: plainText }))).id);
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
