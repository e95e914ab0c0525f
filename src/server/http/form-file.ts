import { createWriteStream } from "node:fs";
import { rm } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { Busboy, type BusboyFileStream, type BusboyHeaders } from "@fastify/busboy";
import { ServiceFailure } from "#harness-contract/failures.ts";

const FIELD = "file";

/**
 * Writes the one file of a form to the path, however large it is, and answers the name that the sender gives it. When
 * anything goes wrong, nothing is left of it.
 */
export async function receiveFormFile(
  request: IncomingMessage,
  path: string,
  limitBytes: number,
): Promise<string> {
  const form = openForm(request, limitBytes);
  let name: string | undefined;
  let content: BusboyFileStream | undefined;
  let writing: Promise<void> | undefined;
  form.on("file", (field, stream, fileName) => {
    if (field !== FIELD || content) return void stream.resume();
    name = fileName;
    content = stream;
    writing = write(stream, path);
    writing.catch((error) => form.destroy(error));
  });
  try {
    // A file that is too large is read to its end: a browser hears the answer only after it has sent everything.
    await pipeline(request, form);
    await writing;
    if (content?.truncated) {
      const limit = limitBytes / 1024 / 1024;
      throw new ServiceFailure(413, `A file may have ${limit} MB at most.`, {
        code: "file_too_large",
        values: { limit },
      });
    }
  } catch (error) {
    content?.destroy();
    await writing?.catch(() => {});
    await rm(path, { force: true });
    const isOwnFault = error instanceof ServiceFailure || (error as NodeJS.ErrnoException).syscall;
    throw isOwnFault
      ? error
      : new ServiceFailure(400, "The upload has broken off.", { code: "upload_broken", cause: error });
  }
  if (name === undefined)
    throw new ServiceFailure(400, `${FIELD}: This is missing.`, { code: "upload_without_file" });
  return name;
}

function openForm({ headers }: IncomingMessage, fileSize: number) {
  try {
    return new Busboy({ headers: headers as BusboyHeaders, limits: { fileSize } });
  } catch (cause) {
    throw new ServiceFailure(400, "The request holds no form with a file.", {
      code: "upload_without_file",
      cause,
    });
  }
}

function write(content: Readable, path: string): Promise<void> {
  return pipeline(content, createWriteStream(path));
}
