/** Chats elsewhere through which agents can be reached. */
import type { FailureWords } from "./failures.ts";

export interface FeishuSettings {
  enabled: boolean;
  appId: string;
  appSecret: string;
  domain: "feishu" | "lark";
  /** Empty admits everyone. */
  allowedUsers: string[];
  dmEnabled: boolean;
  groupEnabled: boolean;
  requireMention: boolean;
  streamEnabled: boolean;
}

export interface ChannelSettings {
  autoStart: boolean;
  /** Where conversations that begin there work; empty for no project. */
  defaultWorkspaceId: string;
  permissionPolicy: "ask" | "auto-approve";
  adapters: { feishu: FeishuSettings };
}

export interface ChannelState {
  settings: ChannelSettings;
  status: { running: boolean; adapters: Partial<FailureWords>[] };
}
