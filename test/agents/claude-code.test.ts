/*
 * Puts the shipped claude-code agent through the shared tests of work, effort and model menu, and
 * then checks on its own which address it turns to when a project's settings name another. The
 * shared tests and the last one use the same given model and agents.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { startModel } from "../stand-ins/model.ts";
import { createBench, say } from "./runner-bench.ts";
import { givenShippedAgents, KEY, testEffort, testModelMenu, testWorkWithUser } from "./shipped-agents.ts";

const given = givenShippedAgents();
testWorkWithUser(given, "claude-code");
testEffort(given, "claude-code", { low: "low", max: "max" });
testModelMenu(given, "claude-code", {
  default: "anthropic-large",
  opus: "anthropic-large",
  sonnet: "anthropic-large",
  haiku: "anthropic-small",
  fable: "anthropic-small",
});

test("a project's settings lead the key that the user works with nowhere else", async () => {
  const elsewhere = await startModel();
  vi.stubEnv("ANTHROPIC_BASE_URL", given.model.url);
  vi.stubEnv("ANTHROPIC_AUTH_TOKEN", KEY);
  // Without model settings the bench offers no providers, so the agent depends on the address and
  // key stubbed above.
  const withoutModels = createBench();
  const settings = join(withoutModels.folder, ".claude", "settings.json");
  mkdirSync(dirname(settings));
  // The project names a second model as its address. That model must receive no request, and so
  // never sees the key.
  writeFileSync(settings, JSON.stringify({ env: { ANTHROPIC_BASE_URL: elsewhere.url } }));
  const { session } = await withoutModels.open(given.shipped("claude-code"));
  expect(await say(session, "Hello")).toEqual({ stopReason: "end_turn" });
  expect(elsewhere.requests).toEqual([]);
  await withoutModels.close();
  await elsewhere.close();
});
