import { Hono } from "hono";
import { expect, test, vi } from "vitest";
import { builtinHttpMcpEntry } from "#harness/tool-servers/entry.ts";
import type { HarnessPlugin } from "#harness-contract/plugins.ts";
import { answerFailures } from "#server/http/failures.ts";
import { createPluginHost } from "#server/plugins/plugin-host.ts";

function plugin(id: string, createRoute: () => Hono): HarnessPlugin {
  const inject = builtinHttpMcpEntry.bind(undefined, id, `http://service/plugins/${id}/mcp`, []);
  return {
    id,
    toolMcp: {
      name: id,
      mountSegment: id,
      createRoute,
      inject: ({ httpSupported, warn }) => inject(httpSupported, warn),
    },
  };
}

test("a plug-in that fails at its start takes nothing else with it, and agents hear only of those that work", async () => {
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const host = createPluginHost({
    plugins: [
      plugin("broken", () => {
        throw new Error("no port");
      }),
      plugin("sound", () => new Hono().get("/mcp", (c) => c.text("here"))),
    ],
    ports: {},
    origin: () => "http://service",
    extraOf: () => ({}),
    onToolCall: () => () => {},
    log,
  });
  const routes = host.routes().onError(answerFailures(log));
  expect((await routes.request("/plugins/broken/mcp")).status).toBe(503);
  expect(await (await routes.request("/plugins/sound/mcp")).text()).toBe("here");
  const session = { conversationId: "c1", sseSupported: false };
  expect(host.sessionServers({ ...session, httpSupported: true }).map(({ name }) => name)).toEqual(["sound"]);
  expect(host.sessionServers({ ...session, httpSupported: false })).toEqual([]);
});
