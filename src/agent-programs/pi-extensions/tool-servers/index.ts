/** Connects Pi to the tool servers of its session, by way of Pi's own client for them. */
import { createMcpExtension, type ExtensionAPI } from "@earendil-works/pi-coding-agent";
import { tell } from "../../pi-talk.ts";

export default function toolServers(pi: ExtensionAPI): void {
  createMcpExtension()(pi);
  tell(pi.events, "toolServers", {
    take(servers) {
      for (const [name, config] of Object.entries(servers)) pi.registerMcpServer(name, config);
    },
  });
}
