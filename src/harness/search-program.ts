import { mkdirSync, rmSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { executableFileName } from "./agent-files.ts";
import { CLAUDE_PROGRAM_VARIABLE } from "./claude-adapter.ts";
import { orvekPaths } from "./data-folder.ts";

/**
 * Agents search files with ripgrep, and without it OpenCode can't even open a skill. It would fetch one from the internet,
 * which not everybody can reach. Claude Code has one inside, and is ripgrep when it is called by that name. Answers the
 * folder that holds it.
 */
export function placeSearchProgram(orvekDir: string, agents: readonly AgentDescriptor[]): string | undefined {
  const claude = agents.map(({ env }) => env[CLAUDE_PROGRAM_VARIABLE]).find(Boolean);
  if (!claude) return undefined;
  const folder = join(orvekPaths(orvekDir).runtimeDir, "bin");
  const link = join(folder, executableFileName("rg"));
  mkdirSync(folder, { recursive: true });
  rmSync(link, { force: true });
  symlinkSync(claude, link);
  return folder;
}
