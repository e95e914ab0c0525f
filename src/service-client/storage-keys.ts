/** Where the pages keep what survives a reload. The script in the page's head reads the first of them as well. */
export const STORAGE_KEYS = {
  appState: "orvek:app-state",
  agentState: "orvek:agent-state",
  viewerLayout: "orvek:viewer-layout",
  fileViewer: "orvek:file-viewer",
  acpUnread: "orvek:acp-unread",
} as const;
