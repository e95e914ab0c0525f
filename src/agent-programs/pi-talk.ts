/**
 * What Pi's extensions say to its adapter, over the bus that a session shares with its sub-agents. Without an adapter
 * at the other end nobody listens: whoever needs an answer must then do the safe thing.
 */
import type { AgentSessionEvent, EventBus, McpServerConfig } from "@earendil-works/pi-coding-agent";

export interface PiTalk {
  permission: {
    sessionId: string;
    toolCallId: string;
    /** What "always" is to mean: every later question with the same scope. */
    scope: string;
    answer(isAllowed: Promise<boolean>): void;
  };
  plan: { entries: { content: string; status: "pending" | "in_progress" | "completed" }[] };
  /** Asked while a session opens, and again for each of its sub-agents. */
  toolServers: { take(servers: Record<string, McpServerConfig>): void };
  subAgent: { sessionId: string; name: string; toolCallId: string; event: AgentSessionEvent };
}

const CHANNEL = "orvek:";

export function tell<Topic extends keyof PiTalk>(bus: EventBus, topic: Topic, said: PiTalk[Topic]): void {
  bus.emit(CHANNEL + topic, said);
}

export function listen<Topic extends keyof PiTalk>(
  bus: EventBus,
  topic: Topic,
  hear: (said: PiTalk[Topic]) => void,
): void {
  bus.on(CHANNEL + topic, (said) => hear(said as PiTalk[Topic]));
}
