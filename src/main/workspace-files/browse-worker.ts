/** The thread that waits for the disk while pages browse their workspaces. */
import { parentPort } from "node:worker_threads";
import { packEntries } from "#bridge/packed-entries.ts";
import { errorText } from "../log/bounded-fields.ts";
import type { Answer, Question } from "./browse.ts";
import { listFolder } from "./list-folder.ts";
import { searchFiles } from "./search-files.ts";

const OPERATIONS = {
  list: (root: string, path: string) => packEntries(listFolder(root, path)),
  search: searchFiles,
};

export type Operations = typeof OPERATIONS;

parentPort?.on("message", async ({ id, operation, root, what }: Question) => {
  let answer: Answer;
  try {
    // The await belongs inside the try: a rejection left unhandled would end the thread, and
    // browse.ts would then fail every waiting question instead of this one.
    answer = { id, result: await OPERATIONS[operation](root, what) };
  } catch (error) {
    // The id goes back unchanged, since browse.ts finds the waiting promise by it.
    answer = { id, error: errorText(error) };
  }
  parentPort?.postMessage(answer);
});
