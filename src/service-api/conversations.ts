/** Records of conversations and projects as the service sends them to the pages. */

export type ConversationStatus =
  "running" | "waiting_approval" | "waiting_reply" | "failed" | "interrupted" | "idle";

export interface ConversationExtra {
  /** Id of the agent that holds the conversation. */
  backend?: string;
  /** Absolute folder in which the agent works. */
  workspace: string;
  /** Absent for a conversation without a project. */
  workspaceId?: string;
  /** Set when a scheduled prompt started the conversation. */
  cronId?: string;
  cronTz?: string;
  noProject?: boolean;
  [key: string]: unknown;
}

export interface Conversation {
  id: string;
  name: string;
  status: ConversationStatus;
  /** Milliseconds since 1970, like every time in these records. */
  created_at: number;
  updated_at: number;
  extra: ConversationExtra;
  pendingQueue: PendingQueueItem[];
  subAgentFleet: SubAgentFleetItem[];
}

export interface Page<T> {
  items: T[];
  total: number;
}

export interface Workspace {
  id: string;
  name: string;
  path: string;
  /** The folder was moved or removed. */
  isMissing?: boolean;
}

/** Stands for "no project" where a project id is asked for. */
export const NO_PROJECT_ID = "__none__";

export interface PendingQueueItem {
  id: string;
  text: string;
  files?: string[];
}

export interface SubAgentFleetItem {
  id: string;
  status: "queued" | "running" | "completed" | "failed" | "stopped" | "unknown";
  type?: string;
  toolCallId?: string;
  activity?: string;
}

/** Body of POST /api/conversations. */
export interface CreateConversationBody {
  type: "acp";
  name: string;
  extra: {
    backend?: string;
    /** Empty for a conversation without a project. */
    workspace: string;
    workspaceId?: string;
    [key: string]: unknown;
  };
  /** Sets the agent's option `id` to `use_model` when the session opens. */
  model?: { id: string; use_model: string };
  /** The whole input again, as the client was given it. */
  acp?: unknown;
}

export interface AgentListItem {
  id: string;
  backend?: string;
  name: string;
  available?: boolean;
  enabled?: boolean;
  active?: boolean;
  envStrategy?: string;
}

/** An agent as its settings page edits it. */
export interface AgentConfig {
  id: string;
  name: string;
  command?: string;
  args?: string[];
  env: Record<string, string>;
  appendSystemPrompt?: string;
  /** "builtin" for agents that come with the program. */
  agent_source: string;
  active: boolean;
}

/** A record is always sent whole: a missing prompt clears the one that was there. */
export type AgentConfigInput = Pick<AgentConfig, "name" | "env" | "appendSystemPrompt"> &
  Required<Pick<AgentConfig, "command" | "args">>;

export interface ConfigOptionValue {
  value: string;
  name?: string;
  label?: string;
  description?: string;
}

export interface ConfigOption {
  id: string;
  category?: string;
  currentValue: string;
  options: ConfigOptionValue[];
}

export interface SlashCommand {
  name: string;
  description: string;
}

export interface SessionInfo {
  configOptions: ConfigOption[];
  slashCommands: SlashCommand[];
}
