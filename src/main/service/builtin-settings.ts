/*
 * Gathers what the service is told at its start: the Claude configuration is made ready, agents
 * are probed in the order that a manifest gives, and plugin programs are looked up. The results
 * become one plain object, which service.ts turns into JSON for the service's command line, so
 * whatever is added here must survive that. The registry is made once for the module, while the
 * probing runs anew with each call.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { ALL_AGENT_HARNESSES, parseAgentManifest } from "#harness/agents.ts";
import { ensureBundledClaudeConfig } from "#harness/claude-settings.ts";
import { resolveBinaries } from "#harness/plugin-programs.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { BuiltinSettings } from "#harness-contract/builtin-settings.ts";
import {
  APP_VERSION,
  ENTERPRISE_BACKEND_BASE_URL,
  PACKAGED,
  PATHS,
  RUN_AS_SCRIPT_VARIABLE,
} from "../build.ts";
import { appendDesktopLog } from "../log/desktop-log.ts";
import { resolveRuntimePayloadDir } from "./runtime-folder.ts";

const harness = createHarnessRegistry(ALL_AGENT_HARNESSES);

/** Looks around afresh at every start of the service: agents and tools come and go. */
export function buildBuiltinSettings(): BuiltinSettings {
  const { configDir, env } = ensureBundledClaudeConfig(PACKAGED);
  // The token stays out of the log; only whether one of the two variables is filled gets written
  // down.
  appendDesktopLog("claude.config.ready", {
    configDir,
    baseUrl: env.ANTHROPIC_BASE_URL ?? null,
    model: env.ANTHROPIC_MODEL ?? null,
    hasToken: Boolean(env.ANTHROPIC_AUTH_TOKEN || env.ANTHROPIC_API_KEY),
  });
  const agents = harness.probeBuiltinAgents(readAgentOrder(), {
    packaged: PACKAGED,
    runtimeDepsDir: resolveRuntimePayloadDir(PATHS.runtimeDeps),
    requireBase: import.meta.url,
    scriptRuntime: { path: process.execPath, switchVariable: RUN_AS_SCRIPT_VARIABLE },
    log: appendDesktopLog,
  });
  const pluginBinaries = resolveBinaries();
  appendDesktopLog("plugins.probed", pluginBinaries);
  return {
    agents,
    mcpServers: [],
    agentsAuthoritative: true,
    pluginBinaries,
    appVersion: APP_VERSION,
    packaged: PACKAGED,
    enterprise: { backendBaseUrl: ENTERPRISE_BACKEND_BASE_URL },
  };
}

function readAgentOrder(): string[] {
  let text: string | undefined;
  try {
    // Read from the runtime folder itself, even when the layout file puts the agents' programs in
    // a bundle inside it.
    text = readFileSync(join(PATHS.runtimeDeps, "agents.json"), "utf8");
  } catch {
    // A run from source has no such file; all agents are looked for then.
  }
  return parseAgentManifest(text);
}
