/** A tool server that needs no more than a list of tools and someone who carries them out. */
import { Hono } from "hono";
import { CallsInFlight } from "./calls-in-flight.ts";
import { CONVERSATION_HEADER } from "./entry.ts";
import { cancelledCall, type RpcMessage } from "./messages.ts";
import { messageEvent, withSignsOfProgress } from "./signs-of-progress.ts";

/**
 * Name and version answer "initialize", and the tools are listed as they stand. Input isn't
 * checked against inputSchema here, so call() has to do that itself.
 */
export interface ToolServer {
  name: string;
  version: string;
  tools: { name: string; description: string; inputSchema: object; annotations?: object }[];
  /** Answers a text for the agent; what fails, fails with one. */
  call(call: ToolCall): Promise<string>;
}

export interface ToolCall {
  /**
   * Already known to be among the server's tools when call() gets it.
   */
  tool: string;
  input: Record<string, unknown>;
  /** Empty where the agent names none. */
  conversationId: string;
  header(name: string): string | undefined;
  /** Aborted when the agent no longer waits. */
  signal: AbortSignal;
}

type Request = Pick<ToolCall, "conversationId" | "header">;

/**
 * Used where the agent names no version; otherwise its own is repeated to it.
 */
const PROTOCOL_VERSION = "2025-06-18";

export function createToolServerRoute(server: ToolServer): Hono {
  // Shared by all requests to this route, because a cancellation arrives in a different request
  // from the call it ends.
  const inFlight = new CallsInFlight();
  return new Hono()
    .get("/mcp", (c) => c.body(null, 405))
    .post("/mcp", async (c) => {
      // Undefined marks text that doesn't parse. A plain null does parse, and ends as a message
      // without an id, answered with 202.
      const body = await c.req.json<RpcMessage | RpcMessage[]>().catch(() => undefined);
      if (body === undefined)
        return c.json({ jsonrpc: "2.0", id: null, error: { code: -32700, message: "Parse error" } }, 400);
      const request = {
        conversationId: c.req.header(CONVERSATION_HEADER) ?? "",
        header: (name: string) => c.req.header(name),
      };
      const messages = Array.isArray(body) ? body : [body];
      const hasCall = messages.some((message) => message?.method === "tools/call");
      // Calls may take long, so they are streamed to agents that accept it; everything else gets
      // plain JSON.
      if (hasCall && c.req.header("accept")?.includes("text/event-stream")) {
        return c.body(answerAsEvents(messages, request), 200, { "Content-Type": "text/event-stream" });
      }
      const answers = await Promise.all(
        messages.map((message) => answer(message, request, c.req.raw.signal)),
      );
      const told = answers.filter((one) => one !== undefined);
      // Notifications have no answer, so a body made up of them gets an empty 202.
      if (told.length === 0) return c.body(null, 202);
      // A batch is answered with an array even if one answer is left.
      return c.json(Array.isArray(body) ? told : told[0]);
    });

  // Each answer is sent as soon as it is ready, so the order may differ from that of the messages;
  // the id tells them apart.
  function answerAsEvents(messages: RpcMessage[], request: Request): ReadableStream<Uint8Array> {
    const gone = new AbortController();
    const events = new ReadableStream<Uint8Array>({
      async start(controller) {
        const sendAnswer = async (message: RpcMessage) => {
          const told = await answer(message, request, gone.signal);
          // A cancelled stream throws on enqueue and close, so both are skipped once the reader
          // has gone.
          if (told && !gone.signal.aborted) controller.enqueue(messageEvent(told));
        };
        await Promise.all(messages.map(sendAnswer));
        if (!gone.signal.aborted) controller.close();
      },
      cancel: () => gone.abort(),
    });
    return withSignsOfProgress(events, messages);
  }

  async function answer(
    message: RpcMessage,
    request: Request,
    gone: AbortSignal,
  ): Promise<object | undefined> {
    // Object() turns null or a bare value in a batch into an object, so that one bad entry doesn't
    // fail the rest.
    const { id, method, params = {} } = Object(message) as RpcMessage;
    const cancelled = cancelledCall({ method, params });
    // Must come before the id check, since a cancellation is a notification and carries no id.
    if (cancelled !== undefined) inFlight.cancel(request.conversationId, cancelled);
    if (id === undefined || id === null) return undefined;
    const answered = (result: object) => ({ jsonrpc: "2.0", id, result });
    switch (method) {
      case "initialize":
        return answered({
          protocolVersion: params.protocolVersion ?? PROTOCOL_VERSION,
          capabilities: { tools: {} },
          serverInfo: { name: server.name, version: server.version },
        });
      case "tools/list":
        return answered({ tools: server.tools });
      case "ping":
        return answered({});
      case "tools/call":
        return answered(await callInFlight(id, params, request, gone));
      default:
        return { jsonrpc: "2.0", id, error: { code: -32601, message: `method not found: ${method}` } };
    }
  }

  async function callInFlight(
    id: string | number,
    params: Record<string, unknown>,
    request: Request,
    gone: AbortSignal,
  ) {
    // Two things can end the call: a cancellation that names its id, or the loss of the
    // connection. The tool sees them as one signal.
    const cancelling = new AbortController();
    const end = inFlight.add(request.conversationId, id, () => cancelling.abort());
    try {
      return await callTool(params, request, AbortSignal.any([cancelling.signal, gone]));
    } finally {
      // Runs after failures too, or the entry would stay in the map. If the id has been taken
      // again meanwhile, the newer call's entry is kept.
      end();
    }
  }

  // Failures, an unknown tool among them, become a result marked isError, so the agent reads the
  // text as the tool's outcome and not as a protocol error.
  async function callTool(params: Record<string, unknown>, request: Request, signal: AbortSignal) {
    try {
      const tool = String(params.name);
      if (!server.tools.some(({ name }) => name === tool)) throw new Error(`unknown tool: ${tool}`);
      const input = Object(params.arguments ?? {}) as ToolCall["input"];
      return { content: [{ type: "text", text: await server.call({ ...request, tool, input, signal }) }] };
    } catch (error) {
      return { isError: true, content: [{ type: "text", text: (error as Error).message }] };
    }
  }
}
