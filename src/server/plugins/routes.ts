/*
 * Offers the plug-in list and switches over HTTP; what the calls throw is left to the error
 * handler of the app that mounts these routes.
 */
import { Hono } from "hono";
import type { Plugins } from "./plugins.ts";

export function pluginRoutes(plugins: Plugins) {
  return new Hono()
    .get("/", (c) => c.json({ plugins: plugins.list() }))
    .post("/:id/enable", async (c) => c.json(await plugins.enable(c.req.param("id"))))
    .post("/:id/disable", async (c) => {
      await plugins.disable(c.req.param("id"));
      return c.body(null, 204);
    })
    .post("/:id/redetect", async (c) => c.json(await plugins.redetect(c.req.param("id"))));
}
