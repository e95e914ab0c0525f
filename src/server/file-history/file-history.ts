import { isUtf8 } from "node:buffer";
import { readFileSync, statSync } from "node:fs";
import { basename, resolve } from "node:path";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { EditedFile } from "#service-api/messages.ts";
import type { FileHistoryStore, FileState, FileStates, TurnName } from "./store.ts";

export type FileHistory = ReturnType<typeof createFileHistory>;

export interface FileHistoryOptions {
  store: FileHistoryStore;
  /** The latest turn of an agent's session, by the agent's own name for it. */
  findTurn(sessionId: string): (TurnName & { folder: string }) | undefined;
}

const LARGEST_FILE_BYTES = 1024 * 1024;
/** The transcript carries the texts, and is read again and again. */
const LONGEST_TURN = 2 * 1024 * 1024;

/** What agents do to files: some tell before and after each edit. */
export function createFileHistory({ store, findTurn }: FileHistoryOptions) {
  return {
    /** The agent goes on as soon as this is done, so the file is read at once. */
    note(sessionId: string, moment: "before" | "after", givenPath: string): void {
      const turn = findTurn(sessionId);
      if (!turn)
        throw new ServiceFailure(404, "No agent works in this session.", { code: "no_agent_at_work" });
      const path = resolve(turn.folder, givenPath);
      const known = store.find(turn, path);
      // What the file was like before the turn counts, not what was between two edits.
      if (known?.before && moment === "before") return;
      store.write(turn, { path, ...known, editedAt: Date.now(), [moment]: readState(path) });
    },

    /**
     * The files that a turn has changed. Pages take the list for complete, so there is none when an edit that the agent
     * shows in its tool calls is missing: from those calls they can make a better one.
     */
    editedFiles(turn: TurnName, readCalls: () => Record<string, unknown>[]): EditedFile[] | undefined {
      const known = store.all(turn);
      if (known.length === 0) return undefined;
      const isKnown = (path: string) => known.some((states) => states.path === path && states.before);
      const isComplete =
        known.every(({ before }) => before) &&
        readCalls()
          .map(pathsOf)
          .every((paths) => paths.length > 0 && paths.every(isKnown));
      if (!isComplete) return undefined;
      const files = known
        // An edit that was refused leaves the file as it was.
        .filter(({ before, after }) => after || !before?.isTooLarge)
        .map(toEditedFile)
        .filter(({ before, after, tooLarge }) => tooLarge || before !== after);
      const length = files.reduce(
        (sum, { before = "", after = "" }) => sum + before.length + after.length,
        0,
      );
      return files.length > 0 && length <= LONGEST_TURN ? files : undefined;
    },

    removeAllOf: store.removeAllOf,
    removeOld: store.removeOld,
  };
}

function toEditedFile({ path, before, after = readState(path) }: FileStates): EditedFile {
  const file = { path, name: basename(path) };
  if (before?.isTooLarge || after.isTooLarge) return { ...file, tooLarge: true };
  return {
    ...file,
    ...(before?.text !== undefined && { before: before.text }),
    ...(after.text !== undefined && { after: after.text }),
  };
}

function readState(path: string): FileState {
  const file = statSync(path, { throwIfNoEntry: false });
  if (!file) return {};
  if (!file.isFile() || file.size > LARGEST_FILE_BYTES) return { isTooLarge: true };
  const content = readFileSync(path);
  return isUtf8(content) && !content.includes(0) ? { text: content.toString() } : { isTooLarge: true };
}

/** The files that an editing tool call names. */
function pathsOf({ locations, content }: Record<string, unknown>): string[] {
  const named = [locations, content].flatMap((list) => (Array.isArray(list) ? list : []));
  return [...new Set(named.map((one) => one?.path).filter((path) => typeof path === "string"))];
}
