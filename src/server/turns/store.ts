import type { ConversationStatus } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import type { Database } from "../database/database.ts";

export type TurnStore = ReturnType<typeof createTurnStore>;

export interface UnfinishedTurn {
  id: string;
  conversation: number;
}

export interface AgentMemory {
  /** The agent's own name for its session. */
  session: string | null;
  /** The options that the user has chosen, by their ids. */
  options: Record<string, string>;
}

export function createTurnStore(database: Database) {
  const begin = database.prepare("INSERT INTO turns (id, conversation, started_at) VALUES (?, ?, ?)");
  const end = database.prepare("UPDATE turns SET ended_at = ?, stop_reason = ? WHERE id = ?");
  const unfinished = database.prepare<[], UnfinishedTurn>(
    "SELECT id, conversation FROM turns WHERE ended_at IS NULL ORDER BY number",
  );
  const hasTurns = database.prepare("SELECT 1 FROM turns WHERE conversation = ? LIMIT 1");
  const lastStopReason = database
    .prepare<[number], string>(
      `SELECT stop_reason FROM turns WHERE conversation = ? AND ended_at IS NOT NULL
       ORDER BY number DESC LIMIT 1`,
    )
    .pluck();
  const setStatus = database.prepare("UPDATE conversations SET status = ? WHERE number = ?");
  const touch = database.prepare("UPDATE conversations SET updated_at = ? WHERE number = ?");
  const setUsage = database.prepare("UPDATE conversations SET usage = ? WHERE number = ?");
  const usage = database
    .prepare<[number], string | null>("SELECT usage FROM conversations WHERE number = ?")
    .pluck();
  const memory = database.prepare<[number], { session: string | null; options: string }>(
    "SELECT agent_session AS session, chosen_options AS options FROM conversations WHERE number = ?",
  );
  const setSession = database.prepare("UPDATE conversations SET agent_session = ? WHERE number = ?");
  const setOptions = database.prepare("UPDATE conversations SET chosen_options = ? WHERE number = ?");

  return {
    begin: (conversation: number, id: string) => void begin.run(id, conversation, Date.now()),
    end: (id: string, stopReason: string) => void end.run(Date.now(), stopReason, id),
    /** Brings the conversation to the top of the lists. */
    noteActivity: (conversation: number) => void touch.run(Date.now(), conversation),
    unfinished: () => unfinished.all(),
    hasTurns: (conversation: number) => hasTurns.get(conversation) !== undefined,
    lastStopReason: (conversation: number) => lastStopReason.get(conversation) ?? "end_turn",

    setStatus: (conversation: number, status: ConversationStatus) => void setStatus.run(status, conversation),

    setUsage: (conversation: number, value: PromptResponse["usage"]) =>
      void setUsage.run(value ? JSON.stringify(value) : null, conversation),
    usage(conversation: number): PromptResponse["usage"] {
      const text = usage.get(conversation);
      return text ? JSON.parse(text) : undefined;
    },

    agentMemory(conversation: number): AgentMemory {
      const stored = memory.get(conversation);
      return { session: stored?.session ?? null, options: JSON.parse(stored?.options ?? "{}") };
    },
    setSession: (conversation: number, session: string) => void setSession.run(session, conversation),
    setOptions: (conversation: number, options: AgentMemory["options"]) =>
      void setOptions.run(JSON.stringify(options), conversation),
  };
}
