import { Hono } from "hono";

export function pluginRoutes() {
  return new Hono().get("/", (c) => c.json({ plugins: [] }));
}
