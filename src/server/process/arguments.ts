/*
 * Takes the built-in settings as JSON from the command line and lays them over defaults.
 */
import { parseArgs } from "node:util";
import type { BuiltinSettings } from "#harness-contract/builtin-settings.ts";
import type { Log } from "./log.ts";

const NO_SETTINGS: BuiltinSettings = {
  agents: [],
  mcpServers: [],
  agentsAuthoritative: true,
  pluginBinaries: {},
  appVersion: "",
  packaged: false,
  enterprise: { backendBaseUrl: "" },
};

/** Without a readable document the service still serves, so that the pages can show what is missing. */
export function readBuiltinSettings(args: string[], log: Log): BuiltinSettings {
  try {
    // Not strict, so unknown arguments pass. A bare --settings then yields true, which the type
    // check below refuses.
    const { values } = parseArgs({ args, options: { settings: { type: "string" } }, strict: false });
    if (typeof values.settings !== "string") throw new Error("The argument --settings is missing.");
    const document: unknown = JSON.parse(values.settings);
    if (typeof document !== "object" || document === null) throw new Error("The settings are no record.");
    // Merges top-level keys only: a document with its own enterprise replaces the default object
    // whole.
    return { ...NO_SETTINGS, ...document };
  } catch (error) {
    log.error({ error }, "settings.unreadable");
    return NO_SETTINGS;
  }
}
