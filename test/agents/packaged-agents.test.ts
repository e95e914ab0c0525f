/** The agents that the build puts together itself, each away from the packages that it was made of. */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { kelvoraHarness } from "#harness/kelvora.ts";
import { piHarness } from "#harness/pi.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { bundle } from "../../scripts/bundle.ts";
import { packageAgents } from "../../scripts/package-agents.ts";
import { home } from "../fixtures/scratch-home.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";
import { createBench, say } from "./runner-bench.ts";

/**
 * Lies outside the repository, so a packaged agent can't find the repository's node_modules by
 * looking in its parent folders.
 */
const runtimeDepsDir = mkdtempSync(join(tmpdir(), "runtime-deps-"));
let model: StandInModel;
let bench: ReturnType<typeof createBench>;
let kelvora: AgentDescriptor;
let pi: AgentDescriptor;

beforeAll(async () => {
  model = await startModel();
  bench = createBench({ orvekDir: join(home, ".orvek"), modelSettings: () => settingsFor(model.url) });
  const replay = join(runtimeDepsDir, "vcr-replay");
  await bundle({
    entryPoints: [join(import.meta.dirname, "../stand-ins/replay/replay.ts")],
    outfile: replay,
  });
  // Has to be set before the agent is started, so that its process can inherit it.
  vi.stubEnv("KELVORA_VCR_REPLAY", replay);
  await packageAgents(runtimeDepsDir, [kelvoraHarness, piHarness]);
  // agents.json is there to read only after packageAgents has run. The cast and the destructuring
  // count on the order of the harnesses passed to it: KELVORA first, Pi second.
  [kelvora, pi] = createHarnessRegistry(ALL_AGENT_HARNESSES).probeBuiltinAgents(
    JSON.parse(readFileSync(join(runtimeDepsDir, "agents.json"), "utf8")),
    {
      packaged: true,
      runtimeDepsDir,
      requireBase: "",
      scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
    },
  ) as [AgentDescriptor, AgentDescriptor];
});
afterAll(async () => {
  // The agents end before the model that they talk to and the folder that they run from go away.
  await bench.close();
  await model.close();
  rmSync(runtimeDepsDir, { recursive: true });
});

test("Pi writes a file that the user has allowed", async () => {
  const { session, heard } = await bench.open(pi);
  await say(session, 'Create list.md with "Milk"');
  // The bench records the request and answers it with the first option offered.
  expect(heard.permissions).toHaveLength(1);
  expect(readFileSync(join(bench.folder, "list.md"), "utf8")).toBe("Milk\n");
});

test("KELVORA plays its recording, asks in it, and stops where the user refuses", async () => {
  const { session, heard } = await bench.open(kelvora, {
    events: {
      // Replaces the bench's own answer, and with it the recording in heard.permissions, so this
      // test looks at the updates instead.
      onPermission: async ({ options }) => ({
        optionId: options.find(({ kind }) => kind === "reject_once")?.optionId,
      }),
    },
  });
  expect(await say(session, "Anything")).toEqual({ stopReason: "end_turn" });
  expect(heard.text).toContain("| Way | Effort | Result |");
  expect(await say(session, "Anything else")).toEqual({ stopReason: "end_turn" });
  // The last tool update belongs to the refused call. The turn itself still ends normally.
  expect(heard.updates.findLast(({ sessionUpdate }) => sessionUpdate === "tool_call_update")).toMatchObject({
    status: "failed",
  });
  // The answers come from the recording: the prompt must never have reached the model.
  expect(model.requests.some(({ prompt }) => prompt.includes("Anything"))).toBe(false);
});
