/*
 * Lets a sub-agent ask the user for permission over HTTP: the session in the query finds the
 * conversation, and the request stays open until askPermission has its answer, the id of an
 * option.
 */
import { Hono } from "hono";
import { z } from "zod";
import { readJson, readQuery } from "../http/input.ts";
import type { LiveConversations } from "./live-conversations.ts";

const place = z.object({ session: z.string() });
/**
 * Further fields of toolCall are kept, while those of an option beyond these three are dropped.
 */
const permission = z.object({
  toolCall: z.looseObject({ toolCallId: z.string() }),
  options: z.array(z.object({ optionId: z.string(), name: z.string(), kind: z.string() })),
});

/** For agents whose sub-agents can't ask the user through the agent protocol. */
export function subAgentRoutes(live: LiveConversations) {
  return new Hono().post("/permission", async (c) => {
    const question = await readJson(c, permission);
    const optionId = await live.bySession(readQuery(c, place).session).askPermission(question);
    return c.json({ optionId });
  });
}
