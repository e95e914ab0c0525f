import type { ConversationStatus, PendingQueueItem, SubAgentFleetItem } from "./conversations.ts";
import type { FailureValues } from "./failures.ts";
import type {
  EditedFile,
  ElicitationCreatePayload,
  PermissionRequestPayload,
  SessionUpdate,
  UserMessage,
} from "./messages.ts";

export interface PromptResponse {
  stopReason: string;
  usage?: Record<string, unknown>;
}

/** The frames of a conversation: on the turn stream all but the last two, on the conversation stream all. */
export interface ConversationFrames {
  /** The agent is being told this. On the turn stream only what it is told in the middle of the turn. */
  "session/user_message": { sessionId: string; message: UserMessage };
  "session/update": { sessionId: string; update: SessionUpdate };
  "session/request_permission": PermissionRequestPayload;
  /** Without an option the request was withdrawn. */
  "session/request_permission_resolved": { requestId: string; optionId?: string };
  "session/elicitation_create": ElicitationCreatePayload;
  "session/elicitation_create_resolved": { requestId: string };
  "session/prompt/complete": { sessionId: string; response: PromptResponse; editedFiles?: EditedFile[] };
  error: {
    message?: string;
    stopReason?: string;
    errorKind?: string;
    errorCode?: string | undefined;
    errorValues?: FailureValues | undefined;
  };
  "queue/update": { items: PendingQueueItem[] };
  "subagents/update": { items: SubAgentFleetItem[] };
}

export type ConversationFrameName = keyof ConversationFrames;

/** One frame as it travels: `data: {"name": …, "payload": …}`. */
export type ConversationFrame = {
  [N in ConversationFrameName]: { name: N; payload: ConversationFrames[N] };
}[ConversationFrameName];

/** What a reader has before it knows the frame's name. */
export interface AcpEvent {
  name: string;
  payload: unknown;
}

/** The events of the one stream that a window keeps open for everything; here the name is the `event:` field. */
export interface GlobalEvents {
  conversation_status_changed: {
    conversationId: string;
    status: ConversationStatus;
    name: string;
    userText: string;
  };
  conversation_renamed: { conversationId: string };
  plugin_event: { pluginId: string; name: string; payload: unknown };
}

export const GLOBAL_EVENT_NAMES = {
  conversationStatusChanged: "conversation_status_changed",
  conversationRenamed: "conversation_renamed",
  plugin: "plugin_event",
} as const satisfies Record<string, keyof GlobalEvents>;

/** A reader gives a stream up after this silence, so the service says something well before it. */
export const STREAM_SILENCE_LIMIT_MS = 60_000;
export const HEARTBEAT_MS = 15_000;
