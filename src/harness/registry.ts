import type {
  AgentDescriptor,
  AgentHarness,
  EnvBuildContext,
  EnvStrategy,
  HarnessLogger,
  ProbeContext,
  SessionMeta,
} from "#harness-contract/agents.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { DEFAULT_ENV_STRATEGY } from "./anthropic-env.ts";
import { consoleHarnessLogger } from "./logger.ts";

export type HarnessRegistry<Plugin = unknown> = ReturnType<typeof createHarnessRegistry<Plugin>>;

/** Answers for all agents at once, whichever of them a record belongs to. */
export function createHarnessRegistry<Plugin>(agents: AgentHarness[], plugins: Plugin[] = []) {
  const harnesses = new Map(agents.map((harness) => [harness.id, harness]));
  const strategies = new Map<string, EnvStrategy>();
  for (const { envStrategy } of agents) {
    if (envStrategy) strategies.set(envStrategy.id, envStrategy);
  }

  return {
    agents,
    plugins,

    /** The defaults of agents without a record of the user's, then the user's own records, completed. */
    resolveBuiltinAgents(
      userRecords: AgentDescriptor[] = [],
      orvekDir: string,
      suppressDefaults = false,
      logger: HarnessLogger = consoleHarnessLogger,
    ): AgentDescriptor[] {
      const known = new Set(userRecords.map((record) => record.id));
      const defaults = suppressDefaults
        ? []
        : agents
            .filter((harness) => !known.has(harness.id))
            .map((harness) => harness.buildServerDefault({ orvekDir, logger }))
            .filter((record) => record !== undefined);
      const completed = userRecords.map((record) => harnesses.get(record.id)?.backfill(record) ?? record);
      return [...defaults, ...completed];
    },

    /** The agent's whole variable map; its configuration files are written when this returns. */
    buildEnv(
      agent: AgentDescriptor,
      settings: ModelSettings,
      context: EnvBuildContext,
      logger: HarnessLogger = consoleHarnessLogger,
    ): Record<string, string> {
      const wanted = agent.envStrategy ?? DEFAULT_ENV_STRATEGY;
      if (!strategies.has(wanted)) {
        logger.warn({ agent: agent.id, envStrategy: wanted }, "[harness] unknown envStrategy; using default");
      }
      const strategy = strategies.get(wanted) ?? strategies.get(DEFAULT_ENV_STRATEGY);
      if (!strategy) throw new Error('no env strategy registered (need "anthropic-env")');
      return strategy.build(agent.env, settings, context);
    },

    /** Changes exactly when a change of the settings reaches some agent. */
    modelFingerprint(settings: ModelSettings): string {
      return [...strategies.keys()]
        .sort()
        .flatMap((id) => [id, strategies.get(id)?.modelFingerprint(settings)])
        .join("\0");
    },

    buildSessionMeta(
      agent: AgentDescriptor,
      settingsPath: string | undefined,
      pluginDirs: string[] = [],
    ): SessionMeta {
      const parts = agents.map((harness) => harness.buildSessionMeta?.(agent, settingsPath, pluginDirs));
      return Object.assign({}, ...parts);
    },

    /** The agents that ship with the host, in the order of the ids. */
    probeBuiltinAgents(ids: string[], context: ProbeContext): AgentDescriptor[] {
      return ids
        .map((id) => harnesses.get(id)?.probeDesktopBuiltin(context))
        .filter((record) => record !== undefined);
    },
  };
}
