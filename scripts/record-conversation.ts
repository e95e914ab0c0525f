/**
 * Records a conversation with Claude Code, answered by the practice model, for the replay agent to play. Name the
 * prompts to have another one: `node scripts/record-conversation.ts "Hello" "Run node -p '6 * 7'"`
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { ALL_AGENT_HARNESSES } from "#harness/agents.ts";
import { createHarnessRegistry } from "#harness/registry.ts";
import { createBench, say } from "../test/agents/runner-bench.ts";
import { settingsFor, startModel } from "../test/stand-ins/model.ts";
import type { Message, RecordedMessage } from "../test/stand-ins/replay/recording.ts";

const PROMPTS = ["Think about bread: a table, a diagram", "Run node -p '6 * 7'"];
const REPLAY = join(import.meta.dirname, "..", "test", "stand-ins", "replay");

const home = mkdtempSync(join(tmpdir(), "recording-"));
// Set before the bench and the search for the agent, so that what they start inherits the empty
// folder as its home and not the user's own.
process.env.HOME = home;
const written = join(home, "messages.jsonl");
const model = await startModel();
const bench = createBench({
  orvekDir: join(home, ".orvek"),
  modelSettings: () => settingsFor(model.url),
});
const [agent] = createHarnessRegistry(ALL_AGENT_HARNESSES).probeBuiltinAgents(["claude-code"], {
  packaged: false,
  runtimeDepsDir: "",
  requireBase: import.meta.url,
  scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
});
if (!agent) throw new Error("Claude Code is not installed.");
/**
 * The recorder takes the place of the agent's program. It is told through the environment where
 * the real program is and into which file to write what passes between the two sides.
 */
const env = {
  ...agent.env,
  CLAUDE_CODE_EXECUTABLE: join(REPLAY, "record.ts"),
  REPLAY_PROGRAM: agent.env.CLAUDE_CODE_EXECUTABLE ?? "",
  REPLAY_RECORDING: written,
};
const { session } = await bench.open({ ...agent, env });
const prompts = process.argv.slice(2);
// All prompts go to the same session, each after the previous one has been answered.
for (const prompt of prompts.length > 0 ? prompts : PROMPTS) await say(session, prompt);

/**
 * The session's id and folder are replaced in the raw text, so they are also found in the middle
 * of longer strings. Returning undefined while parsing removes a property at whatever depth it
 * lies.
 */
const messages = readFileSync(written, "utf8")
  .replaceAll(session.id, "{session}")
  .replaceAll(bench.folder, "{folder}")
  .trim()
  .split("\n")
  .map(
    (line): RecordedMessage => JSON.parse(line, (name, value) => (isOfThisMachine(name) ? undefined : value)),
  )
  .filter(({ message }) => !isNoise(message));
/**
 * These ids are new with each recording. They are collected from the prompts but replaced
 * throughout, since other messages may refer to them.
 */
const promptIds = messages
  .filter(({ from, message }) => from === "adapter" && message.type === "user")
  .map(({ message }) => message.uuid);
const lines = messages.map((message) => JSON.stringify(message)).join(",\n");
writeFileSync(
  join(REPLAY, "recording.json"),
  `[\n${promptIds.reduce((text, id) => text.replaceAll(id, "{prompt}"), lines)}\n]\n`,
);
await bench.close();
await model.close();
// Last, since the bench keeps its data below this folder.
rmSync(home, { recursive: true });

/** Nor may a recording offer commands, which nobody would carry out. */
function isOfThisMachine(name: string): boolean {
  return /^(pid|written_at|timestamp|transcript_path|messaging_socket_path|memory_paths|user_output_styles_dir|commands|slash_commands|skills)$/.test(
    name,
  );
}

/** What the adapter makes nothing of. */
function isNoise({ type, subtype }: Message): boolean {
  return ["prompt_suggestion", "command_lifecycle"].includes(type) || subtype === "thinking_tokens";
}
