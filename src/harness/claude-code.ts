import { join } from "node:path";
import type { AgentDescriptor, AgentHarness, ServerDefaultContext } from "#harness-contract/agents.ts";
import { executableFileName, resolvePlatformFile } from "./agent-files.ts";
import { anthropicEnvStrategy } from "./anthropic-env.ts";
import {
  type AdapterLaunch,
  buildClaudeSessionMeta,
  CLAUDE_AGENT_ID,
  launchFromService,
  prepareAdapter,
  probeAdapter,
  resolveAcpEntry,
  withIdentity,
} from "./claude-adapter.ts";
import { ensureBundledClaudeConfig, writeClaudeRuntimeSettings } from "./claude-settings.ts";
import { orvekPaths } from "./data-folder.ts";
import { consoleHarnessLogger } from "./logger.ts";

const PACKAGE = "@anthropic-ai/claude-code";
const PROGRAM = "claude";
/** They lead to models that the user has; whatever else a definition names may exist nowhere. */
const MODEL_ALIASES = ["opus", "sonnet", "haiku"];

export const claudeCodeHarness: AgentHarness = {
  id: CLAUDE_AGENT_ID,
  displayName: "Claude Code",
  buildServerDefault: buildClaudeServerDefault,
  probeDesktopBuiltin(context) {
    const { configDir } = ensureBundledClaudeConfig(context.packaged);
    const program = context.packaged
      ? join(context.runtimeDepsDir, executableFileName(PROGRAM))
      : resolveClaudeCodeExecutable(context.requireBase);
    const launch = probeAdapter(context, program);
    return launch && launchRecord(launch, configDir);
  },
  backfill: withIdentity,
  envStrategy: anthropicEnvStrategy,
  buildSessionMeta: buildClaudeSessionMeta,
  folderSettings: {
    places: [
      ".mcp.json",
      // Of the folders, each may name commands that run unasked.
      ...["settings.json", "settings.local.json", "agents", "commands", "skills"].map(
        (name) => `.claude/${name}`,
      ),
    ],
    keepsPermissions: true,
  },
  specialists: {
    folder: (orvekDir) => join(orvekPaths(orvekDir).claudeConfigDir, "agents"),
    headOf: ({ name, description, model = "", tools }) => ({
      name,
      description,
      ...(MODEL_ALIASES.includes(model) && { model }),
      ...(tools && { tools: tools.join(", ") }),
    }),
    ownNames: ["claude", "general-purpose", "explore", "plan", "statusline-setup"],
  },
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
  return withIdentity(launchRecord(launchFromService(entry, claude), configDir));
}

export function resolveClaudeCodeExecutable(base?: string): string | undefined {
  return resolvePlatformFile(PACKAGE, `${PACKAGE}-${process.platform}-${process.arch}/${PROGRAM}`, base);
}

function launchRecord(launch: AdapterLaunch, configDir: string): AgentDescriptor {
  return {
    id: CLAUDE_AGENT_ID,
    name: "Claude Code",
    ...launch,
    env: { ...launch.env, CLAUDE_CONFIG_DIR: configDir, CLAUDE_CODE_SKIP_PLUGIN_MCP_SERVERS: "1" },
    skillDirs: [join(configDir, "skills")],
    envStrategy: anthropicEnvStrategy.id,
  };
}
