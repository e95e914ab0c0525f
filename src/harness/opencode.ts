/*
 * Describes OpenCode as one agent harness: where its executable lies, how it is started and with
 * which environment. The server default looks the executable up among the installed packages, the
 * desktop probe takes the packaged copy or resolves from a given base, and the build source lets a
 * variable override the lookup. The first two end in the same launch record, so both start
 * OpenCode with the same arguments, configuration folder and permissions.
 */
import { join } from "node:path";
import type { AgentDescriptor, AgentHarness } from "#harness-contract/agents.ts";
import { executableFileName, probePaths, resolvePlatformFile } from "./agent-files.ts";
import { orvekPaths, resolveOrvekDir } from "./data-folder.ts";
import { OPENCODE_ENV_STRATEGY, opencodeConfigFile, opencodeEnvStrategy } from "./opencode-config.ts";
import { OPENCODE_PERMISSIONS, opencodeSpecialists } from "./opencode-specialists.ts";

export const OPENCODE_AGENT_ID = "opencode";
/** Names another program to package in place of the installed one. */
export const OPENCODE_EXECUTABLE_ENV = "OPENCODE_EXECUTABLE";
export const OPENCODE_PERMISSION_JSON = JSON.stringify(OPENCODE_PERMISSIONS);

const PROGRAM = "opencode";
/** Those that bring programs, or may name commands that run unasked. Each goes by either name. */
const FOLDERS_WITH_PROGRAMS = ["plugin", "tool", "agent", "mode", "command"].flatMap((name) => [
  name,
  `${name}s`,
]);
const CONFIG_FILES = ["opencode.json", "opencode.jsonc"];

export const opencodeHarness: AgentHarness = {
  id: OPENCODE_AGENT_ID,
  displayName: "OpenCode",
  takesCommandsFirst: true,
  buildServerDefault: ({ orvekDir }) => buildOpencodeServerDefault(orvekDir),
  probeDesktopBuiltin(context) {
    const program = context.packaged
      ? join(context.runtimeDepsDir, executableFileName(PROGRAM))
      : resolveOpencodeExecutable(context.requireBase);
    // A path alone isn't enough: without a program that passes the probe as executable there is no
    // record at all.
    if (!program || !probePaths(context, [[program, "executable"]])) return undefined;
    return launchRecord(program, resolveOrvekDir());
  },
  // Only a record without a strategy gets one; a strategy that is already named stays.
  backfill: (record) => (record.envStrategy ? record : { ...record, envStrategy: OPENCODE_ENV_STRATEGY }),
  envStrategy: opencodeEnvStrategy,
  folderSettings: {
    places: [
      ...CONFIG_FILES,
      ...[...CONFIG_FILES, ...FOLDERS_WITH_PROGRAMS].map((name) => `.opencode/${name}`),
    ],
  },
  specialists: opencodeSpecialists,
  binary: {
    fileName: PROGRAM,
    resolveBuildSource() {
      // A variable that holds only blanks trims to an empty string, which || passes over and ??
      // would keep.
      const program = process.env[OPENCODE_EXECUTABLE_ENV]?.trim() || resolveOpencodeExecutable();
      if (!program) throw new Error("opencode platform binary not resolvable");
      return program;
    },
  },
};

export function buildOpencodeServerDefault(orvekDir: string): AgentDescriptor | undefined {
  const program = resolveOpencodeExecutable();
  return program ? launchRecord(program, orvekDir) : undefined;
}

export function resolveOpencodeExecutable(base?: string): string | undefined {
  // Node says win32 where the package says windows; other platforms keep Node's name. On win32
  // with x64 the file asked for is opencode-windows-x64/bin/opencode.
  const system = process.platform === "win32" ? "windows" : process.platform;
  return resolvePlatformFile("opencode-ai", `opencode-${system}-${process.arch}/bin/${PROGRAM}`, base);
}

function launchRecord(command: string, orvekDir: string): AgentDescriptor {
  const configDir = orvekPaths(orvekDir).opencodeConfigDir;
  return {
    id: OPENCODE_AGENT_ID,
    name: "OpenCode",
    command,
    args: ["acp"],
    env: {
      OPENCODE_CONFIG: opencodeConfigFile(configDir),
      OPENCODE_CONFIG_DIR: configDir,
      OPENCODE_PERMISSION: OPENCODE_PERMISSION_JSON,
    },
    skillDirs: [join(configDir, "skills")],
    envStrategy: OPENCODE_ENV_STRATEGY,
  };
}
