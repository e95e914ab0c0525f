/*
 * Runs the stateless MCP endpoint on a real listener and lets the SDK's own client talk to it, to
 * see how long calls, cancellations, lost clients and refused requests are handled. openServer
 * offers a single tool that hangs until the test ends it, and collects the signal of each call.
 * Requests have to carry a conversation id with a matching proof, which connect adds to the
 * client's headers. Listeners register themselves for closing, so tests leave none open.
 */
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { afterEach, expect, test, vi } from "vitest";
import { McpSessionProof } from "#harness/tool-servers/session-proof.ts";
import { PROGRESS_EVERY_MS } from "#harness/tool-servers/signs-of-progress.ts";
import { createStatelessMcpApp } from "#harness/tool-servers/stateless.ts";
import { listen } from "#server/http/listener.ts";

const proof = new McpSessionProof("test");

const closers: (() => Promise<unknown>)[] = [];
// splice empties the list while handing it over, so that a listener isn't closed again after the
// next test.
afterEach(() => Promise.all(closers.splice(0).map((close) => close())));

/** One tool that goes on until it is told to end, on an endpoint that a real client talks to. */
async function openServer(conversationId = "c1") {
  // Each running call puts its abort signal and the function that ends it here, which lets a test
  // watch or finish it from outside.
  const calls: { signal: AbortSignal; end(text: string): void }[] = [];
  const app = createStatelessMcpApp("/mcp", (request) => {
    // Its result isn't needed, just its refusal: it throws when the proof doesn't fit, before a
    // server and its tool exist for the request.
    proof.conversationOf(request);
    const server = new McpServer({ name: "test", version: "1" });
    server.registerTool("wait", {}, async ({ signal }) => {
      const text = await new Promise<string>((end) => calls.push({ signal, end }));
      return { content: [{ type: "text", text }] };
    });
    return server;
  });
  const listener = await listen(app, 0);
  closers.push(() => listener.close());
  const address = new URL(`http://127.0.0.1:${listener.port}/mcp`);
  const connect = async (id: string) => {
    // The proof belongs to the id, so each client connected here speaks for one conversation.
    const headers = Object.fromEntries(proof.headers(id).map(({ name, value }) => [name, value]));
    const client = new Client({ name: "agent", version: "1" });
    await client.connect(new StreamableHTTPClientTransport(address, { requestInit: { headers } }));
    return client;
  };
  return { app, calls, connect, client: await connect(conversationId) };
}

test("a long call shows that it is alive, and its answer arrives", async () => {
  const { client, calls } = await openServer();
  // Set after connecting and limited to intervals, which the signs of progress use. Timeouts stay
  // real, so the client and the network go on as usual.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const onprogress = vi.fn();
  const answer = client.callTool({ name: "wait" }, undefined, { onprogress });
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  // Two full intervals bring two signs of progress, and the client hands each to onprogress.
  await vi.advanceTimersByTimeAsync(2 * PROGRESS_EVERY_MS);
  await vi.waitFor(() => expect(onprogress).toHaveBeenCalledTimes(2));
  calls[0]?.end("done");
  expect((await answer).content).toEqual([{ type: "text", text: "done" }]);
  // The interval has to be cleared with the answer, or each finished call would leave a timer
  // running.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

test("only the agent that made a call can cancel it, and the tool hears of that", async () => {
  const { app, client, calls, connect } = await openServer();
  await connect("c2");
  const cancelling = new AbortController();
  const answer = client.callTool({ name: "wait" }, undefined, { signal: cancelling.signal });
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  // The client counts its requests from 0 and has used the first to connect, so the id of the
  // running call is among these three. Each notice is accepted with 202, but it comes under c2 and
  // leaves the call of c1 alone.
  for (const requestId of [0, 1, 2]) {
    const headers = { "x-orvek-conversation-id": "c2" };
    const body = JSON.stringify({ jsonrpc: "2.0", method: "notifications/cancelled", params: { requestId } });
    expect((await app.request("/mcp", { method: "POST", headers, body })).status).toBe(202);
  }
  expect(calls[0]?.signal.aborted).toBe(false);
  // Now the client cancels its own call: its promise rejects at once, and the tool's signal
  // follows when the service has heard of it.
  cancelling.abort();
  await expect(answer).rejects.toThrow();
  await vi.waitFor(() => expect(calls[0]?.signal.aborted).toBe(true));
});

test("a tool hears when its agent has gone", async () => {
  const { client, calls } = await openServer();
  const answer = client.callTool({ name: "wait" });
  await vi.waitFor(() => expect(calls).toHaveLength(1));
  // No tool result and no cancelling by the test: closing the client is all that tells the
  // service.
  await client.close();
  await expect(answer).rejects.toThrow();
  await vi.waitFor(() => expect(calls[0]?.signal.aborted).toBe(true));
});

test("strangers and broken requests are refused before any tool hears of them", async () => {
  const { app } = await openServer();
  // headers gives the conversation id first and the proof second, and here the proof alone is
  // wanted.
  const [, right] = proof.headers("c1");
  const post = (headers: Record<string, string>, body = "{}") =>
    app.request("/mcp", { method: "POST", body, headers });
  // In turn: nothing at all, an id without proof, the proof of c1 under the id c2, and an empty id
  // with the very proof made for it. The last shows that a fitting proof isn't enough when no
  // conversation is named.
  const strangers: Record<string, string>[] = [
    {},
    { "x-orvek-conversation-id": "c1" },
    { "x-orvek-conversation-id": "c2", "x-orvek-test-proof": right?.value ?? "" },
    { "x-orvek-conversation-id": "", "x-orvek-test-proof": proof.headers("")[1]?.value ?? "" },
  ];
  for (const headers of strangers) {
    const response = await post(headers);
    expect(response.status).toBe(401);
    expect(await response.json()).toEqual({ error: "missing or invalid session proof" });
  }
  // With everything in order, what is refused next is the request itself: 400 for broken JSON, 405
  // for a GET.
  const known = {
    accept: "application/json, text/event-stream",
    "content-type": "application/json",
    "x-orvek-conversation-id": "c1",
    "x-orvek-test-proof": right?.value ?? "",
  };
  expect((await post(known, "{")).status).toBe(400);
  expect((await app.request("/mcp")).status).toBe(405);
});
