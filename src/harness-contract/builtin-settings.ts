import type { AgentDescriptor } from "./agents.ts";

/** What the host tells the service on its command line, behind `--settings`; the members travel in this order. */
export interface BuiltinSettings {
  agents: AgentDescriptor[];
  mcpServers: never[];
  /** The list above is the whole set of shipped agents. */
  agentsAuthoritative: boolean;
  /** Path of each plug-in's tool, or null where it isn't installed. */
  pluginBinaries: Record<string, string | null>;
  appVersion: string;
  packaged: boolean;
  enterprise: { backendBaseUrl: string };
}

/** The one message that the host sends to the service: this version has come up, and stays. */
export interface KeptMessage {
  type: "kept";
}

/** The one message that the service sends to the host. */
export interface ListeningMessage {
  type: "listening";
  port: number;
}
