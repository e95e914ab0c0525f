/** What a plug-in tells the service about itself. A part that its record lacks is a thing that it doesn't do. */
import type { Hono } from "hono";

/** `Needs` is what the plug-in asks of the service; the service fulfils the needs of all. */
export interface HarnessPlugin<Needs = unknown> {
  id: string;
  toolMcp?: ToolServerPart<Needs>;
}

/** Tools for agents that run inside the service. */
export interface ToolServerPart<Needs> {
  /** As agents see it. */
  name: string;
  /** The server's address is /plugins/<segment>/mcp. */
  mountSegment: string;
  /** Fails when the service doesn't fulfil a need. */
  createRoute(ports: Needs): Hono;
  /** How an agent is told of it, asked whenever a session opens. */
  inject(context: McpInjectContext): HttpMcpServerEntry[];
}

export interface McpInjectContext {
  /** The service's address as agents reach it. */
  origin: string;
  conversationId: string;
  httpSupported: boolean;
  warn(message: string): void;
  /** What the conversation was made with, such as its agent under `backend`. */
  extra: Record<string, unknown>;
}

export interface HttpMcpServerEntry {
  type: "http";
  name: string;
  url: string;
  headers: { name: string; value: string }[];
  _meta?: Record<string, unknown>;
}
