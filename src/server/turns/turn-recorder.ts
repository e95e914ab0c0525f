import { isDeepStrictEqual } from "node:util";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { PromptResponse } from "#service-api/events.ts";
import type { EditedFile, SessionUpdate, StoredMessage, UserMessage } from "#service-api/messages.ts";
import { Transcript, type UserWords, userMessageId } from "../transcripts/transcript.ts";
import { type EditedFilesOptions, noteEditedFiles } from "./edited-files.ts";
import type { TurnStore } from "./store.ts";
import {
  describeSaveFailure,
  notSaved,
  settleLateEntries,
  settleTranscript,
  statusAfter,
  stopReasonOf,
  type TurnEnd,
} from "./turn-end.ts";

export interface TurnRecorderOptions extends EditedFilesOptions {
  conversation: { id: string; number: number };
  store: TurnStore;
}

export interface PromptInput extends UserWords {
  /** By which whoever said it knows it again. */
  id?: string;
  /** Under which it has waited in the queue. */
  queuedAs?: string;
  /** Writes what has to be stored together with the turn, or not at all. */
  alsoStore?(): void;
}

const SAVE_RETRY_MS = 5000;

/** Keeps what is said and done in one conversation. Whoever gets an answer here may tell it: it is stored. */
export class TurnRecorder {
  readonly #options: TurnRecorderOptions;
  readonly #transcript: Transcript;
  /** Told when something could not be stored while a turn runs. */
  readonly #onFailure: (error: unknown) => void;
  #turnId: string | undefined;
  #latestTurnId: string | undefined;
  #editedFiles: EditedFile[] | undefined;
  #usage: PromptResponse["usage"];
  #fleet: SubAgentFleetItem[];
  /** Stores the end of a turn that the disk has refused. */
  #saveEnd: (() => void) | undefined;

  constructor(options: TurnRecorderOptions, onFailure: (error: unknown) => void) {
    const { conversation, store, transcripts, log } = options;
    this.#options = options;
    this.#transcript = new Transcript(transcripts, conversation.number);
    this.#usage = store.usage(conversation.number);
    this.#fleet = transcripts.subAgents(conversation.number);
    this.#onFailure = (error) => {
      log.error({ conversation: conversation.id, error }, "turn.notSaved");
      onFailure(error);
    };
  }

  get usage(): PromptResponse["usage"] {
    return this.#usage;
  }

  /** What the last turn has changed, as far as it is known. */
  get editedFiles(): EditedFile[] | undefined {
    return this.#editedFiles;
  }

  get latestTurnId(): string | undefined {
    return this.#latestTurnId;
  }

  get fleet(): SubAgentFleetItem[] {
    return this.#fleet;
  }

  get hasUnsavedEnd(): boolean {
    return this.#saveEnd !== undefined;
  }

  /** Fails with a text for the user when the prompt can't be stored. */
  begin(turnId: string, prompt: PromptInput): UserMessage {
    const { conversation, store, saver } = this.#options;
    try {
      this.#saveEnd?.();
    } catch (cause) {
      throw saveFailure(cause);
    }
    const message = this.#transcript.begin(turnId, prompt);
    try {
      saver.save(this.#transcript, () => {
        store.begin(conversation.number, turnId);
        store.noteActivity(conversation.number);
        store.setStatus(conversation.number, "running");
        if (prompt.queuedAs) store.unqueue(prompt.queuedAs);
        prompt.alsoStore?.();
      });
    } catch (cause) {
      this.#transcript.close();
      throw saveFailure(cause);
    }
    this.#turnId = turnId;
    this.#latestTurnId = turnId;
    this.#editedFiles = undefined;
    return message;
  }

  /** The agent has been told in the middle of its turn what was waiting in the queue. */
  steer(queuedAs: string, words: UserWords): UserMessage {
    const { store, saver } = this.#options;
    const message = this.#transcript.hear(userMessageId(queuedAs), words);
    this.save(() => saver.save(this.#transcript, () => store.unqueue(queuedAs)));
    return message;
  }

  /** Answers the entry that the update has changed, if any. */
  take(update: SessionUpdate): StoredMessage | undefined {
    if (update.sessionUpdate === "usage_update") {
      const { sessionUpdate: _, ...usage } = update;
      this.#usage = usage;
    }
    const entry = this.#transcript.fold(update);
    if (!entry) return undefined;
    if (!this.#turnId) this.#takeLate(entry);
    if (this.#transcript.isMilestone(entry)) this.save(() => this.#options.saver.save(this.#transcript));
    else this.#options.saver.saveSoon(this.#transcript, entry, this.#onFailure);
    return entry;
  }

  /** Answers how the turn has ended after all: badly, if its end can't be stored. */
  end(end: TurnEnd): TurnEnd {
    const { conversation, store, transcripts, saver, log } = this.#options;
    const turnId = this.#turnId ?? "";
    this.#turnId = undefined;
    settleTranscript(this.#transcript, end);
    this.#noteEditedFiles(turnId);
    let told = end;
    const save = () =>
      saver.save(this.#transcript, () => {
        store.end(turnId, stopReasonOf(end));
        store.noteActivity(conversation.number);
        store.setUsage(conversation.number, this.#usage);
        store.setStatus(conversation.number, statusAfter(told));
        transcripts.indexTurn(conversation.number, turnId);
      });
    try {
      save();
    } catch (error) {
      log.error({ conversation: conversation.id, error }, "turn.endNotSaved");
      told = notSaved(error);
      this.#saveLater(save);
    }
    return told;
  }

  /** Runs what stores something; a failure ends the turn instead of going up to whoever has caused it. */
  save(write: () => void): void {
    try {
      write();
    } catch (error) {
      this.#onFailure(error);
    }
  }

  /** Whether the change of this entry shows in the fleet. */
  concernsFleet(entry: StoredMessage): boolean {
    const isKnown = (toolCallId: string) => this.#fleet.some(({ id }) => id === toolCallId);
    if (entry.type === "tool_call" && isKnown(entry.toolCallId)) return this.#transcript.isMilestone(entry);
    return entry.type !== "user" && entry.parentToolUseId !== undefined && !isKnown(entry.parentToolUseId);
  }

  /** Answers whether the fleet has changed. */
  refreshFleet(): boolean {
    const { conversation, transcripts, saver } = this.#options;
    this.save(() => saver.save());
    const fleet = transcripts.subAgents(conversation.number);
    if (isDeepStrictEqual(fleet, this.#fleet)) return false;
    this.#fleet = fleet;
    return true;
  }

  /** Sub-agents may go on after the answer; it stays the finished answer that it was. */
  #takeLate(entry: StoredMessage): void {
    settleLateEntries(this.#transcript);
    if (entry.type === "tool_call" && entry.kind === "edit") this.#noteEditedFiles(entry.turnId);
  }

  #noteEditedFiles(turnId: string): void {
    const turn = { conversation: this.#options.conversation, turnId };
    this.#editedFiles = noteEditedFiles(this.#transcript, turn, this.#options);
  }

  /** Until it works, no further turn begins: what the user reads would not be what is stored. */
  #saveLater(save: () => void): void {
    const retry = setInterval(() => {
      try {
        this.#saveEnd?.();
      } catch {
        // Told when the turn ended; the disk is still full.
      }
    }, SAVE_RETRY_MS);
    this.#saveEnd = () => {
      save();
      clearInterval(retry);
      this.#saveEnd = undefined;
    };
  }
}

function saveFailure(cause: unknown): ServiceFailure {
  const { error, ...words } = describeSaveFailure(cause);
  return new ServiceFailure(503, error, { ...words, cause });
}
