import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { StoredMessage } from "#service-api/messages.ts";
import { toolCallMessageId } from "#transcript/tool-call.ts";
import type { Database } from "../database/database.ts";
import { messageNumber, messageRange } from "../database/message-number.ts";

export type TranscriptStore = ReturnType<typeof createTranscriptStore>;

/** Where an entry lies, and how much of its text is there. */
export interface EntryPlace {
  number: number;
  textLength: number;
}

interface EntryRow {
  number: number;
  record: string;
  text: string | null;
}

/** A text beyond this goes on in rows of its own, so that adding to it costs the same however long it gets. */
const TEXT_PART_LENGTH = 64 * 1024;
/** What closes a text and its entry. */
const TEXT_END = Buffer.from('"}');
/** How much of a transcript is read before the reader gets it. */
const READ_AT_ONCE_LENGTH = 1024 * 1024;

const FLEET_STATUSES: Record<string, SubAgentFleetItem["status"]> = {
  pending: "queued",
  in_progress: "running",
  completed: "completed",
  failed: "failed",
};

export function createTranscriptStore(database: Database) {
  const lastNumber = database
    .prepare<{ first: number; last: number }, number | null>(
      "SELECT max(number) FROM messages WHERE number BETWEEN @first AND @last",
    )
    .pluck();
  const insert = database.prepare(
    `INSERT INTO messages (number, conversation, id, turn_id, type, parent, record, text)
     VALUES (@number, @conversation, @id, @turnId, @type, @parent, @record, @text)`,
  );
  const update = database.prepare("UPDATE messages SET record = ?, parent = ? WHERE number = ?");
  const appendToRow = database.prepare("UPDATE messages SET text = text || ? WHERE number = ?");
  const appendToPart = database.prepare(
    `INSERT INTO message_texts (message, part, text) VALUES (?, ?, ?)
     ON CONFLICT DO UPDATE SET text = text || excluded.text`,
  );
  const byId = database.prepare<[number, string], EntryRow>(
    "SELECT number, record, text FROM messages WHERE conversation = ? AND id = ?",
  );
  const textLength = database
    .prepare<[number], number>("SELECT coalesce(sum(length(text)), 0) FROM message_texts WHERE message = ?")
    .pluck();
  const ofTurn = database.prepare<{ first: number; last: number; turnId: string }, EntryRow>(
    `SELECT number, record, text FROM messages
     WHERE number BETWEEN @first AND @last AND turn_id = @turnId ORDER BY number`,
  );
  // The engine joins records and texts in half the time that it takes to do so here.
  const behind = database.prepare<[number, number], { number: number; json: Buffer; goesOn: number }>(
    `SELECT number,
       CAST(iif(text IS NULL, record,
         substr(record, 1, length(record) - 1) || ',"content":' || json_quote(text) || '}') AS BLOB) AS json,
       EXISTS (SELECT 1 FROM message_texts WHERE message = number) AS goesOn
     FROM messages WHERE number > ? AND number <= ? ORDER BY number`,
  );
  const parts = database
    .prepare<[number, number], Buffer>(
      `SELECT CAST(json_quote(text) AS BLOB) FROM message_texts WHERE message = ? AND part > ?
       ORDER BY part LIMIT 1`,
    )
    .pluck();
  const index = database.prepare(
    `INSERT OR REPLACE INTO search (rowid, terms) SELECT number, search_terms(text) FROM messages
     WHERE number BETWEEN @first AND @last AND turn_id = @turnId AND type IN ('user', 'assistant')`,
  );
  const parents = database
    .prepare<{ conversation: number; prefix: string }, string>(
      `SELECT record FROM messages WHERE conversation = @conversation AND id IN
         (SELECT @prefix || parent FROM messages WHERE conversation = @conversation AND parent IS NOT NULL)
       ORDER BY number`,
    )
    .pluck();
  const edits = database
    .prepare<{ first: number; last: number; turnId: string }, string>(
      `SELECT record ->> '$.raw' FROM messages
       WHERE number BETWEEN @first AND @last AND turn_id = @turnId AND type = 'tool_call'
         AND record ->> '$.kind' = 'edit' AND record ->> '$.status' IS NOT 'failed'`,
    )
    .pluck();
  const recentTexts = database.prepare<{ first: number; last: number }, { type: string; text: string }>(
    `SELECT type, text FROM messages
     WHERE number BETWEEN @first AND @last AND type IN ('user', 'assistant') AND parent IS NULL AND text <> ''
     ORDER BY number DESC LIMIT 40`,
  );

  function append(number: number, length: number, text: string): void {
    let rest = text;
    for (let at = length; rest; ) {
      const into = Math.floor(at / TEXT_PART_LENGTH);
      const end = pieceEnd(rest, (into + 1) * TEXT_PART_LENGTH - at);
      const piece = rest.slice(0, end);
      if (into === 0) appendToRow.run(piece, number);
      else appendToPart.run(number, into, piece);
      rest = rest.slice(end);
      at += piece.length;
    }
  }

  function toEntry(row: EntryRow): { entry: StoredMessage; place: EntryPlace } {
    const entry = JSON.parse(row.record);
    if (row.text !== null) entry.content = "";
    const rest = row.text !== null && row.text.length >= TEXT_PART_LENGTH ? textLength.get(row.number) : 0;
    return { entry, place: { number: row.number, textLength: (row.text?.length ?? 0) + (rest ?? 0) } };
  }

  return {
    nextNumber: (conversation: number) =>
      (lastNumber.get(messageRange(conversation)) ?? messageNumber(conversation, 0)) + 1,

    insert(conversation: number, number: number, entry: StoredMessage): void {
      const { content, ...record } = entry as StoredMessage & { content?: string };
      insert.run({
        number,
        conversation,
        id: entry.id,
        turnId: entry.turnId,
        type: entry.type,
        parent: parentOf(entry),
        record: JSON.stringify(record),
        text: content === undefined ? null : "",
      });
      if (content) append(number, 0, content);
    },

    /** The entry's `content` is what comes behind the text that lies there already. */
    update({ number, textLength }: EntryPlace, entry: StoredMessage): void {
      const { content, ...record } = entry as StoredMessage & { content?: string };
      update.run(JSON.stringify(record), parentOf(entry), number);
      if (content) append(number, textLength, content);
    },

    /** The entry without its text. */
    find(conversation: number, id: string) {
      const row = byId.get(conversation, id);
      return row && toEntry(row);
    },

    entriesOfTurn: (conversation: number, turnId: string) =>
      ofTurn.all({ ...messageRange(conversation), turnId }).map(toEntry),

    indexTurn: (conversation: number, turnId: string) =>
      void index.run({ ...messageRange(conversation), turnId }),

    /** The tool calls inside which sub-agents have worked. */
    subAgents(conversation: number): SubAgentFleetItem[] {
      return parents.all({ conversation, prefix: toolCallMessageId("") }).map((record) => {
        const { toolCallId, title, status } = JSON.parse(record);
        return {
          id: toolCallId,
          toolCallId,
          status: FLEET_STATUSES[status] ?? "unknown",
          ...(title && { type: title }),
        };
      });
    },

    /** What the agent has told of its edits in a turn. */
    editsOfTurn: (conversation: number, turnId: string): Record<string, unknown>[] =>
      edits.all({ ...messageRange(conversation), turnId }).map((raw) => JSON.parse(raw)),

    /** What user and agent said last, the newest first. */
    recentTexts: (conversation: number) => recentTexts.all(messageRange(conversation)),

    /** The whole transcript as JSON text, in pieces that are read only when they are asked for. */
    *read(conversation: number): Generator<Buffer> {
      const { first, last } = messageRange(conversation);
      let separator = "[";
      let read = first;
      for (let rows = take(read, last); rows.length > 0; rows = take(read, last)) {
        const pieces: Buffer[] = [];
        for (const { number, json, goesOn } of rows) {
          pieces.push(Buffer.from(separator));
          separator = ",";
          read = number;
          if (!goesOn) {
            pieces.push(json);
            continue;
          }
          yield Buffer.concat([...pieces.splice(0), json.subarray(0, -TEXT_END.length)]);
          for (let part = 1, text = parts.get(number, 0); text; text = parts.get(number, part++)) {
            yield text.subarray(1, -1);
          }
          pieces.push(TEXT_END);
        }
        yield Buffer.concat(pieces);
      }
      yield Buffer.from(separator === "[" ? "[]" : "]");
    },
  };

  /** The next entries, up to a size. No reading is left open: other queries come in between. */
  function take(after: number, last: number) {
    const rows: { number: number; json: Buffer; goesOn: number }[] = [];
    let length = 0;
    for (const row of behind.iterate(after, last)) {
      rows.push(row);
      length += row.json.length;
      if (length >= READ_AT_ONCE_LENGTH) break;
    }
    return rows;
  }
}

function parentOf(entry: StoredMessage): string | null {
  return (entry.type !== "user" && entry.parentToolUseId) || null;
}

/** Where to cut a text so that it has about this length, without tearing a character in two. */
function pieceEnd(text: string, length: number): number {
  return endsInHalfCharacter(text.slice(0, length)) ? length + 1 : length;
}

/** Characters beyond the first 65,536 take two places, and the database would replace a lone half. */
export function endsInHalfCharacter(text: string): boolean {
  const last = text.charCodeAt(text.length - 1);
  return last >= 0xd800 && last <= 0xdbff;
}
