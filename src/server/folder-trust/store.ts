import { z } from "zod";
import type { Registry } from "../registry/registry.ts";

export type FolderTrustStore = ReturnType<typeof createFolderTrustStore>;

const KEY = "trustedFolders";

const folders = z.array(z.string()).catch([]);

export function createFolderTrustStore(registry: Registry) {
  const read = () => folders.parse(registry.read(KEY));
  return {
    read,
    add: (folder: string) => registry.write(KEY, [...new Set([...read(), folder])]),
  };
}
