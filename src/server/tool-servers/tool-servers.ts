import { randomUUID } from "node:crypto";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { McpCheck, McpServer, McpServerInput, McpTool } from "#service-api/mcp.ts";
import type { NamedValue, ToolServer } from "../agents/port.ts";
import type { ToolServerRequest } from "../agents/runner.ts";
import { failureWords } from "../http/failures.ts";
import type { ToolServerStore } from "./store.ts";

export type ToolServers = ReturnType<typeof createToolServers>;

export interface ToolServersOptions {
  store: ToolServerStore;
  /** Makes a change that agents at work hear of after their turn. */
  changeEnvironment(change: () => void): Promise<unknown>;
  /** The same for a change without which agents that are starting would go on waiting. */
  relieveStarting(change: () => void): Promise<unknown>;
  /** Whether the conversation's agent was started for somebody, and has said nothing yet. */
  keepsWaiting(conversationId: string): boolean;
  findTools(server: McpServerInput): Promise<McpTool[]>;
}

/** An agent that has said nothing by then may be waiting for a tool server. */
const DOUBT_AFTER_MS = 3000;
/** A server is given some times what it took when it last answered, and this at least. */
const LEAST_PATIENCE_MS = 3000;
const PATIENCE_FACTOR = 3;

function patienceWith({ lastCheck }: McpServer): number {
  return Math.max(LEAST_PATIENCE_MS, PATIENCE_FACTOR * (lastCheck?.tookMs ?? 0));
}

/** The tool servers that the user has added, for all agents. */
export function createToolServers({
  store,
  changeEnvironment,
  relieveStarting,
  keepsWaiting,
  findTools,
}: ToolServersOptions) {
  /** Those that have answered once, and now keep whoever asks them waiting. */
  const silent = new Set<string>();

  function find(id: string): McpServer {
    const servers = store.read();
    const server = Object.hasOwn(servers, id) ? servers[id] : undefined;
    if (!server)
      throw new ServiceFailure(404, "This tool server no longer exists.", { code: "tool_server_gone" });
    return server;
  }

  const put = (server: McpServer) => store.write({ ...store.read(), [server.id]: server });

  async function save(server: McpServer): Promise<McpServer> {
    await changeEnvironment(() => put(server));
    return server;
  }

  const enabled = (): McpServer[] =>
    Object.values(store.read())
      .filter((server) => server.enabled)
      .sort((a, b) => a.sortIndex - b.sortIndex);
  /** Agents wait up to half a minute for a server that hangs, and their user with them. */
  const active = () => enabled().filter((server) => hasAnswered(server) && !silent.has(server.id));

  /** Whether it can be reached, and what it offers. */
  async function check(id: string): Promise<McpCheck> {
    const checked = find(id);
    const start = Date.now();
    const result = await findTools(checked).then(
      (tools) => ({ status: "connected" as const, tools }),
      (error: unknown) => ({ status: "failed" as const, tools: [], ...failureWords(error) }),
    );
    const lastCheck: McpCheck = { checkedAt: Date.now(), tookMs: Date.now() - start, ...result };
    // Meanwhile it may have gone, or become another one, or somebody else knows more.
    const present = store.read()[id];
    if (!present || connectionOf(present) !== connectionOf(checked)) return lastCheck;
    if ((present.lastCheck?.checkedAt ?? 0) > start) return lastCheck;
    const server = { ...present, lastCheck };
    if (hasAnswered(present) === hasAnswered(server) && !silent.has(id)) put(server);
    else
      await changeEnvironment(() => {
        silent.delete(id);
        put(server);
      });
    return lastCheck;
  }

  const lookedAtAgain = new Set<string>();
  async function lookAgain(server: McpServer): Promise<void> {
    const { id } = server;
    if (lookedAtAgain.has(id)) return;
    lookedAtAgain.add(id);
    const giveUp = () => void relieveStarting(() => silent.add(id));
    const alarm = hasAnswered(server) ? setTimeout(giveUp, patienceWith(server)) : undefined;
    try {
      await check(id);
    } catch {
      // It has gone meanwhile, and there is nothing to know.
    } finally {
      clearTimeout(alarm);
      lookedAtAgain.delete(id);
      if (silent.has(id)) await changeEnvironment(() => silent.delete(id));
    }
  }

  return {
    all: () => store.read(),
    check,

    /** What agents are started with. */
    active: () => active().map(({ lastCheck, ...server }) => server),

    /** How long an agent may wait for the slowest. Where there are none it decides itself: a plug-in's may need longer. */
    patienceMs: () => (active().length > 0 ? Math.max(...active().map(patienceWith)) : undefined),

    /**
     * What an agent is told of when a session opens. The names of others are taken. Servers that haven't answered are looked
     * at again meanwhile, and join at the next prompt. So are all when the agent says nothing for long, and whoever hangs is
     * left out of another start.
     */
    sessionServers(
      { conversationId, httpSupported, sseSupported }: ToolServerRequest,
      others: readonly ToolServer[],
    ): ToolServer[] {
      for (const server of enabled()) if (!hasAnswered(server)) void lookAgain(server);
      const doubt = () => {
        if (keepsWaiting(conversationId)) for (const server of active()) void lookAgain(server);
      };
      if (active().length > 0) setTimeout(doubt, DOUBT_AFTER_MS).unref();
      const taken = new Set(others.map(({ name }) => name));
      const isUnderstood = { stdio: true, http: httpSupported, sse: sseSupported };
      return active()
        .filter(({ transport }) => isUnderstood[transport])
        .map((server) => {
          const name = nameForAgents(server.name, taken);
          taken.add(name);
          return server.transport === "stdio"
            ? { name, command: server.command, args: server.args ?? [], env: namedValues(server.env) }
            : { type: server.transport, name, url: server.url, headers: namedValues(server.headers) };
        });
    },

    create(input: McpServerInput): Promise<McpServer> {
      const places = Object.values(store.read()).map(({ sortIndex }) => sortIndex);
      return save({ ...input, id: randomUUID(), enabled: true, sortIndex: Math.max(-1, ...places) + 1 });
    },

    async change(id: string, input: McpServerInput): Promise<McpServer> {
      const { enabled, sortIndex } = find(id);
      return save({ ...input, id, enabled, sortIndex });
    },

    async setEnabled(id: string, enabled: boolean): Promise<McpServer> {
      return save({ ...find(id), enabled });
    },

    async remove(id: string): Promise<void> {
      find(id);
      await changeEnvironment(() => {
        const { [id]: _, ...others } = store.read();
        store.write(others);
      });
    },
  };
}

/** Models call tools by names that hold the server's, and providers refuse those with other characters. */
function nameForAgents(name: string, taken: ReadonlySet<string>): string {
  const plain = name.replace(/[^\w-]+/g, "-").replace(/^-+|-+$/g, "") || "tools";
  let free = plain;
  for (let number = 2; taken.has(free); number++) free = `${plain}-${number}`;
  return free;
}

const hasAnswered = ({ lastCheck }: McpServer) => lastCheck?.status === "connected";

function connectionOf(server: McpServer): string {
  const { id, name, enabled, sortIndex, lastCheck, ...connection } = server;
  return JSON.stringify(connection);
}

function namedValues(record: Record<string, string> = {}): NamedValue[] {
  return Object.entries(record).map(([name, value]) => ({ name, value }));
}
