/*
 * Lists, creates, changes, deletes and checks MCP servers over the shared JSON fetcher, with ids
 * encoded into the path.
 */
import type { McpCheck, McpServer, McpServerInput, McpServers } from "#service-api/mcp.ts";
import { createJsonFetcher, jsonBody } from "./json-fetcher.ts";

export function createMcpClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  const server = (id: string) => `/api/mcp/${encodeURIComponent(id)}`;
  return {
    getMcp: () => call<McpServers>("/api/mcp"),
    createServer: (record: McpServerInput) => call<McpServer>("/api/mcp", jsonBody("POST", record)),
    // The patch is sent as given, and keys set to `undefined` vanish in the JSON, so they can't
    // clear a field.
    updateServer: (id: string, patch: Partial<McpServerInput> & { enabled?: boolean }) =>
      call<McpServer>(server(id), jsonBody("PATCH", patch)),
    deleteServer: (id: string) => call(server(id), { method: "DELETE" }),
    checkServer: (id: string) => call<McpCheck>(`${server(id)}/check`, { method: "POST" }),
  };
}
