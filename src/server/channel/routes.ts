/*
 * Lets a client read the channel's state, replace its settings, and start or stop it, with each
 * request handed to the one Channel.
 */
import { Hono } from "hono";
import { z } from "zod";
import { readJson } from "../http/input.ts";
import type { Channel } from "./channel.ts";

/**
 * Nothing is defaulted here, so a missing field is refused; unknown keys pass through and reach
 * the update.
 */
const settings = z.looseObject({
  autoStart: z.boolean(),
  defaultWorkspaceId: z.string(),
  permissionPolicy: z.enum(["ask", "auto-approve"]),
  adapters: z.looseObject({
    feishu: z.looseObject({
      enabled: z.boolean(),
      appId: z.string().trim(),
      appSecret: z.string().trim(),
      domain: z.enum(["feishu", "lark"]),
      allowedUsers: z.array(z.string()),
      dmEnabled: z.boolean(),
      groupEnabled: z.boolean(),
      requireMention: z.boolean(),
      streamEnabled: z.boolean(),
    }),
  }),
});

export function channelRoutes(channel: Channel) {
  return new Hono()
    .get("/", (c) => c.json(channel.state()))
    .put("/settings", async (c) => c.json(channel.update(await readJson(c, settings))))
    .post("/start", async (c) => {
      // The 204 waits for the start, so a failed start isn't reported as done.
      await channel.start();
      return c.body(null, 204);
    })
    .post("/stop", async (c) => {
      await channel.stop();
      return c.body(null, 204);
    });
}
