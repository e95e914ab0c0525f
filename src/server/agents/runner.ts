import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import { orvekPaths } from "#harness/data-folder.ts";
import type { HarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor, HarnessLogger } from "#harness-contract/agents.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { AgentConnection } from "./agent-connection.ts";
import { AgentProcess } from "./agent-process.ts";
import { agentVariables } from "./agent-variables.ts";
import type { AgentRunner, AgentSessionEvents, ToolServer } from "./port.ts";
import { ProcessFamily } from "./process-family.ts";
import { ProtocolSession } from "./session.ts";

export interface AgentRunnerOptions {
  harnesses: Pick<HarnessRegistry, "buildEnv" | "buildSessionMeta">;
  orvekDir: string;
  /** The program's version, by which agents know it. */
  version: string;
  modelSettings(): ModelSettings;
  /** The service's address as agents reach it; asked whenever an agent starts. */
  origin(): string;
  /** The plug-ins whose skills and sub-agents are installed and switched on. */
  pluginsWithAssets?(): string[];
  /** The tool servers of one conversation. */
  toolServers?(session: ToolServerRequest): ToolServer[] | Promise<ToolServer[]>;
  log: HarnessLogger;
}

export interface ToolServerRequest {
  conversationId: string;
  /** Whether the agent takes tool servers over HTTP. */
  httpSupported: boolean;
  sseSupported: boolean;
}

interface Start {
  agent: AgentDescriptor;
  cwd: string;
  signal?: AbortSignal;
}

/** From TERM to KILL when everything has to end at once. */
const END_ALL_GRACE_MS = 1000;
const ORPHAN_GRACE_MS = 1000;
/** Agents name their commands a moment after a session has opened. */
const COMMANDS_WAIT_MS = 1500;

const NOBODY: AgentSessionEvents = {
  onUpdate() {},
  onPermission: async () => ({ optionId: undefined }),
  onElicitation: async () => ({ action: "cancel" }),
  onActivity() {},
  onInfo() {},
  onTitle() {},
};

export function createAgentRunner(options: AgentRunnerOptions): AgentRunner {
  const { harnesses, orvekDir, log } = options;
  const paths = orvekPaths(orvekDir);
  const everyone = new ProcessFamily(orvekDir);
  let isClosing = false;

  /** The agent is ended again when something fails or the caller changes his mind. */
  async function withAgent<T>(
    { agent, cwd, signal }: Start,
    use: (connection: AgentConnection, env: NodeJS.ProcessEnv) => Promise<T>,
  ): Promise<T> {
    signal?.throwIfAborted();
    if (isClosing) throw new Error("The program is closing.");
    const env = variablesOf(agent);
    const program = { ...agent, cwd, env, family: everyone.branch() };
    const connection = new AgentConnection(agent, await AgentProcess.start(program), log);
    const end = () => void connection.end();
    signal?.addEventListener("abort", end);
    try {
      signal?.throwIfAborted();
      await connection.greet(options.version);
      const result = await use(connection, env);
      signal?.throwIfAborted();
      return result;
    } catch (error) {
      await connection.end();
      throw signal?.aborted ? signal.reason : error;
    } finally {
      signal?.removeEventListener("abort", end);
    }
  }

  /** Asks an agent something outside of any conversation. */
  async function consult<T>(
    agent: AgentDescriptor,
    folder: string | undefined,
    ask: (connection: AgentConnection, cwd: string, env: NodeJS.ProcessEnv) => Promise<T>,
  ): Promise<T> {
    const cwd = folder ?? join(paths.runtimeDir, "empty");
    if (!folder) await mkdir(cwd, { recursive: true });
    return withAgent({ agent, cwd }, async (connection, env) => {
      const answer = await ask(connection, cwd, env);
      void connection.end();
      return answer;
    });
  }

  function variablesOf(agent: AgentDescriptor): NodeJS.ProcessEnv {
    const agentAssetsList = pluginIds().map((id) => ({
      skillsDir: paths.pluginSkillsDir(id),
      agentsDir: paths.pluginAgentsDir(id),
    }));
    const own = harnesses.buildEnv(agent, options.modelSettings(), { orvekDir, agentAssetsList }, log);
    return agentVariables(process.env, own, options.origin());
  }

  function metaOf(agent: AgentDescriptor) {
    return harnesses.buildSessionMeta(agent, undefined, pluginIds().map(paths.pluginRoot))._meta;
  }

  function pluginIds(): string[] {
    return options.pluginsWithAssets?.() ?? [];
  }

  return {
    open: (request, events) =>
      withAgent(request, async (connection, env) => {
        const { http: httpSupported = false, sse: sseSupported = false } =
          connection.capabilities.mcpCapabilities ?? {};
        const { conversationId, cwd, resume, agent } = request;
        const servers = (await options.toolServers?.({ conversationId, httpSupported, sseSupported })) ?? [];
        return ProtocolSession.open(
          connection,
          { cwd, servers, meta: metaOf(agent), env, mayAskUser: true, ...(resume && { resume }) },
          events,
        );
      }),

    initialize: (agent) => consult(agent, undefined, async () => {}),

    sessionInfo: (agent, folder) =>
      consult(agent, folder, async (connection, cwd, env) => {
        const request = { cwd, servers: [], meta: metaOf(agent), env, mayAskUser: false };
        const session = await ProtocolSession.open(connection, request, NOBODY);
        await session.commandsKnownWithin(COMMANDS_WAIT_MS);
        return session.info();
      }),

    endAll() {
      isClosing = true;
      return everyone.end(END_ALL_GRACE_MS);
    },

    endOrphans: () => everyone.end(ORPHAN_GRACE_MS),
  };
}
