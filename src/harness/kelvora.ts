/** Plays a recorded conversation through the adapter of Claude Code, in place of the program that would ask a model. */
import { join } from "node:path";
import type { AgentDescriptor, AgentHarness, ServerDefaultContext } from "#harness-contract/agents.ts";
import { executableFileName } from "./agent-files.ts";
import { anthropicEnvStrategy } from "./anthropic-env.ts";
import {
  type AdapterLaunch,
  buildClaudeSessionMeta,
  launchFromService,
  prepareAdapter,
  probeAdapter,
  resolveAcpEntry,
  withIdentity,
} from "./claude-adapter.ts";
import { orvekPaths, resolveOrvekDir } from "./data-folder.ts";
import { consoleHarnessLogger } from "./logger.ts";
import { ensureOwnedFolder } from "./owned-file.ts";

export const KELVORA_AGENT_ID = "kelvora";
export const KELVORA_DISPLAY_NAME = "KELVORA";
export const KELVORA_VCR_REPLAY_ENV = "KELVORA_VCR_REPLAY";
export const KELVORA_BUILD_HINT =
  "npx esbuild test/stand-ins/replay/replay.ts --bundle --platform=node --format=esm --outfile=dist/replay/vcr-replay && chmod +x dist/replay/vcr-replay";

const PROGRAM = "kelvora";

export const kelvoraHarness: AgentHarness = {
  id: KELVORA_AGENT_ID,
  displayName: KELVORA_DISPLAY_NAME,
  buildServerDefault: buildKelvoraServerDefault,
  probeDesktopBuiltin(context) {
    const replay = context.packaged
      ? join(context.runtimeDepsDir, executableFileName(PROGRAM))
      : resolveVcrReplayExecutable();
    const launch = probeAdapter(context, replay);
    return launch && launchRecord(launch, resolveOrvekDir());
  },
  backfill: withIdentity,
  envStrategy: anthropicEnvStrategy,
  buildSessionMeta: buildClaudeSessionMeta,
  binary: {
    fileName: PROGRAM,
    resolveBuildSource() {
      const replay = resolveVcrReplayExecutable();
      if (!replay) throw new Error(`KELVORA_VCR_REPLAY not set; build it first: ${KELVORA_BUILD_HINT}`);
      return replay;
    },
    prepareExtras: prepareAdapter,
  },
};

export function buildKelvoraServerDefault({
  orvekDir,
  logger = consoleHarnessLogger,
}: ServerDefaultContext): AgentDescriptor | undefined {
  const entry = resolveAcpEntry();
  if (!entry) return undefined;
  const replay = resolveVcrReplayExecutable();
  if (!replay) {
    logger.info(
      { agent: KELVORA_AGENT_ID, env: KELVORA_VCR_REPLAY_ENV },
      `[agents] KELVORA_VCR_REPLAY not set; kelvora will not appear. Build vcr-replay first: ${KELVORA_BUILD_HINT}`,
    );
    return undefined;
  }
  return withIdentity(launchRecord(launchFromService(entry, replay), orvekDir));
}

export function resolveVcrReplayExecutable(): string | undefined {
  return process.env[KELVORA_VCR_REPLAY_ENV]?.trim() || undefined;
}

function launchRecord(launch: AdapterLaunch, orvekDir: string): AgentDescriptor {
  const configDir = orvekPaths(orvekDir).kelvoraConfigDir;
  ensureOwnedFolder(configDir);
  return {
    id: KELVORA_AGENT_ID,
    name: KELVORA_DISPLAY_NAME,
    ...launch,
    env: { ...launch.env, KELVORA_CONFIG_DIR: configDir },
    skillDirs: [join(configDir, "skills")],
  };
}
