import type { HttpMcpServerEntry, McpInjectContext } from "#harness-contract/plugins.ts";

/** Tells agents how long a call may take, in milliseconds. */
export const MCP_REQUEST_TIMEOUT_META_KEY = "io.orvek/requestTimeoutMs";
export const CONVERSATION_HEADER = "x-orvek-conversation-id";

export function pluginsMcpMountPath(segment: string): string {
  return `/plugins/${segment}`;
}

/** One of the service's own tool servers, as an agent is told of it; none for an agent that can't reach it. */
export function builtinHttpMcpEntry(
  name: string,
  url: string,
  headers: HttpMcpServerEntry["headers"],
  httpSupported: boolean,
  warn?: McpInjectContext["warn"],
  { requestTimeoutMs }: { requestTimeoutMs?: number } = {},
): HttpMcpServerEntry[] {
  if (!httpSupported) {
    warn?.(`[mcp] skip builtin ${name}: agent does not support http MCP transport`);
    return [];
  }
  const meta = requestTimeoutMs && { _meta: { [MCP_REQUEST_TIMEOUT_META_KEY]: requestTimeoutMs } };
  return [{ type: "http", name, url, headers, ...meta }];
}
