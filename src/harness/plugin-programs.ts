/** The outside tools that plug-ins drive; the host looks for them without loading any plug-in. */
import { accessSync, constants, statSync } from "node:fs";
import { delimiter, join } from "node:path";
import { executableFileName } from "./agent-files.ts";

/** Every plug-in, in the order in which they are offered, with the name of its tool if it drives one. */
export const PLUGIN_PROGRAMS: Record<string, string | null> = {
  cron: null,
  officecli: "officecli",
  larkcli: "lark-cli",
  gh: "gh",
  glab: "glab",
  visualize: null,
  question: null,
  vantrel: null,
  jupyter: null,
  deepresearch: null,
  biomed: null,
  tooluniverse: "tooluniverse",
  benchling: null,
  "zel-science": null,
};

/** The path of each plug-in's tool, or null where there is none. */
export function resolveBinaries(): Record<string, string | null> {
  return Object.fromEntries(Object.keys(PLUGIN_PROGRAMS).map((id) => [id, resolveBinary(id)]));
}

/** The path of one plug-in's tool, as the user has it now. */
export function resolveBinary(id: string): string | null {
  const name = PLUGIN_PROGRAMS[id];
  return name ? resolveOnPath(executableFileName(name)) : null;
}

/** The first program of this name that the user's PATH leads to. */
export function resolveOnPath(fileName: string): string | null {
  const folders = (process.env.PATH ?? "").split(delimiter).filter(Boolean);
  return folders.map((folder) => join(folder, fileName)).find(isExecutable) ?? null;
}

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
