import type { ResourceLink } from "./tools/definition.ts";

export interface VantrelNeeds {
  vantrel?: VantrelRuntimePort;
}

export interface VantrelRuntimePort {
  /** The conversation's folder; null for one that the service doesn't know. */
  workspaceOf(conversationId: string): string | null;
  isActive(): Promise<boolean>;
  /** Shows the user what a tool has made, whatever the agent makes of the link in the tool's answer. */
  handOver(conversationId: string, answer: string, link: ResourceLink): void;
  orvekDir: string;
}
