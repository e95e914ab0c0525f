/** The settings file of the Claude Code that ships with the program; the user's own Claude Code keeps its own. */
import { existsSync, readFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { ANTHROPIC_ENV_KEYS } from "./anthropic-env.ts";
import { orvekPaths, resolveOrvekDir } from "./data-folder.ts";
import { writeOwnedFile } from "./owned-file.ts";

type Variables = Record<string, string>;

/** What may pass from the user's surroundings into the file; everything else stays out. */
export const CLAUDE_ENV_ALLOWLIST = [
  ...ANTHROPIC_ENV_KEYS,
  "CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC",
  "DISABLE_ERROR_REPORTING",
  "DISABLE_TELEMETRY",
  "MCP_TIMEOUT",
];

/** Writes the host's file. A run from source also takes what the user has set up for his own Claude Code. */
export function ensureBundledClaudeConfig(packaged: boolean): { configDir: string; env: Variables } {
  const configDir = orvekPaths(resolveOrvekDir()).claudeConfigDir;
  const env = { ...(packaged ? {} : readClaudeSettingsEnv()), ...allowedVariables(process.env) };
  writeClaudeRuntimeSettings(configDir, env);
  return { configDir, env };
}

export function writeClaudeRuntimeSettings(configDir: string, env: Variables = {}): void {
  const settings = { env, enabledPlugins: {}, hooks: {}, includeCoAuthoredBy: false };
  writeOwnedFile(join(configDir, "settings.json"), `${JSON.stringify(settings, null, 2)}\n`);
}

export function readClaudeSettingsEnv(): Variables {
  const path = join(homedir(), ".claude", "settings.json");
  if (!existsSync(path)) return {};
  try {
    return allowedVariables(JSON.parse(readFileSync(path, "utf8"))?.env);
  } catch (error) {
    console.warn(`[server] failed to read ~/.claude/settings.json: ${(error as Error).message}`);
    return {};
  }
}

function allowedVariables(source: unknown): Variables {
  const variables = (source ?? {}) as Record<string, unknown>;
  return Object.fromEntries(
    CLAUDE_ENV_ALLOWLIST.flatMap((name) => {
      const value = variables[name];
      return typeof value === "string" && value.trim() ? [[name, value]] : [];
    }),
  );
}
