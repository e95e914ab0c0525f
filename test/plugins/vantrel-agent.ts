/*
 * Serves the plug-in's tools on a local port and connects an MCP client to them, as an agent would
 * be connected. `openAgent` sets up the practice platform and folder first, mounts the tool route,
 * and takes URL and headers from what the plug-in injects for a conversation. Tests then work
 * through the returned object, whose calls share one default client and one record of the tool
 * names used. `end` has to come last, because signing out still needs the running server.
 */
import { join } from "node:path";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import { Hono } from "hono";
import { vantrelPlugin } from "#plugins/vantrel/plugin.ts";
import { listen } from "#server/http/listener.ts";
import type { PlatformOptions } from "../stand-ins/platform.ts";
import { practise } from "../vantrel-sdk/signed-in.ts";

export type Wire = Record<string, unknown>;

/** The platform's tool server, and an agent that uses it in conversation "c1", whose folder is the practice folder. */
export async function openAgent(options?: PlatformOptions) {
  const practice = await practise(options);
  const { platform, folder } = practice;
  // The port reads this object at each call, so a test that sets `state.isActive` changes the
  // answer for a server already running.
  const state = { isActive: true };
  const orvekDir = join(folder, "orvek");
  const port = {
    // An unknown id gives null, while `homeless` keeps its empty string, since `??` replaces only
    // null and undefined.
    workspaceOf: (id: string) => ({ c1: folder, homeless: "" })[id] ?? null,
    isActive: async () => state.isActive,
    handOver() {},
    orvekDir,
  };
  const { toolMcp } = vantrelPlugin;
  if (!toolMcp) throw new Error("no tools");
  const app = new Hono().route("/plugins/vantrel", toolMcp.createRoute({ vantrel: port }));
  // Port 0 lets the system pick a free one; `entryOf` reads the real number from `listener.port`.
  const listener = await listen(app, 0);

  /** What an agent is told of the server. */
  function entryOf(conversationId: string) {
    const origin = `http://127.0.0.1:${listener.port}`;
    const warn = () => {};
    const [entry] = toolMcp?.inject({ origin, conversationId, httpSupported: true, warn, extra: {} }) ?? [];
    if (!entry) throw new Error("no entry");
    const headers = Object.fromEntries(entry.headers.map(({ name, value }) => [name, value]));
    return { url: new URL(entry.url), headers };
  }

  async function connect(conversationId: string, more: Record<string, string> = {}): Promise<Client> {
    const { url, headers: own } = entryOf(conversationId);
    // Headers in `more` win over injected ones of the same name.
    const headers = { ...own, ...more };
    const client = new Client({ name: "agent", version: "1" });
    await client.connect(new StreamableHTTPClientTransport(url, { requestInit: { headers } }));
    return client;
  }

  const client = await connect("c1");
  const used = new Set<string>();
  const tools = async () => (await client.listTools()).tools.map(({ name }) => name);

  async function call(name: string, input: Wire = {}, from = client) {
    const { content, isError } = await from.callTool({ name, arguments: input });
    // Reached also when the tool answers with `isError`, but not when `callTool` itself throws.
    used.add(name);
    const [answer, link] = content as { text: string; uri?: string }[];
    return { text: answer?.text ?? "", isError: isError === true, link: link?.uri };
  }

  return {
    platform,
    folder,
    orvekDir,
    state,
    client,
    connect,
    entryOf,
    call,
    tools,
    unused: async () => (await tools()).filter((name) => !used.has(name)),
    /** What a call answers that must not fail. */
    async get(name: string, input: Wire = {}): Promise<Wire> {
      const { text, isError } = await call(name, input);
      if (isError) throw new Error(`${name}: ${text}`);
      return JSON.parse(text);
    },
    signIn: (edition: "cloud" | "private") =>
      call("vantrel_login", {
        backend_base_url: platform[`${edition}Url`],
        username: "practice",
        password: "practice",
      }),
    async end(): Promise<void> {
      // The plug-in has one sign-in for the whole process.
      await call("vantrel_logout").catch(() => {});
      await listener.close();
      await practice.end();
    },
  };
}
