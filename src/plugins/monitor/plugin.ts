/*
 * Joins the monitor tools to the harness, from both sides of an MCP connection. inject gives a
 * conversation's agent the address and headers, with a proof of the conversation among them;
 * createRoute serves that address and reads the conversation back from each request. The proof
 * object is shared by both, so what one issues the other can resolve. Monitors live in MONITORS,
 * outside any request, and end with their conversation or the daemon.
 */
import { builtinHttpMcpEntry, pluginsMcpMountPath } from "#harness/tool-servers/entry.ts";
import { patienceHeaders, patienceOf } from "#harness/tool-servers/patience.ts";
import { McpSessionProof } from "#harness/tool-servers/session-proof.ts";
import { createStatelessMcpApp } from "#harness/tool-servers/stateless.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { MONITORS } from "./monitor-registry.ts";
import type { MonitorNeeds } from "./needs.ts";
import { createMonitorServer, MAX_WAIT_SECONDS, MONITOR_MCP_TOOLS } from "./tool-server.ts";

const NAME = "orvek-monitor";
const SEGMENT = "monitor";
/** So that the answer comes before the agent gives up. */
const CLIENT_TIMEOUT_MS = (MAX_WAIT_SECONDS + 45) * 1000;

/** Watches long-running commands for agents. Whoever could call it could run anything, so every call needs a proof. */
const proof = new McpSessionProof("monitor");

export const monitorPlugin: HarnessPlugin<MonitorNeeds> = {
  id: "monitor",
  toolMcp: {
    name: NAME,
    mountSegment: SEGMENT,
    tools: MONITOR_MCP_TOOLS,
    createRoute({ monitor: port }) {
      if (!port) throw new Error("monitor tool MCP requires ports.monitor (MonitorRuntimePort)");
      // The conversation comes from the request's proof and not from a tool's arguments, so each
      // server built here is bound to one conversation.
      return createStatelessMcpApp("/mcp", (request) =>
        createMonitorServer(port, {
          conversationId: proof.conversationOf(request),
          patienceMs: patienceOf((name) => request.headers.get(name)),
        }),
      );
    },
    inject({ origin, conversationId, httpSupported, warn, extra }) {
      const headers = [...proof.headers(conversationId), ...patienceHeaders({ extra })];
      const url = `${origin}${pluginsMcpMountPath(SEGMENT)}/mcp`;
      // The client's limit is 43200 + 45 seconds, so even the longest permitted wait can still be
      // answered.
      return builtinHttpMcpEntry(NAME, url, headers, httpSupported, warn, {
        requestTimeoutMs: CLIENT_TIMEOUT_MS,
      });
    },
  },
  endConversation: (id) => MONITORS.stopAll(id),
  daemon: { start: () => () => MONITORS.dispose() },
};
