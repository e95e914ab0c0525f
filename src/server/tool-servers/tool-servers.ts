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
  findTools(server: McpServerInput): Promise<McpTool[]>;
}

/** The tool servers that the user has added, for all agents. */
export function createToolServers({ store, changeEnvironment, findTools }: ToolServersOptions) {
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
  const active = () => enabled().filter(hasAnswered);

  /** Whether it can be reached, and what it offers. */
  async function check(id: string): Promise<McpCheck> {
    const checked = find(id);
    const result = await findTools(checked).then(
      (tools) => ({ status: "connected" as const, tools }),
      (error: unknown) => ({ status: "failed" as const, tools: [], ...failureWords(error) }),
    );
    const lastCheck: McpCheck = { checkedAt: Date.now(), ...result };
    // Meanwhile it may have gone, or become another one.
    const present = store.read()[id];
    if (!present || connectionOf(present) !== connectionOf(checked)) return lastCheck;
    const server = { ...present, lastCheck };
    if (hasAnswered(present) === hasAnswered(server)) put(server);
    else await save(server);
    return lastCheck;
  }

  const lookedAtAgain = new Set<string>();
  function lookAgain({ id }: McpServer): void {
    if (lookedAtAgain.has(id)) return;
    lookedAtAgain.add(id);
    // Should it have gone meanwhile, there is nothing to know.
    check(id)
      .catch(() => {})
      .finally(() => lookedAtAgain.delete(id));
  }

  return {
    all: () => store.read(),
    check,

    /** What agents are started with. */
    active: () => active().map(({ lastCheck, ...server }) => server),

    /**
     * What an agent is told of when a session opens. The names of others are taken. Servers that haven't answered are looked
     * at again meanwhile, and join at the next prompt.
     */
    sessionServers(
      { httpSupported, sseSupported }: Pick<ToolServerRequest, "httpSupported" | "sseSupported">,
      others: readonly ToolServer[],
    ): ToolServer[] {
      for (const server of enabled()) if (!hasAnswered(server)) lookAgain(server);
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
