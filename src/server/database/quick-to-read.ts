import { statSync } from "node:fs";

/** A slow disk needs five seconds for it. */
const LARGEST_BYTES = 512 * 1024 * 1024;

/**
 * Whether there is time to read the whole file before the service listens. The host gives up on one that takes long, and
 * its user would never get to his conversations again.
 */
export function isQuickToRead(file: string): boolean {
  return statSync(file).size <= LARGEST_BYTES;
}
