/*
 * Keeps conversations in SQLite and makes their names and messages searchable, through statements
 * prepared once when the store is created. Pages come with the latest activity first and carry the
 * total. A conversation's name lives twice, in its row and in the search index, so creating,
 * renaming and removing change both within one transaction. A text search takes candidates from
 * the index, checks them against the stored text where the index is too coarse, and then puts the
 * hits into the order of the pages.
 */
import type { ConversationStatus, Page } from "#service-api/conversations.ts";
import type { Database } from "../database/database.ts";
import {
  conversationOfMessage,
  isNameEntry,
  messageNumber,
  messageRange,
} from "../database/message-number.ts";
import { searchPattern } from "../database/search-terms.ts";

export type ConversationStore = ReturnType<typeof createConversationStore>;

/** A conversation as it is kept; `number` is its short name within the database. */
export interface StoredConversation {
  number: number;
  id: string;
  name: string;
  status: ConversationStatus;
  workspaceId: string | null;
  folder: string;
  /** JSON. */
  extra: string;
  createdAt: number;
  updatedAt: number;
}

/**
 * Undefined stands for the conversations of all projects; an object with a null workspaceId stands
 * for those that belong to none.
 */
export type ProjectFilter = { workspaceId: string | null } | undefined;

const COLUMNS = `number, id, name, status, workspace_id AS workspaceId, folder, extra,
  created_at AS createdAt, updated_at AS updatedAt`;
/**
 * The number breaks ties between equal times, so that pages don't repeat or skip a conversation as
 * long as nothing changes.
 */
const BY_ACTIVITY = "ORDER BY updated_at DESC, number DESC";

export function createConversationStore(database: Database) {
  const byId = database.prepare<[string], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations WHERE id = ?`,
  );
  const byNumber = database.prepare<[number], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations WHERE number = ?`,
  );
  const byFolder = database.prepare<[string], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations WHERE folder = ? ${BY_ACTIVITY} LIMIT 1`,
  );
  const page = database.prepare<[number, number], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations ${BY_ACTIVITY} LIMIT ? OFFSET ?`,
  );
  const count = database.prepare<[], number>("SELECT count(*) FROM conversations").pluck();
  // IS, unlike =, matches null with null, so this also pages through conversations without a
  // project.
  const pageOfProject = database.prepare<[string | null, number, number], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations WHERE workspace_id IS ? ${BY_ACTIVITY} LIMIT ? OFFSET ?`,
  );
  const countOfProject = database
    .prepare<[string | null], number>("SELECT count(*) FROM conversations WHERE workspace_id IS ?")
    .pluck();
  const idsOfProject = database
    .prepare<[string], string>("SELECT id FROM conversations WHERE workspace_id = ?")
    .pluck();
  const waiting = database.prepare<[], StoredConversation>(
    `SELECT ${COLUMNS} FROM conversations
     WHERE status IN ('waiting_approval', 'waiting_reply') ${BY_ACTIVITY}`,
  );
  // The creation time fills both time columns. Number and status aren't given here; the table
  // supplies them.
  const insert = database.prepare(
    `INSERT INTO conversations
       (id, name, workspace_id, folder, extra, created_at, updated_at, chosen_options)
     VALUES (@id, @name, @workspaceId, @folder, @extra, @createdAt, @createdAt, @chosenOptions)`,
  );
  // A coarse sieve: the text may stand anywhere in the JSON, even in a key. chosenValues does the
  // exact test.
  const chosenOptions = database
    .prepare<[string], string>(
      "SELECT DISTINCT chosen_options FROM conversations WHERE instr(chosen_options, ?) > 0",
    )
    .pluck();
  const rename = database.prepare("UPDATE conversations SET name = ?, named_by_user = ? WHERE number = ?");
  const isNamedByUser = database
    .prepare<[number], number>("SELECT named_by_user FROM conversations WHERE number = ?")
    .pluck();
  const indexName = database.prepare(
    "INSERT OR REPLACE INTO search (rowid, terms) VALUES (?, search_terms(?))",
  );
  const forget = database.prepare("DELETE FROM search WHERE rowid BETWEEN ? AND ?");
  const remove = database.prepare("DELETE FROM conversations WHERE number = ?");

  const numbersByActivity = database
    .prepare<[], number>(`SELECT number FROM conversations ${BY_ACTIVITY}`)
    .pluck();
  const matches = database.prepare<[string], number>("SELECT rowid FROM search WHERE search MATCH ?").pluck();
  // The bits above the lowest 24 of an index entry are its conversation's number: 50331651 >> 24
  // is 3. This has to stay in step with messageNumber.
  const matchingConversations = database
    .prepare<[string], number>("SELECT DISTINCT rowid >> 24 FROM search WHERE search MATCH ?")
    .pluck();
  const holdingSigns = database
    .prepare<{ text: string }, number>(
      `SELECT number FROM conversations WHERE instr(name, @text)
       UNION SELECT conversation FROM messages WHERE type IN ('user', 'assistant') AND instr(text, @text)`,
    )
    .pluck();
  const nameOf = database
    .prepare<[number], string>("SELECT name FROM conversations WHERE number = ?")
    .pluck();
  const textOf = database.prepare<[number], string>("SELECT text FROM messages WHERE number = ?").pluck();

  // Answers the numbers of the conversations that hold the text, in no useful order. Without an
  // index expression the stored text is scanned; an exact expression needs no second check;
  // otherwise a hit is just a candidate, whose text must contain the whole search text regardless
  // of case.
  function find(text: string): Set<number> {
    const { expression, isExact } = searchPattern(text);
    // Signs are in no index, and have no upper case.
    if (!expression) return new Set(holdingSigns.all({ text }));
    if (isExact) return new Set(matchingConversations.all(expression));
    const wanted = text.toLowerCase();
    const found = new Set<number>();
    for (const entry of matches.all(expression)) {
      const conversation = conversationOfMessage(entry);
      // One hit is enough, so most entries of a common word are never read.
      if (found.has(conversation)) continue;
      // Names and messages share the index but have their text in different tables. An entry whose
      // text is gone gives undefined and doesn't count.
      const words = isNameEntry(entry) ? nameOf.get(conversation) : textOf.get(entry);
      if (words?.toLowerCase().includes(wanted)) found.add(conversation);
    }
    return found;
  }

  return {
    find: (id: string) => byId.get(id),
    findByFolder: (folder: string) => byFolder.get(folder),
    idsOfProject: (workspaceId: string) => idsOfProject.all(workspaceId),

    waiting: () => waiting.all(),

    page(project: ProjectFilter, offset: number, limit: number): Page<StoredConversation> {
      return project
        ? {
            items: pageOfProject.all(project.workspaceId, limit, offset),
            total: countOfProject.get(project.workspaceId) ?? 0,
          }
        : { items: page.all(limit, offset), total: count.get() ?? 0 };
    },

    // The order comes from the list of all numbers by activity, cut down to those found, so total
    // counts the hits and not the page. With 5 hits, offset 4 and limit 2, slice(4, 6) gives one
    // item while total stays 5.
    search(text: string, offset: number, limit: number): Page<StoredConversation> {
      const found = find(text);
      const numbers = numbersByActivity.all().filter((number) => found.has(number));
      const items = numbers.slice(offset, offset + limit).map((number) => byNumber.get(number));
      return { items: items.filter((item) => item !== undefined), total: numbers.length };
    },

    insert: database.transaction(
      (conversation: {
        id: string;
        name: string;
        workspaceId: string | null;
        folder: string;
        extra: string;
        createdAt: number;
        chosenOptions: string;
      }): StoredConversation => {
        // The index entry is made from the number that the table has just given out, so the row
        // has to be written first.
        const number = Number(insert.run(conversation).lastInsertRowid);
        indexName.run(messageNumber(number, 0), conversation.name);
        return byNumber.get(number) as StoredConversation;
      },
    ),

    /** What conversations have been set to that begins so. */
    chosenValues(prefix: string): string[] {
      // Takes the strings among the top-level values and doesn't look into nested ones. For the
      // prefix "fast", {"fastMode":"slow"} gets past the SQL because of its key, and startsWith
      // then drops "slow".
      const values = chosenOptions
        .all(prefix)
        .flatMap((options) => Object.values<unknown>(JSON.parse(options)))
        .filter((value) => typeof value === "string");
      return [...new Set(values.filter((value) => value.startsWith(prefix)))];
    },

    rename: database.transaction((number: number, name: string, byUser: boolean) => {
      // The flag is stored as 0 or 1, since SQLite has no booleans. updated_at stays as it is, and
      // so does the conversation's place in the pages.
      rename.run(name, Number(byUser), number);
      // The same rowid as at creation, so REPLACE drops the entry of the old name.
      indexName.run(messageNumber(number, 0), name);
    }),
    isNamedByUser: (number: number) => isNamedByUser.get(number) === 1,

    remove: database.transaction((number: number) => {
      const { first, last } = messageRange(number);
      forget.run(first, last);
      remove.run(number);
    }),
  };
}
