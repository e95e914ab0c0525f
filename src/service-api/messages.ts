/** The transcript: one flat list of entries, stored by the service and built by the pages while a turn streams. */
import type { FailureValues } from "./failures.ts";

export interface EditedFile {
  path: string;
  name: string;
  before?: string;
  after?: string;
  /** Set when the texts were left out because they are too large or not text. */
  tooLarge?: boolean;
}

export interface MessageAttachment {
  /** Empty while the file still uploads. */
  path: string;
  name: string;
}

interface EntryTimes {
  id: string;
  turnId: string;
  createdAt: number;
  updatedAt: number;
}

export interface UserMessage extends EntryTimes {
  type: "user";
  content: string;
  status: "sending" | "sent" | "error";
  attachments?: MessageAttachment[];
  origin?: string;
}

export interface AssistantMessage extends EntryTimes {
  type: "assistant";
  /** Markdown. */
  content: string;
  status: "streaming" | "completed";
  /** The last top-level answer of a finished turn. */
  isFinal?: boolean;
  /** Absent when the turn ended well. */
  stopReason?: string;
  error?: string;
  errorKind?: string;
  /** They say the error in the user's language. */
  errorCode?: string;
  errorValues?: FailureValues;
  /** The tool call whose sub-agent wrote this text. */
  parentToolUseId?: string;
  editedFiles?: EditedFile[];
}

export interface ThinkingMessage extends EntryTimes {
  type: "thinking";
  content: string;
  status: "streaming" | "completed";
  parentToolUseId?: string;
}

export type ToolCallStatus = "pending" | "in_progress" | "completed" | "failed";

export interface ToolCallMessage extends EntryTimes {
  type: "tool_call";
  toolCallId: string;
  title?: string;
  status?: string;
  kind?: string;
  /** Everything that the agent has said about this call, merged. */
  raw: Record<string, unknown>;
  parentToolUseId?: string;
}

export interface PermissionOption {
  optionId: string;
  name: string;
  kind: string;
}

export interface PermissionMessage {
  type: "permission";
  id: string;
  requestId: string;
  callId: string;
  title?: string;
  toolKind?: string;
  rawInput?: unknown;
  locations?: unknown;
  /** What the call would change, as far as the agent tells. */
  content?: unknown;
  options: PermissionOption[];
  raw: { sessionId: string; options: PermissionOption[] };
  createdAt: number;
}

export interface ElicitationQuestionOption {
  id: string;
  title: string;
  description?: string;
}

export interface ElicitationQuestion {
  key: string;
  /** Present when the question also takes the user's own words. */
  customKey?: string;
  questionText: string;
  multiSelect: boolean;
  options: ElicitationQuestionOption[];
}

export interface ElicitationMessage {
  type: "elicitation";
  id: string;
  requestId: string;
  message: string;
  questions: ElicitationQuestion[];
  raw: ElicitationCreatePayload;
  createdAt: number;
}

export interface ErrorMessage extends EntryTimes {
  type: "error";
  content: string;
}

export type ConversationMessage =
  | UserMessage
  | AssistantMessage
  | ThinkingMessage
  | ToolCallMessage
  | PermissionMessage
  | ElicitationMessage
  | ErrorMessage;

/** The entries that the service stores; the other kinds exist only in a page. */
export type StoredMessage = UserMessage | AssistantMessage | ThinkingMessage | ToolCallMessage;

/** One update of an agent, passed on unchanged: `sessionUpdate` names the kind, the rest belongs to it. */
export type SessionUpdate = { sessionUpdate: string; [key: string]: unknown };

export interface PermissionToolCall {
  toolCallId: string;
  title?: string;
  kind?: string;
  rawInput?: unknown;
  locations?: unknown;
  content?: unknown;
  [key: string]: unknown;
}

/** `sessionId` is always the conversation id, never the agent's own session id. */
export interface PermissionRequestPayload {
  sessionId: string;
  requestId: string;
  toolCall?: PermissionToolCall;
  options: PermissionOption[];
}

export interface ElicitationCreatePayload {
  sessionId: string;
  requestId: string;
  message: string;
  requestedSchema: Record<string, unknown>;
}
