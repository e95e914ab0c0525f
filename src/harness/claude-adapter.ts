/** What Claude Code and the replay agent share: both are driven by the same adapter, which runs as a script. */
import { join } from "node:path";
import type { AgentBinary, AgentDescriptor, ProbeContext, SessionMeta } from "#harness-contract/agents.ts";
import { probePaths, resolvePackageFile } from "./agent-files.ts";
import { ORVEK_SYSTEM_PROMPT } from "./identity.ts";
import { copyPackageWithRuntimeDependencies } from "./packaging/package-placement.ts";
import { CLAUDE_TOOLS_UNASKED } from "./tool-servers/permissions.ts";

export const CLAUDE_AGENT_ID = "claude-code";

const ADAPTER_PACKAGE = "@agentclientprotocol/claude-agent-acp";
const ADAPTER_FOLDER = "claude-agent-acp";
/** Names Claude Code itself to the adapter. */
export const CLAUDE_PROGRAM_VARIABLE = "CLAUDE_CODE_EXECUTABLE";
/** The adapter's library brings a Claude Code of its own (over 300 MB), which never runs: ours is named to it. */
const SECOND_CLAUDE_CODE = ["", "-musl"].map(
  (libc) => `@anthropic-ai/claude-agent-sdk-${process.platform}-${process.arch}${libc}`,
);

export function resolveAcpEntry(base?: string): string | undefined {
  return resolvePackageFile(`${ADAPTER_PACKAGE}/dist/index.js`, base);
}

/** How the adapter is started; the program that it drives stands among the variables. */
export type AdapterLaunch = Pick<AgentDescriptor, "command" | "args" | "env">;

export function probeAdapter(context: ProbeContext, program: string | undefined): AdapterLaunch | undefined {
  const entry = context.packaged
    ? join(context.runtimeDepsDir, ADAPTER_FOLDER, "dist", "index.js")
    : resolveAcpEntry(context.requireBase);
  if (!entry || !program) return undefined;
  const { path: command, switchVariable } = context.scriptRuntime;
  const isShipped = probePaths(context, [
    [command, "executable"],
    [entry, "readable"],
    [program, "executable"],
  ]);
  return isShipped
    ? { command, args: [entry], env: { [switchVariable]: "1", [CLAUDE_PROGRAM_VARIABLE]: program } }
    : undefined;
}

/** The service's own runtime runs the adapter. Without a program the adapter looks for one itself. */
export function launchFromService(entry: string, program: string | undefined): AdapterLaunch {
  return {
    command: process.execPath,
    args: [entry],
    env: program ? { [CLAUDE_PROGRAM_VARIABLE]: program } : {},
  };
}

export function withIdentity(record: AgentDescriptor): AgentDescriptor {
  return record.appendSystemPrompt === undefined
    ? { ...record, appendSystemPrompt: ORVEK_SYSTEM_PROMPT }
    : record;
}

export function buildClaudeSessionMeta(
  agent: AgentDescriptor,
  settingsPath: string | undefined,
  pluginDirs: string[],
): SessionMeta {
  const options = {
    ...(agent.id === CLAUDE_AGENT_ID && { allowedTools: CLAUDE_TOOLS_UNASKED }),
    ...(agent.tools?.length && { tools: agent.tools }),
    ...(agent.settingSources && { settingSources: agent.settingSources }),
    ...(settingsPath && { extraArgs: { settings: settingsPath } }),
    ...(agent.id === CLAUDE_AGENT_ID &&
      pluginDirs.length > 0 && { plugins: pluginDirs.map((path) => ({ type: "local", path })) }),
  };
  const meta = {
    ...(Object.keys(options).length > 0 && { claudeCode: { options } }),
    ...(agent.appendSystemPrompt && { systemPrompt: { append: agent.appendSystemPrompt } }),
  };
  return Object.keys(meta).length > 0 ? { _meta: meta } : {};
}

export const prepareAdapter: NonNullable<AgentBinary["prepareExtras"]> = (destination, options) => {
  copyPackageWithRuntimeDependencies(ADAPTER_PACKAGE, join(destination, ADAPTER_FOLDER), undefined, {
    exclude: SECOND_CLAUDE_CODE,
    stripSourceArtifacts: options.stripSourceArtifacts,
  });
};
