/*
 * Keeps the trusted folders as one list under a single key.
 */
import { z } from "zod";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type FolderTrustStore = ReturnType<typeof createFolderTrustStore>;

const KEY = "trustedFolders";

/**
 * A missing or malformed list counts as empty, so the user is asked again.
 */
const folders = z.array(z.string()).catch([]);

export function createFolderTrustStore(kept: KeptSettings) {
  const read = () => folders.parse(kept.read(KEY));
  return {
    read,
    // Adding /a to [/a, /b] leaves the list as it was.
    add: (folder: string) => kept.write(KEY, [...new Set([...read(), folder])]),
  };
}
