/*
 * Maps HTTP requests about one conversation to calls on the live conversations, with request
 * bodies checked by zod first. Handlers that stream write to Node's own response in c.env.outgoing
 * and return RESPONSE_ALREADY_SENT, so that Hono doesn't answer a second time. Plain commands
 * answer 204 without a body. What a handler throws before it has written anything is left to the
 * error handling above it, except where a window can only make sense of a stream or a cut
 * connection.
 */
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { HttpBindings } from "@hono/node-server";
import { RESPONSE_ALREADY_SENT } from "@hono/node-server/utils/response";
import { Hono } from "hono";
import { z } from "zod";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { EventStream } from "../http/event-stream.ts";
import { answerFromAgent, failureWords } from "../http/failures.ts";
import { fullPath, readJson } from "../http/input.ts";
import { frameText } from "./frame-log.ts";
import type { LiveConversations } from "./live-conversations.ts";

/** Counts as a sign of life with every reader and means nothing to any. */
const HEARTBEAT = "data: {}\n\n";

const prompt = z.object({ content: z.string(), files: z.array(fullPath).default([]) });
const queuedMessage = z.object({ text: z.string(), files: z.array(z.string()).default([]) });
const permissionAnswer = z.object({ requestId: z.string(), optionId: z.string() });
const elicitationAnswer = z.object({
  requestId: z.string(),
  action: z.enum(["accept", "cancel"]),
  content: z.record(z.string(), z.unknown()).optional(),
});
const option = z.object({ configId: z.string(), value: z.string() });

/** What goes on in a conversation; mounted below its address. */
export function turnRoutes(live: LiveConversations) {
  return new Hono<{ Bindings: HttpBindings }>()
    .get("/:id/messages", async (c) => {
      // Comes before the headers: what this call throws can still get a status of its own, while a
      // failure in the pipeline comes after the 200.
      const transcript = live.readTranscript(c.req.param("id"));
      c.env.outgoing.writeHead(200, { "Content-Type": "application/json" });
      // The source reads only one piece ahead, so a slow reader holds back the reading instead of
      // filling memory.
      await pipeline(Readable.from(transcript, { highWaterMark: 1 }), c.env.outgoing).catch(ignoreLostReader);
      return RESPONSE_ALREADY_SENT;
    })
    .post("/:id/messages", async (c) => {
      // A window understands only a stream here, so whatever goes wrong is told in one.
      const body = await readJson(c, prompt).catch((error: ServiceFailure) => error);
      const stream = new EventStream(c.env.outgoing, HEARTBEAT);
      try {
        // The failure of readJson was kept as a value because the stream must be open before it
        // can be told. Thrown here, it reaches the same catch as a refused prompt.
        if (body instanceof Error) throw body;
        live.get(c.req.param("id")).prompt({ text: body.content, files: body.files }, stream);
      } catch (error) {
        const { error: message, code, values } = failureWords(error);
        stream.send(frameText({ name: "error", payload: { message, errorCode: code, errorValues: values } }));
        stream.end();
        // A ServiceFailure is an expected refusal and has now been told. Anything else is passed
        // on as well, but only after the window has got its error frame and the end of its stream.
        if (!(error instanceof ServiceFailure)) throw error;
      }
      return RESPONSE_ALREADY_SENT;
    })
    .get("/:id/events", (c) => {
      try {
        const conversation = live.get(c.req.param("id"));
        // EventSource sends the header by itself when it reconnects but can't set one on its first
        // connection, hence the query. With || an empty header counts as none.
        const lastId = c.req.header("last-event-id") || c.req.query("after");
        conversation.follow(new EventStream(c.env.outgoing, HEARTBEAT), lastId);
      } catch (error) {
        // A missing conversation does get a final answer, since asking again wouldn't bring it
        // back.
        if (error instanceof ServiceFailure && error.status === 404) throw error;
        // Any answer would be the last that a window asks for; a cut connection is tried again.
        c.env.outgoing.destroy();
      }
      return RESPONSE_ALREADY_SENT;
    })
    .post("/:id/cancel", (c) => {
      live.get(c.req.param("id")).cancel();
      return c.body(null, 204);
    })
    .post("/:id/permission", async (c) => {
      // With the id taken out, { optionId } is left, which is the shape of an answer to a
      // permission request.
      const { requestId, ...answer } = await readJson(c, permissionAnswer);
      live.get(c.req.param("id")).answer("permission", requestId, answer);
      return c.body(null, 204);
    })
    .post("/:id/elicitation", async (c) => {
      const { requestId, ...answer } = await readJson(c, elicitationAnswer);
      live.get(c.req.param("id")).answer("elicitation", requestId, answer);
      return c.body(null, 204);
    })
    .post("/:id/queue", async (c) => {
      const message = await readJson(c, queuedMessage);
      live.get(c.req.param("id")).enqueue(message);
      return c.body(null, 204);
    })
    .delete("/:id/queue/:item", (c) => {
      live.get(c.req.param("id")).withdraw(c.req.param("item"));
      return c.body(null, 204);
    })
    .post("/:id/queue/:item/steer", async (c) =>
      c.json({ message: await live.get(c.req.param("id")).steer(c.req.param("item")) }),
    )
    .get("/:id/pending-request", (c) => {
      const pending = live.get(c.req.param("id")).pendingRequest;
      return pending ? c.json(pending) : c.body(null, 204);
    })
    .post("/:id/warmup", (c) => {
      // Called only for what it throws when there is no such conversation. Nothing that warmUp
      // starts is awaited before the 204.
      live.get(c.req.param("id"));
      live.warmUp(c.req.param("id"));
      return c.body(null, 204);
    })
    .get("/:id/session-info", async (c) => c.json(await answerFromAgent(live.sessionInfo(c.req.param("id")))))
    .post("/:id/config-option", async (c) => {
      const { configId, value } = await readJson(c, option);
      const { agent } = live.get(c.req.param("id"));
      return c.json({ configOptions: await answerFromAgent(agent.setOption(configId, value)) });
    });
}

/**
 * pipeline fails with this code when the response closes before the transcript is through, which
 * means that the window has gone. Other errors must still surface.
 */
function ignoreLostReader(error: NodeJS.ErrnoException): void {
  if (error.code !== "ERR_STREAM_PREMATURE_CLOSE") throw error;
}
