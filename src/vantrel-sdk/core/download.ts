import { link, open, rm } from "node:fs/promises";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { Response } from "undici";
import { codeOf, VantrelApiError, VantrelError } from "./errors.ts";
import { denied, destinationExists, type LocalPathPolicy } from "./local-path-policy.ts";

/** What is told when a download ends early. */
export interface DownloadTexts {
  empty: string;
  /** Followed by the system's code. */
  unwritable: string;
  broken: string;
}

/** A name beside the destination that only a whole file leaves. */
export async function draftBeside(policy: LocalPathPolicy, destination: string): Promise<string> {
  return policy.requireDestination(`${destination}.tmp-${process.pid}-${Date.now()}`);
}

/**
 * Streams an answer into a new file. It gets its name once it is whole, by a link that never replaces anything: nobody
 * takes half a file for a whole one, and a broken download leaves the way free for the next.
 */
export async function saveDownload(
  response: Response,
  draft: string,
  destination: string,
  texts: DownloadTexts,
): Promise<number> {
  if (!response.body) throw new VantrelApiError(texts.empty);
  try {
    const file = await open(draft, "wx", 0o600);
    const out = file.createWriteStream({ flush: true });
    await pipeline(Readable.fromWeb(response.body), out);
    await link(draft, destination);
    return out.bytesWritten;
  } catch (cause) {
    throw writeError(cause, destination, texts);
  } finally {
    await rm(draft, { force: true }).catch(() => {});
  }
}

function writeError(cause: unknown, destination: string, texts: DownloadTexts): VantrelError {
  if (cause instanceof VantrelError) return cause;
  const code = codeOf(cause);
  if (code === "EEXIST") return destinationExists(destination, cause);
  if (code?.startsWith("E")) return denied(`${texts.unwritable}（${code}）`, undefined, cause);
  return new VantrelApiError(texts.broken, { cause });
}
