/** The endpoint of tool servers that are made with the protocol's own library. */

import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { Hono } from "hono";
import type { ContentfulStatusCode } from "hono/utils/http-status";
import { CallsInFlight } from "./calls-in-flight.ts";
import { CONVERSATION_HEADER } from "./entry.ts";
import { cancelledCall, type RpcMessage } from "./messages.ts";
import { withSignsOfProgress } from "./signs-of-progress.ts";

/** Refuses a request before any tool hears of it. */
export class StatelessMcpHttpError extends Error {
  readonly status: ContentfulStatusCode;

  constructor(status: ContentfulStatusCode, message: string) {
    super(message);
    this.status = status;
  }
}

/** Both of the library's server classes. */
interface ConnectableServer {
  connect(transport: Transport): Promise<void>;
}

/**
 * Every request gets a server of its own, so nothing is remembered between two of them but which calls are in flight. A
 * tool learns from its call's signal that the agent no longer waits.
 */
export function createStatelessMcpApp(
  route: string,
  createServer: (request: Request) => ConnectableServer | Promise<ConnectableServer>,
): Hono {
  const inFlight = new CallsInFlight();
  const onlyPost = { error: "stateless MCP endpoint: only POST is supported" };
  return new Hono()
    .on(["GET", "DELETE"], route, (c) => c.json(onlyPost, 405))
    .post(route, async (c) => {
      const conversationId = c.req.header(CONVERSATION_HEADER) ?? "";
      const body = await c.req.json<RpcMessage | RpcMessage[]>().catch(() => undefined);
      const messages = [body ?? []].flat().map(Object) as RpcMessage[];
      const cancelled = messages.map(cancelledCall);
      if (messages.length > 0 && cancelled.every((id) => id !== undefined)) {
        for (const id of cancelled) inFlight.cancel(conversationId, id);
        return c.body(null, 202);
      }

      let server: ConnectableServer;
      try {
        server = await createServer(c.req.raw);
      } catch (error) {
        if (error instanceof StatelessMcpHttpError) return c.json({ error: error.message }, error.status);
        throw error;
      }
      const transport = await createTransport();
      await server.connect(transport);
      const close = () => void transport.close();
      const calls = messages
        .filter(({ id }) => id !== undefined && id !== null)
        .map(({ id }) => inFlight.add(conversationId, id, close));
      const end = () => {
        for (const endCall of calls) endCall();
        close();
      };
      try {
        const answer = await transport.handleRequest(c.req.raw, { parsedBody: body });
        if (answer.body && answer.headers.get("content-type") === "text/event-stream")
          return new Response(withSignsOfProgress(answer.body, messages, end), answer);
        end();
        return answer;
      } catch (error) {
        end();
        throw error;
      }
    });
}

/** The library takes a while to load, and the service must not start later for it. */
async function createTransport() {
  const library = await import("@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js");
  return new library.WebStandardStreamableHTTPServerTransport();
}
