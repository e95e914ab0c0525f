/*
 * Names the MCP transports in a fixed order and gives each an icon.
 */
import { Globe, Radio, Terminal } from "lucide-react";
import type { McpServer } from "#service-api/mcp.ts";
import type { IconSource } from "#ui/icon.tsx";

export type McpTransport = McpServer["transport"];

/**
 * An unknown transport fails to compile here; a missing one fails only in the icon record.
 */
export const MCP_TRANSPORTS = ["stdio", "http", "sse"] as const satisfies McpTransport[];

export const TRANSPORT_ICONS: Record<McpTransport, IconSource> = { stdio: Terminal, http: Globe, sse: Radio };
