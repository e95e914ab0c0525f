/*
 * Writes a database of 10,000 short conversations and a long one straight through the server's own
 * stores. Each conversation is inserted before its entries, since they are filed under the number
 * it gets, and its turn is indexed once they are in. The caller gets the folder and the id of the
 * long conversation.
 */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { createConversationStore } from "#server/conversations/store.ts";
import { openDatabase } from "#server/database/database.ts";
import { createTranscriptStore } from "#server/transcripts/store.ts";
import type { StoredMessage } from "#service-api/messages.ts";
import { scratchFolder } from "../../test/fixtures/service.ts";
import { wordsAbout } from "../../test/stand-ins/model/writing.ts";

const CONVERSATIONS = 10_000;
const LONG_TRANSCRIPT = 5000;
const SUBJECTS = [
  "corals",
  "quarterly figures",
  "a parser",
  "protein folding",
  "the garden",
  "数据分析",
  "travel",
];

/** Rare and common, of one letter and of several words. */
export const SEARCHES = [
  "corals",
  "a",
  "each step rests",
  "数据",
  "conversation 4711",
  "nowhere to be found",
];

/** The home of somebody who has worked with the program for years. */
export async function fillHome(): Promise<{ home: string; longId: string }> {
  const home = scratchFolder();
  const log = { info() {}, warn() {}, error() {} };
  const database = await openDatabase({ file: join(home, ".orvek", "data", "orvek.db"), log });
  const conversations = createConversationStore(database);
  const transcripts = createTranscriptStore(database);

  function add(name: string, entries: Entry[]): string {
    const id = randomUUID();
    const extra = JSON.stringify({ backend: "stand-in" });
    const createdAt = Date.now();
    const stored = { id, name, workspaceId: null, folder: home, extra, chosenOptions: "{}", createdAt };
    const { number } = conversations.insert(stored);
    const first = transcripts.nextNumber(number);
    for (const [index, entry] of entries.entries()) {
      // Entry ids start at entry-0 in each conversation, so they tell entries apart only within
      // one. The shared turn id is the one that indexTurn is given below.
      const times = { id: `entry-${index}`, turnId: "turn", createdAt, updatedAt: createdAt };
      transcripts.insert(number, first + index, { ...entry, ...times } as StoredMessage);
    }
    transcripts.indexTurn(number, "turn");
    return id;
  }

  // One transaction around 25,000 entries, so that they are committed together instead of one by
  // one. The wrapped function is called at once and hands back the id of the long conversation.
  const longId = database.transaction(() => {
    for (let n = 0; n < CONVERSATIONS; n++) {
      // Subjects repeat every seven: 4711 % 7 is 0, so the search for "conversation 4711" has one
      // about corals to find.
      const subject = SUBJECTS[n % SUBJECTS.length] ?? "";
      add(`Conversation ${n} about ${subject}`, [
        { type: "user", content: `Tell me about ${subject}`, status: "sent" },
        { type: "assistant", content: wordsAbout(subject, 120), status: "completed", isFinal: true },
      ]);
    }
    return add("Long", Array.from({ length: LONG_TRANSCRIPT }, longEntry));
  })();
  // Closed before the folder is handed out, so that this connection is gone when the database is
  // opened next.
  database.close();
  return { home, longId };
}

type Entry = Record<string, unknown> & Pick<StoredMessage, "type">;

/** Words, thoughts and tools in turn, as agents work. */
function longEntry(_: unknown, index: number): Entry {
  // Built anew for each entry, as the tool call's id holds the index: 5 % 3 is 2, so entry 5 is a
  // tool call with the id call-5.
  const kinds: Entry[] = [
    { type: "assistant", content: wordsAbout("the next step", 60), status: "completed" },
    { type: "thinking", content: wordsAbout("what to do", 40), status: "completed" },
    {
      type: "tool_call",
      toolCallId: `call-${index}`,
      title: "npm test",
      kind: "execute",
      status: "completed",
      raw: { rawInput: { command: "npm test" }, rawOutput: wordsAbout("the output", 150) },
    },
  ];
  return kinds[index % kinds.length] as Entry;
}
