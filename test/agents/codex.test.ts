/*
 * Lets codex work with a provider from its own config file instead of one that the program passes
 * in, and checks that it asks once and runs the command in the conversation's folder.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test } from "vitest";
import { home } from "../fixtures/scratch-home.ts";
import { say } from "./runner-bench.ts";
import { givenShippedAgents, KEY } from "./shipped-agents.ts";

const given = givenShippedAgents();

test("codex, with the provider of its own settings, asks and works in the conversation's folder", async () => {
  const settings = join(home, ".codex", "config.toml");
  mkdirSync(dirname(settings));
  writeFileSync(
    settings,
    `model = "practice-large"
model_provider = "practice"
[model_providers.practice]
name = "Practice"
base_url = "${given.model.url}/v1"
env_key = "OPENAI_API_KEY"
wire_api = "responses"
`,
  );
  // env_key in the settings names the variable that holds the key, so the agent has to be started
  // with it.
  const agent = { ...given.shipped("codex"), env: { OPENAI_API_KEY: KEY } };
  // Asks about the agent without a folder first; the session opened next must still work in the
  // bench's folder, as pwd shows.
  await given.bench.runner.sessionInfo(agent, undefined);
  const { session, heard } = await given.bench.open(agent);
  expect(await say(session, "Run `pwd > codex.txt`")).toEqual({ stopReason: "end_turn" });
  expect(heard.permissions).toHaveLength(1);
  // Of itself it says that it doesn't know the model.
  expect(heard.text).not.toContain("metadata");
  expect(readFileSync(join(given.bench.folder, "codex.txt"), "utf8").trim()).toBe(given.bench.folder);
});
