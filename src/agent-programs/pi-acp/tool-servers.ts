import type { McpServer } from "@agentclientprotocol/sdk";
import type { McpServerConfig } from "@earendil-works/pi-coding-agent";

/** Set by servers whose tools wait for people. */
const REQUEST_TIMEOUT_META_KEY = "io.orvek/requestTimeoutMs";

/** The session's tool servers as Pi knows them, with all their tools in the model's sight. */
export function toolServerConfigs(servers: McpServer[]): Record<string, McpServerConfig> {
  return Object.fromEntries(
    servers.map((server) => {
      const timeoutMs = server._meta?.[REQUEST_TIMEOUT_META_KEY];
      const shared = {
        exposure: "direct" as const,
        ...(typeof timeoutMs === "number" && { timeout: timeoutMs / 1000 }),
      };
      const config =
        "command" in server
          ? { command: server.command, args: server.args, env: literal(server.env) }
          : { url: "url" in server ? server.url : "", headers: literal(server.headers) };
      return [server.name.replace(/[^\w-]+/g, "_"), { ...config, ...shared }];
    }),
  );
}

/** Pi would run what follows "!" and replace what follows "$". */
function literal(pairs: { name: string; value: string }[]): Record<string, string> {
  return Object.fromEntries(
    pairs.map(({ name, value }) => [name, value.replaceAll("$", "$$$$").replace(/^!/, "$$!")]),
  );
}
