/*
 * Exposes conversations over HTTP: each handler checks its input, calls one method and answers
 * with JSON, or with an empty 204 after a rename or deletion. Failures thrown on the way are left
 * to the app's error handling.
 */
import { Hono } from "hono";
import { z } from "zod";
import { fullPath, readJson, wholeNumberQuery } from "../http/input.ts";
import type { Conversations } from "./conversations.ts";

const DEFAULT_PAGE_SIZE = 20;

/**
 * Unknown keys in extra are kept and end up stored with the conversation, while unknown ones
 * beside it are dropped.
 */
const newConversation = z.object({
  name: z.string().default(""),
  extra: z.looseObject({
    backend: z.string().optional(),
    workspace: fullPath.or(z.literal("")).default(""),
    workspaceId: z.string().optional(),
  }),
  model: z.object({ id: z.string(), use_model: z.string() }).optional(),
});
/**
 * Trimmed before it is measured, so a name of spaces is refused.
 */
const renaming = z.object({ name: z.string().trim().min(1, "The conversation needs a name.") });

export interface ConversationRoutesOptions {
  conversations: Conversations;
  /** A prompt will follow in a moment. */
  onCreated(id: string): void;
}

export function conversationRoutes({ conversations, onCreated }: ConversationRoutesOptions) {
  // Hono tries routes in the order they are added, so the fixed paths must stand before "/:id", or
  // "search" would be taken for an id.
  return new Hono()
    .get("/", (c) =>
      c.json(
        conversations.list(
          c.req.query("workspace"),
          wholeNumberQuery(c, "offset", 0),
          wholeNumberQuery(c, "limit", DEFAULT_PAGE_SIZE),
        ),
      ),
    )
    .post("/", async (c) => {
      const conversation = conversations.create(await readJson(c, newConversation));
      // Runs before the response is sent, so it precedes any prompt from a client that waits for
      // the id.
      onCreated(conversation.id);
      return c.json(conversation, 201);
    })
    .get("/search", (c) =>
      c.json(
        conversations.search(
          c.req.query("q") ?? "",
          wholeNumberQuery(c, "offset", 0),
          wholeNumberQuery(c, "limit", DEFAULT_PAGE_SIZE),
        ),
      ),
    )
    .get("/waiting", (c) => c.json(conversations.waiting()))
    .get("/by-cwd", (c) => c.json(conversations.findByFolder(c.req.query("cwd") ?? "") ?? null))
    .get("/:id", (c) => c.json(conversations.get(c.req.param("id"))))
    .patch("/:id", async (c) => {
      const { name } = await readJson(c, renaming);
      conversations.rename(c.req.param("id"), name);
      return c.body(null, 204);
    })
    .delete("/:id", async (c) => {
      await conversations.remove(c.req.param("id"));
      return c.body(null, 204);
    });
}
