import type { ServerResponse } from "node:http";
import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { CONVERSATION_HEADER, pluginsMcpMountPath } from "#harness/tool-servers/entry.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { HarnessPlugin, PluginModels, StdioMcpServerEntry } from "#harness-contract/plugins.ts";
import type { BuiltinMcpServer } from "#service-api/mcp.ts";
import type { ToolServer } from "../agents/port.ts";
import type { ToolServerRequest } from "../agents/runner.ts";
import type { Log } from "../process/log.ts";
import type { Plugins } from "./plugins.ts";

export interface PluginHostOptions<Ports> {
  catalogue: readonly HarnessPlugin<Ports>[];
  plugins: Pick<Plugins, "active" | "binaryPath" | "bundleInstalled" | "hooksOf">;
  modelsOf(pluginId: string): PluginModels;
  ports: Ports;
  orvekDir: string;
  /** The service's address as agents reach it. */
  origin(): string;
  /** What the conversation was made with. */
  extraOf(conversationId: string): Record<string, unknown>;
  /** The agent is at work in a tool and says nothing. Answers what to call when it is back. */
  onToolCall(conversationId: string): () => void;
  log: Log;
}

export type PluginHost = ReturnType<typeof createPluginHost>;

/** Gives the plug-ins their place in the service. One that fails takes nothing else with it. */
export function createPluginHost<Ports>({
  catalogue,
  plugins,
  modelsOf,
  ports,
  orvekDir,
  origin,
  extraOf,
  onToolCall,
  log,
}: PluginHostOptions<Ports>) {
  /** Ids of plug-ins whose tool servers could not be started. */
  const broken = new Set<string>();
  const callsInFlight = new Map<string, Set<ServerResponse>>();
  /** What has to be ended with the service. */
  const ends: (() => void | Promise<void>)[] = [];
  const daemonEnds = new Map<string, () => void>();

  /** Of a plug-in that can't do something, the others still can. */
  function attempt<T>(id: string, event: string, work: () => T): T | undefined {
    try {
      return work();
    } catch (error) {
      log.error({ plugin: id, error }, event);
      return undefined;
    }
  }

  function mount(id: string, create: () => Hono): Hono {
    const app = attempt(id, "plugin.notMounted", create);
    if (app) return app;
    broken.add(id);
    return new Hono().all("*", () => {
      throw new ServiceFailure(503, `The plug-in ${id} could not be started. The service's log tells why.`, {
        code: "plugin_broken",
        values: { plugin: id },
      });
    });
  }

  function routeTableOf({ id, manage }: HarnessPlugin<Ports>): Hono {
    const table = manage?.routes?.({
      ports,
      orvekDir,
      binaryPath: () => plugins.binaryPath(id),
      bundleInstalled: async () => plugins.bundleInstalled(id),
      warn: (message, detail) => log.warn({ plugin: id, detail }, message),
      hooks: plugins.hooksOf(id),
      models: modelsOf(id),
    });
    if (table?.dispose) ends.push(() => table.dispose?.());
    return table?.app ?? new Hono();
  }

  /** Those that agents get something from now, in the catalogue's order. */
  function active() {
    const states = new Map(plugins.active().map((plugin) => [plugin.id, plugin]));
    return catalogue.flatMap((plugin) => {
      const state = states.get(plugin.id);
      return state && !broken.has(plugin.id) ? [{ ...plugin, program: state.program }] : [];
    });
  }

  return {
    routes(): Hono<{ Bindings: HttpBindings }> {
      const app = new Hono<{ Bindings: HttpBindings }>();
      app.post(`${pluginsMcpMountPath(":segment")}/mcp`, async (c, next) => {
        const conversationId = c.req.header(CONVERSATION_HEADER) ?? "";
        const { outgoing } = c.env;
        const calls = callsInFlight.get(conversationId) ?? new Set();
        callsInFlight.set(conversationId, calls.add(outgoing));
        const goOn = onToolCall(conversationId);
        outgoing.once("close", () => {
          goOn();
          calls.delete(outgoing);
          if (calls.size === 0) callsInFlight.delete(conversationId);
        });
        await next();
      });
      for (const plugin of catalogue) {
        const { id, manage, toolMcp } = plugin;
        if (toolMcp)
          app.route(
            pluginsMcpMountPath(toolMcp.mountSegment),
            mount(id, () => toolMcp.createRoute(ports)),
          );
        if (manage?.routes)
          app.route(
            `/api/plugins/${id}`,
            mount(id, () => routeTableOf(plugin)),
          );
      }
      return app;
    },

    /** Those of the service's own, as the user sees them. */
    toolServers: (): BuiltinMcpServer[] =>
      active().flatMap(({ id, toolMcp }) => {
        if (!toolMcp) return [];
        const { name, descriptionKey, tools } = toolMcp;
        const description = descriptionKey
          ? { descriptionKey }
          : { descriptionKey: "mcpDesc", descriptionPluginId: id };
        return { name, transport: "http", ...description, ...(tools && { tools }) };
      }),

    /** What the agent of a conversation is told of when its session opens. */
    sessionServers({ conversationId, httpSupported }: ToolServerRequest): ToolServer[] {
      const context = {
        origin: origin(),
        conversationId,
        httpSupported,
        warn: (message: string) => log.warn({ conversation: conversationId }, message),
        extra: extraOf(conversationId),
      };
      const present = active();
      return [
        ...present.flatMap(({ toolMcp }) => toolMcp?.inject(context) ?? []),
        ...present.flatMap(({ buildMcp, program }) =>
          buildMcp && program ? buildMcp(program).map(startedByAgent) : [],
        ),
      ];
    },

    /** What plug-ins have to say to a conversation's agent before its next prompt. */
    reminders: (conversationId: string): string[] =>
      active().flatMap(
        ({ id, promptContext }) =>
          attempt(id, "plugin.noPromptContext", () => promptContext?.({ conversationId, ports })) ?? [],
      ),

    /** Not every agent says that it no longer waits for its tools when it is stopped. */
    endCalls(conversationId: string): void {
      for (const call of callsInFlight.get(conversationId) ?? []) call.destroy();
    },

    /** The conversation is being deleted. */
    endConversation(conversationId: string): void {
      for (const { id, endConversation } of catalogue)
        attempt(id, "plugin.conversationNotEnded", () => endConversation?.(conversationId));
    },

    startDaemons(): void {
      for (const { id, daemon } of catalogue) {
        const end = daemon && attempt(id, "plugin.daemonNotStarted", () => daemon.start(ports));
        if (end) daemonEnds.set(id, end);
      }
    },

    /** Comes first when the service ends: what works by itself must not begin anything new. */
    endDaemons(): void {
      for (const [id, end] of daemonEnds) attempt(id, "plugin.daemonNotEnded", end);
    },

    async close(): Promise<void> {
      const ended = await Promise.allSettled(ends.map(async (end) => end()));
      for (const end of ended)
        if (end.status === "rejected") log.error({ error: end.reason }, "plugin.notEnded");
    },
  };
}

function startedByAgent({ env, ...server }: StdioMcpServerEntry): ToolServer {
  return { ...server, env: Object.entries(env).map(([name, value]) => ({ name, value })) };
}
