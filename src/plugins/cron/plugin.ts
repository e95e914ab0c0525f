/*
 * Ties scheduled tasks into the harness in three places: routes for pages, a tool server for
 * agents, and a scheduler that runs with the daemon. All three take their part from the same
 * `cron` port. `inject` gives an agent the address of the tool server along with headers about its
 * conversation, and the route made by `createRoute` reads those headers back on each call.
 */
import {
  builtinHttpMcpEntry,
  CONVERSATION_HEADER,
  pluginsMcpMountPath,
} from "#harness/tool-servers/entry.ts";
import { createToolServerRoute } from "#harness/tool-servers/json-rpc.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { CRON_MCP_TOOLS, callTool } from "./cron-tools.ts";
import type { CronNeeds, CronPort } from "./needs.ts";

const NAME = "orvek-cron";
/**
 * Used both for mounting the tool server and for the URL given to agents, which must agree.
 */
const SEGMENT = "crons";
/**
 * This header and the next are written in `inject` and read in `call`; a change to one side alone
 * would lose the defaults.
 */
const AGENT_HEADER = "x-orvek-default-agent";
const TIME_ZONE_HEADER = "x-orvek-default-tz";

/** Lets the user and his agents say a prompt later, once or again and again. */
export const cronPlugin: HarnessPlugin<CronNeeds> = {
  id: "cron",
  manage: {
    categoryKey: "platform",
    requiresAuth: false,
    togglable: false,
    listed: false,
    routes: ({ ports }) => ({ app: requireCronPort(ports).rest }),
  },
  toolMcp: {
    name: NAME,
    mountSegment: SEGMENT,
    descriptionKey: "mcp.builtinCronDesc",
    tools: CRON_MCP_TOOLS,
    createRoute(ports) {
      const { rest } = requireCronPort(ports);
      return createToolServerRoute({
        name: NAME,
        version: "0.1.0",
        tools: CRON_MCP_TOOLS,
        // Pages and tools end up at the same `rest` app. The answer goes back as indented JSON
        // text.
        async call({ tool, input, conversationId, header }) {
          const defaultAgent = header(AGENT_HEADER) ?? "";
          const defaultTz = header(TIME_ZONE_HEADER) || ownTimeZone();
          const answer = await callTool(rest, tool, input, { conversationId, defaultAgent, defaultTz });
          return JSON.stringify(answer, null, 2);
        },
      });
    },
    // The values in `extra` are checked before use. Without a backend the header is empty, which
    // `callTool` takes as "no default agent"; without a zone the machine's own is sent.
    inject({ origin, conversationId, httpSupported, warn, extra }) {
      const { backend, cronTz } = extra;
      const headers = [
        { name: CONVERSATION_HEADER, value: conversationId },
        { name: AGENT_HEADER, value: typeof backend === "string" ? backend : "" },
        { name: TIME_ZONE_HEADER, value: typeof cronTz === "string" && cronTz ? cronTz : ownTimeZone() },
      ];
      const url = `${origin}${pluginsMcpMountPath(SEGMENT)}/mcp`;
      return builtinHttpMcpEntry(NAME, url, headers, httpSupported, warn);
    },
  },
  daemon: {
    // The returned function ends what was started. It calls `stop` on the scheduler, so `this`
    // stays right.
    start(ports) {
      const { scheduler } = requireCronPort(ports);
      scheduler.start();
      return () => scheduler.stop();
    },
  },
};

/**
 * Fails as soon as a part of the plug-in is asked for without its port, not at the first task.
 */
function requireCronPort({ cron }: CronNeeds): CronPort {
  if (!cron) throw new Error('cron 插件:端口袋里缺 "cron" —— 宿主装配点漏喂了 createCronRuntime(...) 的产物');
  return cron;
}

/**
 * The zone of the machine that the service runs on, the fallback when the user's isn't known.
 */
function ownTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone;
}
