import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import { Hono } from "hono";
import { z } from "zod";
import { buildClaudeServerDefault } from "#harness/claude-code.ts";
import { buildOpencodeServerDefault } from "#harness/opencode.ts";
import { buildPiServerDefault } from "#harness/pi.ts";
import { builtinHttpMcpEntry } from "#harness/tool-servers/entry.ts";
import { createStatelessMcpApp } from "#harness/tool-servers/stateless.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { type Listener, listen } from "#server/http/listener.ts";
import { createPlugins } from "#server/plugins/plugins.ts";
import { pluginRoutes } from "#server/plugins/routes.ts";
import { createPluginStore } from "#server/plugins/store.ts";
import { createBench } from "../../test/agents/runner-bench.ts";
import { settingsFor, startModel } from "../../test/stand-ins/model.ts";
import { type Figure, median } from "./figure.ts";

/** As many as there will be, each with the usual number of tools. */
const SERVERS = 9;
const TOOLS = 10;
const SESSIONS = 7;
const CALLS = 300;
/**
 * Takes the log lines and drops them, so writing them costs no time.
 */
const QUIET = { info() {}, warn() {}, error() {} };

/** What plug-ins cost: agents when they start, their calls, and the user who looks at the list. */
export async function plugIns(): Promise<Figure[]> {
  // The plug-in routes and the tool servers live in one app; port 0 lets the system choose, and
  // the listener tells the port to the measurements.
  const app = new Hono().route("/api/plugins", pluginRoutes(hangingPlugins()));
  for (let server = 0; server < SERVERS; server++)
    app.route(`/${server}`, createStatelessMcpApp("/mcp", toolServer));
  const listener = await listen(app, 0);
  try {
    return [...(await openings(listener)), await call(listener), await list(listener)];
  } finally {
    await listener.close();
  }
}

/**
 * Handed over as a function, so the app can make a server whenever it needs one. The tools do
 * nothing but return their text, which leaves the cost of the protocol itself.
 */
function toolServer(): McpServer {
  const server = new McpServer({ name: "bench", version: "1" });
  for (let tool = 0; tool < TOOLS; tool++) {
    const inputSchema = { text: z.string().describe("Any text"), count: z.number().optional() };
    server.registerTool(
      `tool_${tool}`,
      { description: "Answers the text.", inputSchema },
      async ({ text }) => ({
        content: [{ type: "text", text }],
      }),
    );
  }
  return server;
}

/** How much later a session opens with all tool servers than with none. */
async function openings({ port }: Listener): Promise<Figure[]> {
  const model = await startModel();
  // The bench reads this through the function below when it asks for tool servers, so it has to be
  // set before a session opens.
  let withServers = false;
  const bench = createBench({
    modelSettings: () => settingsFor(model.url),
    toolServers: () =>
      withServers
        ? Array.from({ length: SERVERS }, (_, index) =>
            builtinHttpMcpEntry(`server-${index}`, `http://127.0.0.1:${port}/${index}/mcp`, [], true),
          ).flat()
        : [],
  });
  const { orvekDir } = bench;
  // Each agent has its own limit in milliseconds. A builder may give undefined, which stops the
  // measurement in the loop below.
  const agents: [AgentDescriptor | undefined, limitMs: number][] = [
    [buildClaudeServerDefault({ orvekDir }), 300],
    [buildPiServerDefault({ orvekDir }), 300],
    [buildOpencodeServerDefault(orvekDir), 1000],
  ];
  try {
    const figures: Figure[] = [];
    for (const [agent, limit] of agents) {
      if (!agent) throw new Error("An agent is missing.");
      const times: Record<"bare" | "full", number[]> = { bare: [], full: [] };
      // Runs from 0 to 7, eight rounds, of which the first isn't counted, so 7 values of each kind
      // remain.
      for (let round = 0; round <= SESSIONS; round++) {
        for (const kind of ["bare", "full"] as const) {
          withServers = kind === "full";
          const start = performance.now();
          const { session } = await bench.open(agent);
          // The first start fills the caches.
          if (round > 0) times[kind].push(performance.now() - start);
          // Ended after the clock has been read and before the next opens, so sessions neither
          // overlap nor add their ending to the time.
          await session.end();
        }
      }
      // Only the difference counts: 900 ms with servers and 700 ms without give 200 ms. Chance can
      // make it negative when the servers cost next to nothing.
      const measured = median(times.full) - median(times.bare);
      figures.push({
        what: `${agent.name} opens later with ${SERVERS} tool servers`,
        measured,
        limit,
        unit: "ms",
      });
    }
    return figures;
  } finally {
    await bench.close();
    await model.close();
  }
}

async function call({ port }: Listener): Promise<Figure> {
  // Every round sends this same message, with no initialize before it, so a call has to stand on
  // its own. The name must be one that toolServer registers, and count may be missing because it
  // is optional.
  const body = JSON.stringify({
    jsonrpc: "2.0",
    id: 1,
    method: "tools/call",
    params: { name: "tool_1", arguments: { text: "Here" } },
  });
  // MCP over HTTP wants a client to accept both plain JSON and an event stream.
  const headers = { accept: "application/json, text/event-stream", "content-type": "application/json" };
  const measured = await timeOf(CALLS, () =>
    fetch(`http://127.0.0.1:${port}/0/mcp`, { method: "POST", headers, body }),
  );
  return { what: "A tool call", measured, limit: 5, unit: "ms" };
}

async function list({ port }: Listener): Promise<Figure> {
  const measured = await timeOf(CALLS, () => fetch(`http://127.0.0.1:${port}/api/plugins`));
  return { what: "The list of plug-ins while their programs hang", measured, limit: 50, unit: "ms" };
}

/**
 * Reads the body to its end, so the time covers the whole answer. A failed answer throws with its
 * text, as a quick error would otherwise pass for a good time.
 */
async function timeOf(rounds: number, ask: () => Promise<Response>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) {
    const start = performance.now();
    const response = await ask();
    if (!response.ok) throw new Error(await response.text());
    await response.arrayBuffer();
    times.push(performance.now() - start);
  }
  return median(times);
}

/** Each asks a program for its sign-in that never answers. */
function hangingPlugins() {
  const settings = new Map<string, unknown>();
  const manage = {
    categoryKey: "developer",
    requiresAuth: true,
    togglable: true,
    // This promise never settles. A list that waited for it without a time limit would never come,
    // and the measurement would hang with it.
    queryAuthStatus: () => new Promise<never>(() => {}),
  };
  return createPlugins({
    plugins: Array.from({ length: 14 }, (_, index) => ({ id: `plugin-${index}`, manage })),
    store: createPluginStore({
      // Settings live in a map in memory, so reading and writing them touches no disk and nothing
      // outlasts the run.
      read: (key) => settings.get(key),
      write: (key, value) => void settings.set(key, value),
      damagedFile: () => undefined,
    }),
    orvekDir: "/nowhere",
    binaries: {},
    // Runs the change at once, with nothing around it.
    changeEnvironment: async (change) => change(),
    onChanged() {},
    log: QUIET,
  });
}
