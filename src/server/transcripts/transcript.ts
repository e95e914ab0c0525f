import { basename } from "node:path";
import type {
  ConversationMessage,
  StoredMessage,
  ToolCallMessage,
  UserMessage,
} from "#service-api/messages.ts";
import { TERMINAL_OUTPUT_META_KEY } from "#transcript/harness-meta.ts";
import { isMessageSettled } from "#transcript/message-readers.ts";
import { isPlanToolCall } from "#transcript/plan.ts";
import { foldSessionUpdate } from "#transcript/session-update.ts";
import { toolCallMessageId } from "#transcript/tool-call.ts";
import { type EntryPlace, endsInHalfCharacter, type TranscriptStore } from "./store.ts";

/** A command's output can grow without end; only its last part is worth keeping. */
const TERMINAL_OUTPUT_KEPT = 1024 * 1024;

export interface UserWords {
  text: string;
  /** Absolute paths. */
  files: string[];
  /** Names the plug-in that speaks in the user's place. */
  origin?: string;
}

/** Of a message that has begun a turn, or waited in the queue. */
export const userMessageId = (turnOrQueueItem: string) => `user-${turnOrQueueItem}`;

type SettlingRule = (
  entries: ConversationMessage[],
  context: { turnId: string; now: () => number },
) => ConversationMessage[];

/**
 * What the agent says in one turn, on its way into the database. The list holds every entry, since the fold needs their
 * order, but whatever is long stays only until it is stored: texts shrink to what was added since, finished tool calls to
 * their outline. So a turn takes little memory however much an agent writes.
 */
export class Transcript {
  readonly #store: TranscriptStore;
  readonly #conversation: number;
  #turnId = "";
  #entries: StoredMessage[] = [];
  #nextNumber: number;
  /** Where the entries of the list are stored, by their ids. */
  readonly #places = new Map<string, EntryPlace>();
  readonly #unsaved = new Set<string>();
  readonly #outlines = new Set<string>();

  constructor(store: TranscriptStore, conversation: number) {
    this.#store = store;
    this.#conversation = conversation;
    this.#nextNumber = store.nextNumber(conversation);
  }

  begin(turnId: string, prompt: UserWords): UserMessage {
    this.close();
    this.#turnId = turnId;
    return this.hear(userMessageId(turnId), prompt);
  }

  /** Takes in what the user says, also in the middle of the turn. */
  hear(id: string, { text, files, origin }: UserWords): UserMessage {
    const now = Date.now();
    const message: UserMessage = {
      type: "user",
      id,
      turnId: this.#turnId,
      createdAt: now,
      updatedAt: now,
      content: text,
      status: "sent",
      ...(files.length > 0 && { attachments: files.map((path) => ({ path, name: basename(path) })) }),
      ...(origin && { origin }),
    };
    this.#entries.push(message);
    this.#unsaved.add(id);
    return message;
  }

  /** Nothing is folded in until a turn begins again. */
  close(): void {
    this.#turnId = "";
    this.#entries = [];
    this.#places.clear();
    this.#outlines.clear();
    this.#unsaved.clear();
  }

  /** Takes up a turn that an earlier run of the program has left. */
  reopen(turnId: string): void {
    this.#turnId = turnId;
    for (const { entry, place } of this.#store.entriesOfTurn(this.#conversation, turnId)) {
      this.#entries.push(entry);
      this.#places.set(entry.id, place);
    }
  }

  /** Answers the entry that has changed, with only that part of its text that isn't stored. */
  fold(update: Record<string, unknown>): StoredMessage | undefined {
    if (!this.#turnId) return undefined;
    this.#fetchTarget(update);
    const written = foldSessionUpdate(this.#entries, update, { turnId: this.#turnId, now: Date.now });
    const entry = written as StoredMessage | undefined;
    if (!entry) return undefined;
    if (entry.type === "tool_call") shortenTerminalOutput(entry);
    this.#unsaved.add(entry.id);
    return entry;
  }

  /** Whether more than text has been added: what the agent has begun or finished to do must not be lost. */
  isMilestone(entry: StoredMessage): boolean {
    if (entry.type !== "tool_call") return false;
    return !this.#places.has(entry.id) || isMessageSettled(entry) || isPlanToolCall(entry);
  }

  settle(rule: SettlingRule): void {
    // The rules know all kinds of entries, but make none that isn't stored.
    const settled = rule(this.#entries, { turnId: this.#turnId, now: Date.now }) as StoredMessage[];
    this.#entries = settled.map((entry, index) => {
      const earlier = this.#entries[index];
      if (entry === earlier) return entry;
      // The rules see only this turn, so an id of theirs may have been used in an earlier one.
      const changed = earlier ? entry : { ...entry, id: `${entry.id}-${this.#turnId}` };
      this.#unsaved.add(changed.id);
      return changed;
    });
  }

  /**
   * Writes what isn't stored yet, inside the caller's transaction. What it returns is to be called when that has been
   * committed, and only then.
   */
  write(): () => void {
    const written = this.#entries.flatMap((entry, index) => {
      if (!this.#unsaved.has(entry.id)) return [];
      const { entry: whole, rest } = splitHalfCharacter(entry);
      const place = this.#places.get(entry.id) ?? { number: this.#nextNumber++, textLength: 0 };
      if (this.#places.has(entry.id)) this.#store.update(place, whole);
      else this.#store.insert(this.#conversation, place.number, whole);
      const textLength = place.textLength + ("content" in whole ? whole.content.length : 0);
      return [{ index, entry: whole, rest, place: { ...place, textLength } }];
    });
    return () => {
      this.#unsaved.clear();
      for (const { index, entry, rest, place } of written) {
        this.#places.set(entry.id, place);
        if ("content" in entry) this.#entries[index] = { ...entry, content: rest };
        else if (isMessageSettled(entry)) {
          this.#outlines.add(entry.id);
          this.#entries[index] = { ...entry, raw: {} };
        }
      }
    };
  }

  /** Agents may return to an entry of an earlier turn, or to a tool call of which only the outline is left. */
  #fetchTarget(update: Record<string, unknown>): void {
    const id = targetId(update);
    if (!id || (this.#isListed(id) && !this.#outlines.has(id))) return;
    const stored = this.#store.find(this.#conversation, id);
    if (!stored) return;
    this.#places.set(id, stored.place);
    if (this.#outlines.delete(id)) {
      this.#entries[this.#entries.findIndex((entry) => entry.id === id)] = stored.entry;
    } else {
      // In front of the others: what follows without an id belongs to the last entry of the list.
      this.#entries.unshift(stored.entry);
    }
  }

  #isListed(id: string): boolean {
    return this.#places.has(id) || this.#unsaved.has(id);
  }
}

function targetId({ sessionUpdate, messageId, toolCallId }: Record<string, unknown>): string | undefined {
  if (typeof toolCallId === "string" && toolCallId) return toolCallMessageId(toolCallId);
  if (typeof messageId !== "string" || !messageId) return undefined;
  return sessionUpdate === "agent_thought_chunk" ? `${messageId}-thinking` : messageId;
}

/** A character that has arrived only by half waits for its other half. */
function splitHalfCharacter(entry: StoredMessage): { entry: StoredMessage; rest: string } {
  if (!("content" in entry) || entry.status !== "streaming" || !endsInHalfCharacter(entry.content)) {
    return { entry, rest: "" };
  }
  return { entry: { ...entry, content: entry.content.slice(0, -1) }, rest: entry.content.slice(-1) };
}

function shortenTerminalOutput({ raw }: ToolCallMessage): void {
  const meta = raw._meta as Record<string, { data?: unknown } | undefined> | undefined;
  const output = meta?.[TERMINAL_OUTPUT_META_KEY];
  // Not at each new piece: cutting copies all that is kept.
  if (typeof output?.data !== "string" || output.data.length < 2 * TERMINAL_OUTPUT_KEPT) return;
  const kept = output.data.slice(-TERMINAL_OUTPUT_KEPT);
  raw._meta = { ...meta, [TERMINAL_OUTPUT_META_KEY]: { ...output, data: kept } };
}
