/** Connects Pi to the tool servers of its session, by way of Pi's own client for them. */
import { createMcpExtension, type ExtensionAPI } from "@earendil-works/pi-coding-agent";
import { tell } from "../../pi-talk.ts";

/** The service knows how fast they are. Those that take longer join at a later prompt. */
const startupWaitMs = Number(process.env.MCP_TIMEOUT) || undefined;

export default function toolServers(pi: ExtensionAPI): void {
  createMcpExtension({ ...(startupWaitMs && { startupWaitMs }) })(pi);
  tell(pi.events, "toolServers", {
    take(servers) {
      for (const [name, config] of Object.entries(servers)) pi.registerMcpServer(name, config);
    },
  });
}
