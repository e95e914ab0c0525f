/*
 * Checks which model services of a plug-in are offered as its listings succeed, fall short, fail
 * or change owner. Both tests build the snapshots through `open`, with one plug-in `p` and a fake
 * `listModels`, then call `refresh` and read the offered ids. The first feeds a row of listings
 * through one shared snapshot, so each step builds on what the earlier ones left behind.
 */
import { expect, test, vi } from "vitest";
import type { FoundModelService, PluginModelListing } from "#harness-contract/plugins.ts";
import { createModelSnapshots } from "#server/plugins/model-snapshots.ts";
import { scratchFolder } from "../fixtures/service.ts";

const service = (id: string, scopeId = "w1"): FoundModelService => ({
  id,
  scopeId,
  name: id,
  baseUrl: "http://serving",
  protocol: "openai",
  apiKey: "secret",
  models: ["m"],
  status: "available",
});
const complete = (services: FoundModelService[], unseen: string[] = [], ownerKey = "anna") => ({
  status: "complete" as const,
  ownerKey,
  scopes: ["w1", "w2"].map((id) => ({ id, complete: !unseen.includes(id) })),
  services,
});

function open(listModels: () => Promise<PluginModelListing>) {
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() };
  const snapshots = createModelSnapshots({
    plugins: [{ id: "p", modelProvider: { listModels } }],
    orvekDir: scratchFolder(),
    isActive: () => true,
    async changeEnvironment(change) {
      change();
      return { busy: [] };
    },
    chosenModels: () => [],
    onChanged() {},
    log,
  });
  return { models: snapshots.of("p"), offered: () => snapshots.providers().map(({ id }) => id) };
}

test("only what a listing has seen replaces what was known, and never another user's", async () => {
  // Step two sees w1 in full but not w2, so `c` replaces `a` while `b` of w2 stays. Step four
  // moves `b` to w1 and lists `a` without models, which leaves `p.b` alone. The listing under
  // `ben` saw neither scope, yet nothing kept for `anna` shows through.
  const steps: [listing: PluginModelListing, offered: string[], more?: object][] = [
    [complete([service("a"), service("b", "w2")]), ["p.a", "p.b"]],
    [complete([service("c")], ["w2"]), ["p.c", "p.b"], { partialScopes: { incomplete: 1, total: 2 } }],
    [
      { status: "failed", ownerKey: "anna", errorKey: "e" },
      ["p.c", "p.b"],
      { lastError: { messageKey: "e" } },
    ],
    [complete([{ ...service("a"), models: [] }, service("b")]), ["p.b"]],
    [complete([], ["w1", "w2"], "ben"), []],
    [complete([service("a")]), ["p.a"]],
    [{ status: "unsupported", reasonKey: "r" }, [], { lastError: { messageKey: "r" }, services: [] }],
  ];
  const listings = steps.map(([listing]) => listing);
  // Each call takes the next listing, so a refresh that asked twice would shift all later steps by
  // one.
  const { models, offered } = open(async () => listings.shift() as PluginModelListing);
  for (const [, expected, more = {}] of steps) {
    expect(await models.refresh()).toMatchObject(more);
    expect(offered()).toEqual(expected);
  }
});

test("a listing serves all who ask meanwhile, and brings nothing back after a sign-out", async () => {
  const { promise, resolve } = Promise.withResolvers<PluginModelListing>();
  const listModels = vi.fn(() => promise);
  const { models, offered } = open(listModels);
  const asked = [models.refresh(), models.refresh()];
  expect(listModels).toHaveBeenCalledTimes(1);
  await models.purge();
  resolve(complete([service("a")]));
  await Promise.all(asked);
  expect(offered()).toEqual([]);

  // The promise is already settled, so this call gets the very listing that counted for nothing
  // when it came after the purge.
  await models.refresh();
  expect(offered()).toEqual(["p.a"]);
  await models.setEnabled("a", false);
  expect(offered()).toEqual([]);
  // A new listing must not switch the service on again: the user's choice outlives the refresh.
  await models.refresh();
  expect(models.read().services).toMatchObject([{ id: "a", enabled: false }]);
});
