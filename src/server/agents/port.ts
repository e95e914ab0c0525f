/** What the rest of the service knows of agents. The protocol that they speak stays in this folder. */

import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { CodedFailure } from "#harness-contract/failures.ts";
import type { ConfigOption, SessionInfo } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import type { PermissionOption, PermissionToolCall, SessionUpdate } from "#service-api/messages.ts";

export interface AgentRunner {
  /** Opens a session in a process that belongs to the conversation alone. */
  open(request: OpenSessionRequest, events: AgentSessionEvents): Promise<AgentSession>;
  /** Proves that the agent starts and answers; fails with a text for the user. */
  initialize(agent: AgentDescriptor): Promise<void>;
  /**
   * What a session in this folder would offer, before there is a conversation. The agent stays ready for a while, since
   * one will probably begin. With the signal nobody waits for the answer any more.
   */
  sessionInfo(agent: AgentDescriptor, cwd: string | undefined, signal?: AbortSignal): Promise<SessionInfo>;
  /** Ends the agents that wait for a conversation: they no longer are what a new one would be. */
  endSpares(): void;
  /** Ends every agent and all that they started, in at most a second and a half. */
  endAll(): Promise<void>;
  /** Ends what agents of an earlier run have left behind; to be called before anything else is started. */
  endOrphans(): Promise<void>;
}

export interface OpenSessionRequest {
  agent: AgentDescriptor;
  conversationId: string;
  cwd: string;
  /** The agent's own session from an earlier process; continued when the agent can. */
  resume?: string;
  /** Whether somebody waits who could sign in. Asked when it comes to that. */
  mayAskUser?(): boolean;
  signal?: AbortSignal;
}

export interface AgentSessionEvents {
  /** In order; nothing comes after the session has ended. */
  onUpdate(update: SessionUpdate): void;
  /** The agent waits for the answer. An undefined option means "cancelled". */
  onPermission(request: {
    toolCall?: PermissionToolCall;
    options: PermissionOption[];
  }): Promise<{ optionId: string | undefined }>;
  onElicitation(request: {
    message: string;
    requestedSchema: Record<string, unknown>;
  }): Promise<{ action: "accept" | "cancel"; content?: Record<string, unknown> }>;
  /** Any sign of life, also those that no other event tells of. */
  onActivity(): void;
  onInfo(info: SessionInfo): void;
  /** The agent names its conversation. */
  onTitle(title: string): void;
}

export interface AgentSession {
  /** The agent's own name for it, to be kept for `resume`. */
  readonly id: string;
  /** Whether the earlier session goes on, so that the agent knows what was said. */
  readonly resumed: boolean;
  info(): SessionInfo;
  prompt(prompt: { reminders: string[]; text: string; files: string[] }): Promise<PromptResponse>;
  /** Says something in the middle of a running prompt. Fails with a text for the user; then the agent hasn't heard it. */
  steer(words: { text: string; files: string[] }): Promise<void>;
  /** Asks the agent to stop; the prompt still answers. */
  cancel(): void;
  setConfigOption(configId: string, value: string): Promise<ConfigOption[]>;
  /** While held, nothing more is read from the agent, so that a flood waits in its own pipe and not in memory. */
  hold(held: boolean): void;
  /** Settles when the process has gone, with the last words of its error output. */
  readonly exited: Promise<{ code: number | null; signal: string | null; stderr: string }>;
  /** Ends the process and everything that it started. */
  end(): Promise<void>;
}

/** A tool server as agents are told of it. */
export type ToolServer =
  | { name: string; command: string; args: string[]; env: NamedValue[] }
  | {
      type: "http" | "sse";
      name: string;
      url: string;
      headers: NamedValue[];
      _meta?: Record<string, unknown>;
    };

export interface NamedValue {
  name: string;
  value: string;
}

/** An agent that answered a request with a failure of its own. */
export class AgentFailure extends CodedFailure {
  override name = "AgentFailure";
}
