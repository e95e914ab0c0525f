import { join } from "node:path";
import type { AgentDescriptor, AgentHarness, ServerDefaultContext } from "#harness-contract/agents.ts";
import { executableFileName, probePaths, resolvePlatformFile } from "./agent-files.ts";
import { anthropicEnvStrategy } from "./anthropic-env.ts";
import {
  buildClaudeSessionMeta,
  CLAUDE_AGENT_ID,
  prepareAdapter,
  probedAcpEntry,
  resolveAcpEntry,
  withIdentity,
} from "./claude-adapter.ts";
import { ensureBundledClaudeConfig, writeClaudeRuntimeSettings } from "./claude-settings.ts";
import { orvekPaths } from "./data-folder.ts";
import { ORVEK_SYSTEM_PROMPT } from "./identity.ts";
import { consoleHarnessLogger } from "./logger.ts";

const PACKAGE = "@anthropic-ai/claude-code";
const PROGRAM = "claude";

export const claudeCodeHarness: AgentHarness = {
  id: CLAUDE_AGENT_ID,
  displayName: "Claude Code",
  buildServerDefault: buildClaudeServerDefault,
  probeDesktopBuiltin(context) {
    const { configDir } = ensureBundledClaudeConfig(context.packaged);
    const entry = probedAcpEntry(context);
    const claude = context.packaged
      ? join(context.runtimeDepsDir, executableFileName(PROGRAM))
      : resolveClaudeCodeExecutable(context.requireBase);
    if (!entry || !claude) return undefined;
    const { path: runtime, switchVariable } = context.scriptRuntime;
    const found = probePaths(context, [
      [runtime, "executable"],
      [entry, "readable"],
      [claude, "executable"],
    ]);
    if (!found) return undefined;
    return launchRecord(runtime, entry, configDir, {
      [switchVariable]: "1",
      CLAUDE_CODE_EXECUTABLE: claude,
    });
  },
  backfill: withIdentity,
  envStrategy: anthropicEnvStrategy,
  buildSessionMeta: buildClaudeSessionMeta,
  binary: {
    fileName: PROGRAM,
    resolveBuildSource() {
      const claude = resolveClaudeCodeExecutable();
      if (!claude) throw new Error("claude-code platform binary not resolvable");
      return claude;
    },
    prepareExtras: prepareAdapter,
  },
};

export function buildClaudeServerDefault({
  orvekDir,
  logger = consoleHarnessLogger,
}: ServerDefaultContext): AgentDescriptor | undefined {
  const entry = resolveAcpEntry();
  if (!entry) return undefined;
  const configDir = orvekPaths(orvekDir).claudeConfigDir;
  writeClaudeRuntimeSettings(configDir);
  const claude = resolveClaudeCodeExecutable();
  if (!claude) {
    logger.warn(
      {},
      "[agents] @anthropic-ai/claude-code binary not resolvable; claude-agent-acp will provision its own CLI",
    );
  }
  const record = launchRecord(
    process.execPath,
    entry,
    configDir,
    claude ? { CLAUDE_CODE_EXECUTABLE: claude } : {},
  );
  return { ...record, appendSystemPrompt: ORVEK_SYSTEM_PROMPT };
}

export function resolveClaudeCodeExecutable(base?: string): string | undefined {
  return resolvePlatformFile(PACKAGE, `${PACKAGE}-${process.platform}-${process.arch}/${PROGRAM}`, base);
}

function launchRecord(
  command: string,
  entry: string,
  configDir: string,
  env: Record<string, string>,
): AgentDescriptor {
  return {
    id: CLAUDE_AGENT_ID,
    name: "Claude Code",
    command,
    args: [entry],
    env: { ...env, CLAUDE_CONFIG_DIR: configDir, CLAUDE_CODE_SKIP_PLUGIN_MCP_SERVERS: "1" },
    skillDirs: [join(configDir, "skills")],
  };
}
