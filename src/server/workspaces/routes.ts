/*
 * Serves the projects over HTTP: bodies are checked against the schemas here, while the rules
 * about folders are left to `workspaces`.
 */
import { Hono } from "hono";
import { z } from "zod";
import { readJson } from "../http/input.ts";
import type { Workspaces } from "./workspaces.ts";

const name = z.string().trim().min(1, "The project needs a name.");
const newWorkspace = z.object({ name, path: z.string() });
/**
 * Either field may be absent, but a name that is sent must still hold something after trimming.
 */
const workspaceChange = newWorkspace.partial();

export function workspaceRoutes(workspaces: Workspaces) {
  return new Hono()
    .get("/", async (c) => c.json(await workspaces.list()))
    .post("/", async (c) => c.json(workspaces.create(await readJson(c, newWorkspace)), 201))
    .patch("/:id", async (c) =>
      c.json(workspaces.update(c.req.param("id"), await readJson(c, workspaceChange))),
    )
    .delete("/:id", async (c) => {
      await workspaces.remove(c.req.param("id"));
      return c.body(null, 204);
    });
}
