import { createHash } from "node:crypto";
import { readdirSync, readFileSync } from "node:fs";
import { readdir, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { writeOwnedFile } from "#harness/owned-file.ts";

export type FileHistoryStore = ReturnType<typeof createFileHistoryStore>;

export interface TurnName {
  conversationId: string;
  turnId: string;
}

/** A file at one moment. Without a text it was not there, or holds none that a page could show. */
export interface FileState {
  text?: string;
  isTooLarge?: true;
}

export interface FileStates {
  path: string;
  /** Milliseconds since 1970. */
  editedAt: number;
  /** Absent when nobody has told of the edit before it happened. */
  before?: FileState;
  /** Absent when nobody has told that the edit was done. */
  after?: FileState;
}

const KEPT_MS = 30 * 24 * 60 * 60_000;
const ENDING = ".json";

/** One folder for each turn, in it one file for each that was edited. */
export function createFileHistoryStore(folder: string) {
  const folderOf = ({ conversationId, turnId }: TurnName) => join(folder, conversationId, turnId);
  const fileOf = (turn: TurnName, path: string) =>
    join(folderOf(turn), createHash("sha256").update(path).digest("hex") + ENDING);
  const read = (file: string): FileStates => JSON.parse(readFileSync(file, "utf8"));

  return {
    find(turn: TurnName, path: string): FileStates | undefined {
      try {
        return read(fileOf(turn, path));
      } catch {
        // It is edited for the first time in this turn.
        return undefined;
      }
    },

    write: (turn: TurnName, states: FileStates) =>
      writeOwnedFile(fileOf(turn, states.path), JSON.stringify(states)),

    /** In the order of the edits. */
    all(turn: TurnName): FileStates[] {
      let names: string[];
      try {
        names = readdirSync(folderOf(turn));
      } catch {
        // Nothing was edited.
        return [];
      }
      return names
        .filter((name) => name.endsWith(ENDING))
        .map((name) => read(join(folderOf(turn), name)))
        .sort((a, b) => a.editedAt - b.editedAt);
    },

    removeAllOf: (conversationId: string) =>
      rm(join(folder, conversationId), { recursive: true, force: true }),

    /** The transcript has its own copy of what pages show. */
    async removeOld(): Promise<void> {
      for (const conversationId of await readdir(folder).catch(() => [])) {
        const conversation = join(folder, conversationId);
        for (const turnId of await readdir(conversation)) {
          const turn = join(conversation, turnId);
          if (Date.now() - (await stat(turn)).mtimeMs > KEPT_MS) await rm(turn, { recursive: true });
        }
        if ((await readdir(conversation)).length === 0) await rm(conversation, { recursive: true });
      }
    },
  };
}
