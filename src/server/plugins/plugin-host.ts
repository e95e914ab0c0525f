import type { HttpBindings } from "@hono/node-server";
import { Hono } from "hono";
import { CONVERSATION_HEADER, pluginsMcpMountPath } from "#harness/tool-servers/entry.ts";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import type { ToolServer } from "../agents/port.ts";
import type { ToolServerRequest } from "../agents/runner.ts";
import type { Log } from "../process/log.ts";

export interface PluginHostOptions<Ports> {
  plugins: readonly HarnessPlugin<Ports>[];
  ports: Ports;
  /** The service's address as agents reach it. */
  origin(): string;
  /** What the conversation was made with. */
  extraOf(conversationId: string): Record<string, unknown>;
  /** The agent is at work in a tool and says nothing. Answers what to call when it is back. */
  onToolCall(conversationId: string): () => void;
  log: Log;
}

export type PluginHost = ReturnType<typeof createPluginHost>;

/** Gives the plug-ins their place in the service. */
export function createPluginHost<Ports>({
  plugins,
  ports,
  origin,
  extraOf,
  onToolCall,
  log,
}: PluginHostOptions<Ports>) {
  const toolServers = plugins.flatMap(({ id, toolMcp }) => (toolMcp ? [{ id, ...toolMcp }] : []));
  /** Ids of plug-ins that could not be started. */
  const broken = new Set<string>();

  /** One that fails takes nothing else with it. */
  function mount(id: string, create: () => Hono): Hono {
    try {
      return create();
    } catch (error) {
      log.error({ plugin: id, error }, "plugin.notMounted");
      broken.add(id);
      return new Hono().all("*", () => {
        throw new ServiceFailure(503, `The plug-in ${id} could not be started. The service's log tells why.`);
      });
    }
  }

  return {
    routes(): Hono<{ Bindings: HttpBindings }> {
      const app = new Hono<{ Bindings: HttpBindings }>();
      app.post(`${pluginsMcpMountPath(":segment")}/mcp`, async (c, next) => {
        const goOn = onToolCall(c.req.header(CONVERSATION_HEADER) ?? "");
        c.env.outgoing.once("close", goOn);
        await next();
      });
      for (const { id, mountSegment, createRoute } of toolServers) {
        app.route(
          pluginsMcpMountPath(mountSegment),
          mount(id, () => createRoute(ports)),
        );
      }
      return app;
    },

    /** What the agent of a conversation is told of when its session opens. */
    sessionServers({ conversationId, httpSupported }: ToolServerRequest): ToolServer[] {
      const context = {
        origin: origin(),
        conversationId,
        httpSupported,
        warn: (message: string) => log.warn({ conversation: conversationId }, message),
        extra: extraOf(conversationId),
      };
      return toolServers.filter(({ id }) => !broken.has(id)).flatMap(({ inject }) => inject(context));
    },
  };
}
