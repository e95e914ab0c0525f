/** Servers that give agents further tools. */

import type { FailureWords } from "./failures.ts";

export interface McpTool {
  name: string;
  description?: string;
  inputSchema?: unknown;
}

export interface BuiltinMcpServer {
  name: string;
  transport: string;
  /** The text that tells what it does, in the plug-in's own namespace when one is named. */
  descriptionKey: string;
  descriptionPluginId?: string;
  tools?: McpTool[];
}

/** A failure's words are those of `FailureWords`. */
export interface McpCheck extends Partial<FailureWords> {
  checkedAt: number;
  /** How long it took to find out. */
  tookMs?: number;
  status: "connected" | "failed";
  tools: McpTool[];
}

export type McpConnection =
  | { transport: "stdio"; command: string; args?: string[]; env?: Record<string, string> }
  | { transport: "http" | "sse"; url: string; headers?: Record<string, string> };

export type McpServerInput = { name: string } & McpConnection;

export type McpServer = McpServerInput & {
  id: string;
  enabled: boolean;
  sortIndex: number;
  lastCheck?: McpCheck;
};

export interface McpServers {
  builtin: BuiltinMcpServer[];
  /** The user's own, by id. */
  servers: Record<string, McpServer>;
}
