import { mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { orvekPaths } from "#harness/data-folder.ts";
import type { HarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor, HarnessLogger } from "#harness-contract/agents.ts";
import { CodedFailure } from "#harness-contract/failures.ts";
import type { SessionInfo } from "#service-api/conversations.ts";
import { AgentConnection } from "./agent-connection.ts";
import type { AgentEnvironment } from "./agent-environment.ts";
import { AgentProcess } from "./agent-process.ts";
import { agentVariables } from "./agent-variables.ts";
import { hidesKeys } from "./hidden-keys.ts";
import type { AgentRunner, AgentSessionEvents, OpenSessionRequest, ToolServer } from "./port.ts";
import { ProcessFamily } from "./process-family.ts";
import { ProtocolSession } from "./session.ts";
import { type AgentStart, SpareAgents } from "./spare-agents.ts";

export interface AgentRunnerOptions {
  harnesses: Pick<HarnessRegistry, "agents" | "buildEnv" | "buildSessionMeta">;
  orvekDir: string;
  /** Stands last on the agents' PATH. */
  programsFolder?: string | undefined;
  /** The program's version, by which agents know it. */
  version: string;
  environment(): AgentEnvironment;
  /** Changes whenever an agent would have to be started again to notice. */
  environmentOf(agent: AgentDescriptor): string;
  /** The service's address as agents reach it; asked whenever an agent starts. */
  origin(): string;
  /** The tool servers of one conversation. */
  toolServers?(session: ToolServerRequest): ToolServer[] | Promise<ToolServer[]>;
  /** How long an agent may wait for one of them. */
  toolServerPatienceMs?(): number | undefined;
  log: HarnessLogger;
}

export interface ToolServerRequest {
  conversationId: string;
  /** Whether the agent takes tool servers over HTTP. */
  httpSupported: boolean;
  sseSupported: boolean;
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
  const spares = new SpareAgents(launch);
  /** How the latest start of each agent went. Whoever wants to know whether it starts needs no further one. */
  const greetings = new Map<string, AgentStart & { greeted: Promise<void> }>();
  let isClosing = false;

  async function launch(start: AgentStart): Promise<AgentConnection> {
    const { agent, folder } = start;
    if (isClosing) throw new CodedFailure("The program is being closed.", { code: "program_closing" });
    const env = variablesOf(agent);
    const program = { ...agent, cwd: folder, env, family: everyone.branch() };
    const withoutKeys = hidesKeys(options.environment().models, env);
    const ours = harnessOf(agent);
    const { asides, takesCommandsFirst } = ours ?? {};
    const identity = { ...agent, needsTools: !ours, asides, takesCommandsFirst, withoutKeys };
    const starting = AgentProcess.start(program).then(
      (process) => new AgentConnection(identity, process, log),
    );
    const greeted = starting.then((connection) => connection.greet(options.version));
    const greeting = { ...start, greeted };
    greetings.set(agent.id, greeting);
    greeted.catch(() => {
      if (greetings.get(agent.id) === greeting) greetings.delete(agent.id);
    });
    return starting;
  }

  /** None for an agent of the user's. */
  const harnessOf = (agent: AgentDescriptor) => harnesses.agents.find(({ id }) => id === agent.id);
  const isOurs = (agent: AgentDescriptor) => harnessOf(agent) !== undefined;

  /** Doesn't wait for anything, or two who ask at the same time would each start an agent. */
  function startFor(agent: AgentDescriptor, folder: string | undefined): AgentStart {
    // Ours work in their session's folder, wherever they were started. Of others nobody knows.
    const start = { agent, environment: options.environmentOf(agent), fitsAnyFolder: isOurs(agent) };
    if (folder) {
      requireFolder(folder);
      return { ...start, folder };
    }
    const empty = join(paths.runtimeDir, "empty");
    mkdirSync(empty, { recursive: true });
    return { ...start, folder: empty };
  }

  /** Asks an agent something outside of any conversation, unless the signal says that nobody wants to know any more. */
  async function consult<T>(
    start: AgentStart,
    ask: (connection: AgentConnection) => Promise<T>,
    signal?: AbortSignal,
  ): Promise<T> {
    try {
      const connection = await spares.borrow(start);
      await connection.greet(options.version);
      await connection.urgent;
      signal?.throwIfAborted();
      return await ask(connection);
    } catch (error) {
      if (error !== signal?.reason) spares.discard(start);
      throw error;
    }
  }

  function variablesOf(agent: AgentDescriptor): NodeJS.ProcessEnv {
    const agentAssetsList = pluginsWithAssets().map((id) => ({
      skillsDir: paths.pluginSkillsDir(id),
      agentsDir: paths.pluginAgentsDir(id),
    }));
    const { models, plugins } = options.environment();
    const serviceOrigin = options.origin();
    const own = harnesses.buildEnv(agent, models, { orvekDir, agentAssetsList, serviceOrigin }, log);
    const ofPlugins = plugins.map(({ variables }) => variables);
    return agentVariables(
      process.env,
      own,
      ofPlugins,
      options.programsFolder,
      serviceOrigin,
      options.toolServerPatienceMs?.(),
    );
  }

  function metaOf(agent: AgentDescriptor) {
    return harnesses.buildSessionMeta(agent, undefined, pluginsWithAssets().map(paths.pluginRoot))._meta;
  }

  function pluginsWithAssets(): string[] {
    const { plugins } = options.environment();
    return plugins.filter(({ assets }) => assets !== null).map(({ id }) => id);
  }

  async function openSession(
    connection: AgentConnection,
    { agent, conversationId, cwd, resume, mayAskUser = () => true }: OpenSessionRequest,
    events: AgentSessionEvents,
  ): Promise<ProtocolSession> {
    await connection.greet(options.version);
    const { http: httpSupported = false, sse: sseSupported = false } =
      connection.capabilities.mcpCapabilities ?? {};
    const servers = (await options.toolServers?.({ conversationId, httpSupported, sseSupported })) ?? [];
    const request = { cwd, servers, meta: metaOf(agent), mayAskUser, ...(resume && { resume }) };
    const session = await ProtocolSession.open(connection, request, events);
    // Somebody may still wait for it, and would need a session of his own.
    if (!resume) void connection.learnOffer(cwd, () => offerOf(session));
    return session;
  }

  return {
    async open(request, events) {
      const { agent, cwd, signal } = request;
      signal?.throwIfAborted();
      const start = startFor(agent, cwd);
      const connection = await (spares.take(start) ?? launch(start));
      const end = () => void connection.end();
      signal?.addEventListener("abort", end);
      try {
        signal?.throwIfAborted();
        connection.onActivity = events.onActivity;
        const opening = openSession(connection, request, events);
        connection.urgent = opening.catch(() => {});
        const session = await opening;
        signal?.throwIfAborted();
        return session;
      } catch (error) {
        await connection.end();
        throw signal?.aborted ? signal.reason : error;
      } finally {
        signal?.removeEventListener("abort", end);
      }
    },

    async initialize(agent) {
      const latest = greetings.get(agent.id);
      // Ours may have been started in another way for the sake of a folder; that makes no difference here.
      const sameAgent = latest && isOurs(agent) ? latest.agent : agent;
      if (latest?.environment === options.environmentOf(sameAgent)) return latest.greeted;
      await consult(startFor(agent, undefined), async () => {});
    },

    async sessionInfo(agent, folder, signal) {
      const start = startFor(agent, folder);
      const cwd = folder ?? start.folder;
      const ask = (connection: AgentConnection) =>
        connection.learnOffer(cwd, async () => {
          const request = { cwd, servers: [], meta: metaOf(agent), mayAskUser: () => false };
          const session = await ProtocolSession.open(connection, request, NOBODY);
          const offer = await offerOf(session);
          session.close();
          return offer;
        });
      return consult(start, ask, signal);
    },

    endSpares: () => spares.endAll(),

    endAll() {
      isClosing = true;
      return everyone.end(END_ALL_GRACE_MS);
    },

    endOrphans: () => everyone.end(ORPHAN_GRACE_MS),
  };
}

/** Without it the system would complain about the program, not the folder. */
function requireFolder(path: string): void {
  const found = statSync(path, { throwIfNoEntry: false });
  if (!found?.isDirectory())
    throw new CodedFailure(`The folder ${path} no longer exists.`, { code: "folder_gone", values: { path } });
}

/** What a session offers before anybody has chosen anything in it. */
async function offerOf(session: ProtocolSession): Promise<SessionInfo> {
  const { configOptions } = session.info();
  await session.commandsKnownWithin(COMMANDS_WAIT_MS);
  return { ...session.info(), configOptions };
}
