/*
 * Puts the plug-in host, the plug-in list, the store and the model snapshots together over small
 * made-up catalogues, and checks how they behave when plug-ins fail, hang or change version.
 * openHost joins the pieces around one catalogue and one folder, with settings kept in a Map.
 * Tests then reach plug-ins through the host's routes, by a direct request or over a real
 * listener, and switch them through the plug-in list. Files are written to a scratch folder, so
 * installed skills can be read back from disk.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Hono } from "hono";
import { expect, test, vi } from "vitest";
import { pluginPaths } from "#harness/data-folder.ts";
import { builtinHttpMcpEntry } from "#harness/tool-servers/entry.ts";
import type { HarnessPlugin, PluginAuthStatus } from "#harness-contract/plugins.ts";
import { answerFailures } from "#server/http/failures.ts";
import { listen } from "#server/http/listener.ts";
import { createModelSnapshots } from "#server/plugins/model-snapshots.ts";
import { createPluginHost } from "#server/plugins/plugin-host.ts";
import { createPlugins } from "#server/plugins/plugins.ts";
import { createPluginStore } from "#server/plugins/store.ts";
import { scratchFolder } from "../fixtures/service.ts";

const MANAGE = { categoryKey: "science", requiresAuth: false, togglable: true, defaultEnabled: false };

/**
 * The same catalogue and folder go to the plug-in list, the snapshots and the host, as they have
 * to agree on ids and paths. The order matters as well: the snapshots ask the list which plug-ins
 * are active, and the host takes both. The folder comes back to the caller, who needs it to look
 * at installed files.
 */
function openHost(catalogue: HarnessPlugin[], orvekDir = scratchFolder()) {
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const settings = new Map<string, unknown>();
  const store = createPluginStore({
    read: (key) => settings.get(key),
    write: (key, value) => void settings.set(key, value),
    damagedFile: () => undefined,
  });
  const onChanged = vi.fn();
  // Runs the change at once, as no agents are at work here that would have to be considered first.
  const changeEnvironment = async (change: () => void | Promise<void>) => change();
  const plugins = createPlugins({
    plugins: catalogue,
    store,
    orvekDir,
    binaries: {},
    changeEnvironment,
    onChanged,
    log,
  });
  const models = createModelSnapshots({
    plugins: catalogue,
    orvekDir,
    isActive: (id) => plugins.active().some((plugin) => plugin.id === id),
    async changeEnvironment(change) {
      change();
      return { busy: [] };
    },
    chosenModels: () => [],
    onChanged() {},
    log,
  });
  const host = createPluginHost({
    catalogue,
    plugins,
    modelsOf: models.of,
    ports: {},
    orvekDir,
    origin: () => "http://service",
    extraOf: () => ({}),
    onToolCall: () => () => {},
    log,
  });
  return { orvekDir, plugins, host, onChanged, routes: host.routes().onError(answerFailures(log)) };
}

/**
 * The id serves as name and as mount segment, so a route "/mcp" of the plug-in "sound" is reached
 * at /plugins/sound/mcp.
 */
function toolServer(id: string, createRoute: () => Hono): HarnessPlugin["toolMcp"] {
  return {
    name: id,
    mountSegment: id,
    createRoute,
    // httpSupported is passed on because an agent without HTTP can't use such a server: the
    // session then gets no entry, as the empty list in the first test shows.
    inject: ({ httpSupported, warn }) => builtinHttpMcpEntry(id, "http://service", [], httpSupported, warn),
  };
}

test("a plug-in that fails takes nothing else with it, and agents hear only of those that work", async () => {
  // One function fails in four roles: creating the tool route, creating the manage routes,
  // starting the daemon and giving prompt text.
  const fail = () => {
    throw new Error("no port");
  };
  const { host, plugins, routes } = openHost([
    {
      id: "broken",
      toolMcp: toolServer("broken", fail),
      manage: { ...MANAGE, togglable: false, routes: fail },
      daemon: { start: fail },
    },
    { id: "forgetful", promptContext: fail },
    {
      id: "sound",
      toolMcp: toolServer("sound", () => new Hono().get("/mcp", (c) => c.text("here"))),
      manage: {
        ...MANAGE,
        togglable: false,
        routes: () => ({ app: new Hono().get("/", (c) => c.text("there")) }),
      },
      promptContext: ({ conversationId }) => `You are in ${conversationId}.`,
    },
  ]);
  // Must not throw although the daemon of "broken" does, or the rest of the test would never run.
  host.startDaemons();
  // The failure is kept to the plug-in's own addresses: both of its routes answer 503, while those
  // of "sound" answer normally below.
  for (const path of ["/plugins/broken/mcp", "/api/plugins/broken/x"])
    expect((await routes.request(path)).status).toBe(503);
  expect(await (await routes.request("/plugins/sound/mcp")).text()).toBe("here");
  expect(await (await routes.request("/api/plugins/sound")).text()).toBe("there");
  // "forgetful" throws when asked for its text, and its reminder is left out without costing
  // "sound" its own.
  expect(host.reminders("c1")).toEqual(["You are in c1."]);
  const session = { conversationId: "c1", sseSupported: false };
  expect(host.sessionServers({ ...session, httpSupported: true }).map(({ name }) => name)).toEqual(["sound"]);
  expect(host.sessionServers({ ...session, httpSupported: false })).toEqual([]);
  // "broken" stays on the list despite its failures. "forgetful" isn't there, as it has no manage
  // part.
  expect(plugins.list().map(({ id }) => id)).toEqual(["broken", "sound"]);
});

test("a tool hears when its turn is stopped, also from agents that don't tell it", async () => {
  const called = Promise.withResolvers<AbortSignal>();
  const route = () =>
    new Hono().post("/mcp", (c) => {
      // Hands the request's signal to the test and then never answers, so the call can end in no
      // other way than by being broken off.
      called.resolve(c.req.raw.signal);
      return new Promise<Response>(() => {});
    });
  const { host, routes } = openHost([{ id: "slow", toolMcp: toolServer("slow", route) }]);
  // A real listener is needed, since the test is about a connection that the service cuts and a
  // client that notices.
  const listener = await listen(routes, 0);
  const headers = { "x-orvek-conversation-id": "c1" };
  const call = fetch(`http://127.0.0.1:${listener.port}/plugins/slow/mcp`, { method: "POST", headers });
  const signal = await called.promise;
  // Ending the calls of another conversation must leave this one running, so the signal is checked
  // before c1 is ended.
  host.endCalls("c2");
  expect(signal.aborted).toBe(false);
  host.endCalls("c1");
  // The agent's request fails instead of getting an answer, and the tool's signal follows, perhaps
  // a moment later, hence the waiting.
  await expect(call).rejects.toThrow();
  await vi.waitFor(() => expect(signal.aborted).toBe(true));
  await listener.close();
});

/** Brings two skills, and tells in one of them which version they are. */
function teacher(release: { version: string; fails?: boolean }): HarnessPlugin {
  return {
    id: "teacher",
    manage: MANAGE,
    agentAssets: {
      // Reads release anew at each call, so a test brings out another version or makes the
      // installation fail by changing the object that it passed in.
      fingerprint: () => release.version,
      async install({ bundleRoot }) {
        for (const name of ["one", "two"]) {
          mkdirSync(join(bundleRoot, "skills", name), { recursive: true });
          writeFileSync(join(bundleRoot, "skills", name, "SKILL.md"), release.version);
        }
        // Both files are written before the failure is reported, so a failed installation leaves a
        // complete-looking new version behind that must not replace the old one.
        return { written: ["one", "two"], failed: release.fails ? ["three"] : [], skipped: [] };
      },
    },
  };
}

test("skills come with the switch, and stay whole whatever happens to their installation", async () => {
  const release = { version: "1", fails: false };
  const { orvekDir, plugins } = openHost([teacher(release)]);
  const { pluginRoot, pluginPreviousRoot, pluginSkillsDir } = pluginPaths(orvekDir);
  const installed = () => readFileSync(join(pluginSkillsDir("teacher"), "one", "SKILL.md"), "utf8");
  // The user already has a skill named "two". The plug-in's own "two" is therefore reported as
  // skipped and is missing from its folder, where "one" remains.
  mkdirSync(join(orvekDir, "skills", "two"), { recursive: true });
  expect(plugins.active()).toEqual([]);
  expect(await plugins.enable("teacher")).toEqual({ bundleReady: true, skipped: [{ name: "two" }] });
  expect(installed()).toBe("1");
  expect(readdirSync(pluginSkillsDir("teacher"))).toEqual(["one"]);
  const [first] = plugins.active();
  expect(first?.assets).not.toBeNull();

  release.version = "2";
  release.fails = true;
  // Version 2 fails to install, so the bundle isn't ready, yet the plug-in stays active with the
  // assets and files of version 1.
  expect(await plugins.enable("teacher")).toEqual({ bundleReady: false, skipped: [] });
  expect(plugins.active()).toEqual([first]);
  expect(installed()).toBe("1");

  // The program died after the old version was moved away.
  renameSync(pluginRoot("teacher"), pluginPreviousRoot("teacher"));
  // The installation still fails at this point, so the "1" read next can come from nowhere but the
  // folder that was moved away: it has to be put back.
  await plugins.refreshAssets();
  expect(installed()).toBe("1");
  release.fails = false;
  // Now that the installation works, the fingerprint "2" differs from the installed "1", and the
  // refresh replaces the files.
  await plugins.refreshAssets();
  expect(installed()).toBe("2");

  // Switching off comes before removing the files. Afterwards the plug-in folder is empty, with no
  // previous version left in it, and the user's own "two" is untouched.
  await plugins.hooksOf("teacher").disableSelf();
  await plugins.hooksOf("teacher").removeBundle();
  expect(plugins.active()).toEqual([]);
  expect(readdirSync(join(orvekDir, "plugin"))).toEqual([]);
  expect(existsSync(join(orvekDir, "skills", "two"))).toBe(true);
});

test("the list is there at once, though the program that knows of a sign-in takes its time", async () => {
  // Stays open until the test resolves it, which stands for a program that takes its time.
  const answer = Promise.withResolvers<PluginAuthStatus>();
  const queryAuthStatus = vi.fn(() => answer.promise);
  const { plugins, onChanged } = openHost([
    { id: "slow", manage: { ...MANAGE, requiresAuth: true, queryAuthStatus } },
  ]);
  expect(plugins.list()).toMatchObject([{ authorized: false }]);
  // A second listing while the question is still open must not ask again, or each look at the list
  // would start one more slow query.
  plugins.list();
  expect(queryAuthStatus).toHaveBeenCalledOnce();
  answer.resolve({ configured: true, authorized: true });
  // The late answer is announced once, under the plug-in's id, and the next listing shows it.
  await vi.waitFor(() => expect(onChanged).toHaveBeenCalledExactlyOnceWith("slow"));
  expect(plugins.list()).toMatchObject([{ configured: true, authorized: true }]);
});
