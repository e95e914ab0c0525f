import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync } from "node:fs";
import { copyFile, lstat, mkdir, open, readdir, rename, rm, stat } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join, parse } from "node:path";
import { writeOwnedFile } from "#harness/owned-file.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import { receiveFormFile } from "../http/form-file.ts";

export type Uploads = ReturnType<typeof createUploads>;

/** A conversation and the folder that its agent works in. */
interface Place {
  id: string;
  folder: string;
}

export interface UploadsOptions {
  findConversation(id: string): Place | undefined;
  /** For what is still arriving, and for files whose conversation has a folder that can't be written to. */
  dataDir: string;
}

const LARGEST_FILE_BYTES = 200 * 1024 * 1024;
const LONGEST_NAME_BYTES = 200;
const LONGEST_EXTENSION_BYTES = 20;
const FOLDER = ".orvek-uploads";
const GIT_IGNORE = ".gitignore";

/**
 * The files that the user attaches to his prompts. They lie in the folder of the conversation, since an agent may read
 * there without asking; the user's file lists and his git don't show them.
 */
export function createUploads({ findConversation, dataDir }: UploadsOptions) {
  const arriving = join(dataDir, "arriving");
  // What an earlier run has not finished.
  rmSync(arriving, { recursive: true, force: true });
  mkdirSync(arriving, { recursive: true });

  async function keep(draft: string, name: string, { id, folder }: Place): Promise<string> {
    try {
      return await moveInto(await hiddenFolder(join(folder, FOLDER), id), draft, name);
    } catch {
      return moveInto(await hiddenFolder(dataDir, id), draft, name);
    }
  }

  return {
    /** Answers where the file lies. */
    async receive(conversationId: string, request: IncomingMessage): Promise<string> {
      const place = findConversation(conversationId);
      if (!place)
        throw new ServiceFailure(404, "This conversation no longer exists.", { code: "conversation_gone" });
      if (!(await stat(place.folder).catch(() => undefined))?.isDirectory()) {
        throw new ServiceFailure(404, `The folder ${place.folder} no longer exists.`, {
          code: "folder_gone",
          values: { path: place.folder },
        });
      }
      const draft = join(arriving, randomUUID());
      const name = cleanName(await receiveFormFile(request, draft, LARGEST_FILE_BYTES));
      try {
        return await keep(draft, name, place);
      } finally {
        await rm(draft, { force: true });
      }
    },

    /** Removes what was attached to a conversation. */
    async removeAllOf({ id, folder }: Place): Promise<void> {
      const shared = join(folder, FOLDER);
      for (const base of [shared, dataDir]) {
        await rm(join(base, shortId(id)), { recursive: true, force: true });
      }
      const left = await readdir(shared).catch(() => []);
      if (left.every((name) => name === GIT_IGNORE)) await rm(shared, { recursive: true, force: true });
    },
  };
}

function shortId(id: string): string {
  return id.slice(0, 8);
}

async function hiddenFolder(base: string, conversationId: string): Promise<string> {
  await mkdir(base, { recursive: true });
  // It may have come with the project, and lead anywhere; so may the file in it, which is replaced and not written to.
  if ((await lstat(base)).isSymbolicLink()) throw new Error(`${base} is a link.`);
  writeOwnedFile(join(base, GIT_IGNORE), "*\n");
  const folder = join(base, shortId(conversationId));
  await mkdir(folder, { recursive: true });
  return folder;
}

async function moveInto(folder: string, draft: string, name: string): Promise<string> {
  const path = await reserve(folder, name);
  try {
    // The folder may lie on another disk.
    await rename(draft, path).catch(() => copyFile(draft, path));
    return path;
  } catch (error) {
    await rm(path, { force: true });
    throw error;
  }
}

/** Takes the name, or the next one with a number, before anybody else does. */
async function reserve(folder: string, name: string): Promise<string> {
  const { name: stem, ext } = parse(name);
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? name : `${stem}-${number}${ext}`);
    try {
      await (await open(path, "wx")).close();
      return path;
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EEXIST") throw error;
    }
  }
}

/** A name that every disk and every tool takes, and that leads nowhere else. */
export function cleanName(given: string): string {
  const last = given.split(/[/\\]/).at(-1) ?? "";
  const { name, ext } = parse(last.replace(/\p{Cc}/gu, "").replace(/^[.\s]+/, ""));
  const ending = Buffer.byteLength(ext) > LONGEST_EXTENSION_BYTES ? "" : ext;
  const stem = Buffer.from(ending === ext ? name : name + ext).subarray(
    0,
    LONGEST_NAME_BYTES - Buffer.byteLength(ending),
  );
  // The cut may have gone through a character.
  return (stem.toString().replace(/\uFFFD$/, "") || "file") + ending;
}
