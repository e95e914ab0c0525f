/** What belongs to Pi, and where each part has its source. */

export const PI_PACKAGE = "@earendil-works/pi-coding-agent";
/** Extensions get these from Pi itself. */
export const PI_RUNTIME_PACKAGES = [
  PI_PACKAGE,
  "@earendil-works/pi-ai",
  "@earendil-works/pi-agent-core",
  "@earendil-works/pi-tui",
];
export const PI_ACP_SOURCE = "#agent-programs/pi-acp/index.ts";

/** In the order in which Pi loads them: the permission rules have the first word. */
export const PI_EXTENSIONS = [
  {
    id: "permission",
    source: "#agent-programs/pi-extensions/permission-rules",
    folder: "pi-permission-system",
  },
  { id: "toolServers", source: "#agent-programs/pi-extensions/tool-servers", folder: "pi-mcp-adapter" },
  { id: "fileHistory", source: "#agent-programs/pi-extensions/file-history", folder: "orvek-file-history" },
  { id: "tasks", source: "#agent-programs/pi-extensions/tasks", folder: "pi-tasks" },
  { id: "subAgents", source: "#agent-programs/pi-extensions/sub-agents", folder: "pi-subagents" },
  { id: "autoName", source: "#agent-programs/pi-extensions/auto-session-name", folder: "pi-auto-name" },
] as const;

export type PiExtension = (typeof PI_EXTENSIONS)[number];
