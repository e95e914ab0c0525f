/*
 * Puts the shipped pi agent through the shared tests, and then checks that a message sent in the
 * middle of a turn is taken up by that same turn.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { say } from "./runner-bench.ts";
import {
  givenShippedAgents,
  testEffort,
  testModelMenu,
  testReportsOfEdits,
  testWorkWithUser,
} from "./shipped-agents.ts";

const given = givenShippedAgents();
testWorkWithUser(given, "pi");
testModelMenu(given, "pi");
testEffort(given, "pi", { low: 2048, high: 15_360 });
testReportsOfEdits(given, "pi");

test("pi hears what is said while it works, and goes on with the same turn", async () => {
  const { session, heard } = await given.bench.open(given.shipped("pi"));
  // Slows the answer down, so that the turn is still running when the message is sent.
  given.model.options.tokensPerSecond = 10;
  const turn = say(session, "Write 1000 words about bread");
  await vi.waitUntil(() => heard.text.length > 10);
  await session.steer({ text: 'Create steered.md with "Milk"', files: [] });
  // Back to full speed, or the rest of the 1000 words would take too long.
  delete given.model.options.tokensPerSecond;
  expect(await turn).toEqual({ stopReason: "end_turn" });
  expect(readFileSync(join(given.bench.folder, "steered.md"), "utf8")).toBe("Milk\n");
  // The turn has ended, so there is nothing left to steer.
  await expect(session.steer({ text: "Too late", files: [] })).rejects.toThrow("not working");
});
