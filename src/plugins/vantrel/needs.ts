export interface VantrelNeeds {
  vantrel?: VantrelRuntimePort;
}

export interface VantrelRuntimePort {
  /** The conversation's folder; null for one that the service doesn't know. */
  workspaceOf(conversationId: string): string | null;
  isActive(): Promise<boolean>;
  orvekDir: string;
}
