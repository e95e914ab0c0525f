import { z } from "zod";
import type { SettingsFile } from "#service-api/folder-settings.ts";
import type { Registry } from "../registry/registry.ts";

export type FolderSettingsStore = ReturnType<typeof createFolderSettingsStore>;

const KEY = "allowedFolderSettings";

const digests = z.record(z.string(), z.string()).catch({});

/** The files that the user allows, each with the digest that it had then. */
export function createFolderSettingsStore(registry: Registry) {
  const read = () => digests.parse(registry.read(KEY));
  return {
    read,
    add: (files: SettingsFile[]) =>
      registry.write(KEY, {
        ...read(),
        ...Object.fromEntries(files.map(({ path, digest }) => [path, digest])),
      }),
  };
}
