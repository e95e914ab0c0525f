/*
 * Keeps in the database what has to outlive the process: turns, requests to the user, queued
 * messages, and the status, usage and agent memory of a conversation. The statements are prepared
 * once, when the store is created, and the returned functions run them. A turn is running from
 * begin until end fills its ended_at; rows still without one at the next start are the broken
 * turns that unfinished finds. Conversations go by their number here, while turns, requests and
 * queued messages go by their string ids.
 */
import type { ConversationStatus, PendingQueueItem } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import type { Database } from "../database/database.ts";
import type { RequestKind } from "./open-requests.ts";

/**
 * Derived from the function, so a new store method needs no second declaration.
 */
export type TurnStore = ReturnType<typeof createTurnStore>;

export interface UnfinishedTurn {
  id: string;
  /**
   * The number is the key that the tables refer to; conversationId is the id by which the rest of
   * the program names the same conversation.
   */
  conversation: number;
  conversationId: string;
}

export interface AgentMemory {
  /** The agent's own name for its session. */
  session: string | null;
  /** The options that the user has chosen, by their ids. */
  options: Record<string, string>;
}

/** A window that has missed more than this has been loaded anew since. */
const RESOLVED_REQUESTS_TOLD = 20;

export function createTurnStore(database: Database) {
  const begin = database.prepare("INSERT INTO turns (id, conversation, started_at) VALUES (?, ?, ?)");
  // Has no condition on ended_at: a second call for the same turn would replace the time and
  // reason of the first.
  const end = database.prepare("UPDATE turns SET ended_at = ?, stop_reason = ? WHERE id = ?");
  const unfinished = database.prepare<[], UnfinishedTurn>(
    `SELECT turns.id, conversation, conversations.id AS conversationId
     FROM turns JOIN conversations ON conversations.number = conversation
     WHERE ended_at IS NULL ORDER BY turns.number`,
  );
  const hasTurns = database.prepare("SELECT 1 FROM turns WHERE conversation = ? LIMIT 1");
  // Leaves out a turn that is still running, so during a turn this is the reason of the one
  // before. pluck makes get return the bare column instead of a row.
  const lastStopReason = database
    .prepare<[number], string>(
      `SELECT stop_reason FROM turns WHERE conversation = ? AND ended_at IS NOT NULL
       ORDER BY number DESC LIMIT 1`,
    )
    .pluck();
  const setStatus = database.prepare("UPDATE conversations SET status = ? WHERE number = ?");
  // The one statement here that writes updated_at; a change of status, usage or options doesn't
  // move the conversation in the lists.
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

  const openRequest = database.prepare("INSERT INTO requests (id, conversation, kind) VALUES (?, ?, ?)");
  const resolveRequest = database.prepare("UPDATE requests SET is_open = 0 WHERE id = ?");
  const resolveAll = database.prepare("UPDATE requests SET is_open = 0 WHERE is_open");
  // Newest first by row number, which follows the order of asking and not that of answering.
  const resolvedRequests = database.prepare<[number], { id: string; kind: RequestKind }>(
    `SELECT id, kind FROM requests WHERE conversation = ? AND NOT is_open
     ORDER BY number DESC LIMIT ${RESOLVED_REQUESTS_TOLD}`,
  );

  const queued = database.prepare<[number], { id: string; text: string; files: string }>(
    "SELECT id, text, files FROM queue_items WHERE conversation = ? ORDER BY number",
  );
  const queue = database.prepare(
    "INSERT INTO queue_items (conversation, id, text, files) VALUES (?, ?, ?, ?)",
  );
  const unqueue = database.prepare("DELETE FROM queue_items WHERE id = ?");

  return {
    // The statement takes the id first, the function the conversation. Times are milliseconds
    // since the epoch.
    begin: (conversation: number, id: string) => void begin.run(id, conversation, Date.now()),
    end: (id: string, stopReason: string) => void end.run(Date.now(), stopReason, id),
    /** Brings the conversation to the top of the lists. */
    noteActivity: (conversation: number) => void touch.run(Date.now(), conversation),
    unfinished: () => unfinished.all(),
    // A running turn counts too, so this is true as soon as begin has been called.
    hasTurns: (conversation: number) => hasTurns.get(conversation) !== undefined,
    // A conversation in which no turn has ended yet counts as one that ended normally.
    lastStopReason: (conversation: number) => lastStopReason.get(conversation) ?? "end_turn",

    openRequest: (conversation: number, id: string, kind: RequestKind) =>
      void openRequest.run(id, conversation, kind),
    resolveRequest: (id: string) => void resolveRequest.run(id),
    /** Nobody waits any more for what an earlier run of the program has asked. */
    resolveAllRequests: () => void resolveAll.run(),
    resolvedRequests: (conversation: number) => resolvedRequests.all(conversation),

    // The files column holds a JSON array. An empty one is left out of the item: "[]" gives { id,
    // text }, without a files key.
    queued: (conversation: number): PendingQueueItem[] =>
      queued.all(conversation).map(({ files, ...item }) => {
        const paths: string[] = JSON.parse(files);
        return { ...item, ...(paths.length > 0 && { files: paths }) };
      }),
    // Missing files are stored as "[]" and not as null, since queued parses the column without a
    // check.
    queue: (conversation: number, { id, text, files = [] }: PendingQueueItem) =>
      void queue.run(conversation, id, text, JSON.stringify(files)),
    unqueue: (id: string) => void unqueue.run(id),

    setStatus: (conversation: number, status: ConversationStatus) => void setStatus.run(status, conversation),

    // Without a value the stored usage is cleared, not kept; usage then reads the null back as
    // undefined.
    setUsage: (conversation: number, value: PromptResponse["usage"]) =>
      void setUsage.run(value ? JSON.stringify(value) : null, conversation),
    usage(conversation: number): PromptResponse["usage"] {
      const text = usage.get(conversation);
      return text ? JSON.parse(text) : undefined;
    },

    // A conversation without a row reads like one with no session and no chosen options.
    agentMemory(conversation: number): AgentMemory {
      const stored = memory.get(conversation);
      return { session: stored?.session ?? null, options: JSON.parse(stored?.options ?? "{}") };
    },
    setSession: (conversation: number, session: string) => void setSession.run(session, conversation),
    // Replaces the whole set. To change one option, pass the others along or they are lost.
    setOptions: (conversation: number, options: AgentMemory["options"]) =>
      void setOptions.run(JSON.stringify(options), conversation),
  };
}
