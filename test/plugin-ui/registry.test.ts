/*
 * Tests how the records of plug-ins are gathered into a registry, and how routes and artifact
 * addresses are looked up in it. buildPluginUiRegistry returns a registry of its own, while
 * fillPluginUiRegistry sets the shared one that the look-up functions read without being handed
 * it. Contradictions between records are errors at building time, so the look-ups needn't deal
 * with them.
 */
import { afterEach, expect, test } from "vitest";
import {
  findAppEntryByRoute,
  pluginAppRoute,
  pluginIdFromAppRoute,
  resolveArtifactUri,
} from "#plugin-ui/look-ups.ts";
import type { PluginUi } from "#plugin-ui/plugin-ui.ts";
import { buildPluginUiRegistry, fillPluginUiRegistry } from "#plugin-ui/registry.ts";

/**
 * Serves as icon and as component, since nothing is rendered here.
 */
const part = () => null;
const shortcut = (skill: string) => ({ skill, labelKey: "plugin-x:go", icon: part });
const viewer = (...kinds: string[]) => ({ fileUi: { viewers: [{ kinds, Component: part }] } });
const artifacts = (pluginId: string, scheme: string) => ({
  artifactUri: {
    pluginId,
    scheme,
    Icon: part,
    // Null means that the plug-in knows the address but has no page for it.
    toRoute: (uri: string) => (uri.endsWith("secret") ? null : pluginAppRoute(pluginId, "artifacts")),
  },
});

// The shared registry outlives a test, so it's emptied to keep records from leaking into the next
// one.
afterEach(() => fillPluginUiRegistry([]));

test("records that contradict each other end the start with a reason", () => {
  // The keys of a slot must be unique across plug-ins, whether they come from the single
  // composerShortcut or from the list. An artifact entry also has to name the plug-in that
  // declares it.
  const cases: [PluginUi[], string][] = [
    [[{ id: "cron" }, { id: "cron" }], "duplicate plugin ui id: cron"],
    [[{ id: "cron", ...artifacts("gh", "gh:") }], "plugin uri pluginId mismatch: cron declares gh"],
    [
      [
        { id: "one", uiSlots: { composerShortcut: shortcut("draw") } },
        { id: "two", uiSlots: { composerShortcuts: [shortcut("plot"), shortcut("draw")] } },
      ],
      'duplicate composerShortcut key "draw": one vs two',
    ],
    [
      [
        { id: "one", ...viewer("doc", "sheet") },
        { id: "two", ...viewer("sheet") },
      ],
      'duplicate fileViewer key "sheet": one vs two',
    ],
    [[{ id: "one", ...artifacts("one", "") }], "empty artifactUri key from plugin one"],
  ];
  for (const [records, message] of cases) expect(() => buildPluginUiRegistry(records)).toThrow(message);
});

test("a viewer stands under each of its kinds, and without any it is still listed", () => {
  const registry = buildPluginUiRegistry([
    { id: "office", ...viewer("doc", "sheet") },
    { id: "idle", ...viewer() },
  ]);
  expect(registry.byKey("fileViewer", "sheet")?.pluginId).toBe("office");
  // "idle" has no kind and so no key to be found by, but the list holds entries, not keys.
  // "office" has two kinds and still appears once.
  expect(registry.list("fileViewer").map(({ pluginId }) => pluginId)).toEqual(["office", "idle"]);
  expect(registry.list("toolSniffer")).toEqual([]);
});

test("routes and addresses lead to the plug-in that shows them", () => {
  fillPluginUiRegistry([
    {
      id: "deepresearch",
      appUi: { entries: [{ id: "plan", titleKey: "plugin-deepresearch:plan", icon: part, Component: part }] },
      ...artifacts("deepresearch", "deepresearch:"),
    },
    { id: "later", ...artifacts("later", "deepresearch:x") },
  ]);
  // What follows the entry's id, here "/3", doesn't disturb the match. Without an entry id there
  // is none.
  expect(findAppEntryByRoute("/apps/deepresearch/plan/3")?.id).toBe("plan");
  expect(findAppEntryByRoute("/apps/deepresearch")).toBeUndefined();
  expect(findAppEntryByRoute("/plugins/deepresearch/plan")).toBeUndefined();
  // The schemes of both records fit "deepresearch:x1". The one registered first wins, not the
  // longer one.
  expect(resolveArtifactUri("deepresearch:x1")).toEqual({
    pluginId: "deepresearch",
    route: "/apps/deepresearch/artifacts",
  });
  expect(resolveArtifactUri("deepresearch:secret")).toBeNull();
  expect(resolveArtifactUri("file:///x")).toBeNull();
  // A query or a hash ends the id. A route without an id, or one outside /apps/, yields undefined.
  const ids = ["/apps/cron/main?x=1", "/apps/cron#top", "/apps/", "/apps?x", "/plugins/cron"];
  expect(ids.map(pluginIdFromAppRoute)).toEqual(["cron", "cron", undefined, undefined, undefined]);
});
