/*
 * Checks requests about tool servers against schemas and passes them on to the toolServers object.
 * What comes out of the schemas has its defaults filled in, so a stdio server without args arrives
 * with an empty list.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { BuiltinMcpServer } from "#service-api/mcp.ts";
import { check, plainText, readJson } from "../http/input.ts";
import type { ToolServers } from "./tool-servers.ts";

const text = plainText.trim().min(1, "This is needed.");
const named = z.record(plainText, plainText).default({});
/**
 * URL.parse gives null for a malformed address, which then fails the pattern like "ftp:" does.
 */
const address = text.refine(
  (url) => /^https?:$/.test(URL.parse(url)?.protocol ?? ""),
  "The address must begin with http:// or https://.",
);
const toolServer = z.discriminatedUnion("transport", [
  z.object({
    name: text,
    transport: z.literal("stdio"),
    command: text,
    args: z.array(plainText).default([]),
    env: named,
  }),
  z.object({ name: text, transport: z.enum(["http", "sse"]), url: address, headers: named }),
]);
/**
 * Strict, so that a body with enabled and further fields is refused instead of half applied.
 */
const choice = z.strictObject({ enabled: z.boolean() });

export interface ToolServerRoutesOptions {
  toolServers: ToolServers;
  /** Those that come with the program. */
  builtin(): BuiltinMcpServer[];
}

export function toolServerRoutes({ toolServers, builtin }: ToolServerRoutesOptions) {
  return new Hono()
    .get("/", (c) => c.json({ builtin: builtin(), servers: toolServers.all() }))
    .post("/", async (c) => c.json(await toolServers.create(await readJson(c, toolServer)), 201))
    .patch("/:id", async (c) => {
      const id = c.req.param("id");
      // Read loosely at first, because two kinds of body share this route.
      const change = await readJson(c, z.record(z.string(), z.unknown()));
      // Without enabled the body must be a whole server: it replaces the old input, and omitted
      // headers become empty rather than staying.
      return c.json(
        "enabled" in change
          ? await toolServers.setEnabled(id, check(change, choice).enabled)
          : await toolServers.change(id, check(change, toolServer)),
      );
    })
    .delete("/:id", async (c) => {
      await toolServers.remove(c.req.param("id"));
      return c.body(null, 204);
    })
    .post("/:id/check", async (c) => c.json(await toolServers.check(c.req.param("id"))));
}
