/**
 * Records a conversation with each real agent, answered by the practice model, for the tests of how its steps are told:
 * `node scripts/record-work.ts [AGENT …]`. Each agent has names and forms of its own for the same thing, and changes
 * them with its versions. OpenCode needs `rg` (ripgrep) on the PATH.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";

const RECORDINGS = join(import.meta.dirname, "..", "test", "agents", "recorded-work");
const LOOK_EVERY_MS = 50;
const home = mkdtempSync(join(tmpdir(), "recording-"));
// Before anything looks for the user's folder.
process.env.HOME = home;
/**
 * Imported here and not at the top, because static imports are evaluated before the first
 * statement and would still see the old HOME.
 */
const { ALL_AGENT_HARNESSES } = await import("#harness/agents.ts");
const { createHarnessRegistry } = await import("#harness/registry.ts");
const { createAcpApiClient } = await import("#service-client/client/acp-api-client.ts");
const { bundlePrograms } = await import("../test/fixtures/bundled-programs.ts");
const { startService } = await import("../test/fixtures/service.ts");
const { settingsFor, startModel } = await import("../test/stand-ins/model.ts");

/**
 * The order counts: the second prompt changes the word that the first has written, and later
 * searches for "midnight" find it only then. `ls nowhere` is there to fail, so that a failed
 * command is recorded too.
 */
const WORK = [
  'Create tides.md with "High water at noon"',
  "Change noon to midnight in tides.md",
  "Run wc -w tides.md",
  "Run ls nowhere",
  "Make a plan",
  "Ask me which colour",
];
/**
 * `call("glob", { pattern: "*.md" })` gives `Call glob {"pattern":"*.md"}`, a prompt that names
 * the tool and its exact input.
 */
const call = (tool: string, input: object) => `Call ${tool} ${JSON.stringify(input)}`;
const TASK = { description: "Count the lines", prompt: "Run wc -l tides.md" };

/** Beside what all of them do, what only some have a tool for. */
const AGENTS: Record<string, string[]> = {
  opencode: [
    call("grep", { pattern: "midnight" }),
    call("glob", { pattern: "*.md" }),
    call("skill", { name: "tides" }),
    call("task", { ...TASK, subagent_type: "general" }),
  ],
  "claude-code": [
    "Run grep -rn midnight .",
    call("Skill", { skill: "tides" }),
    call("Agent", { ...TASK, subagent_type: "general-purpose", run_in_background: false }),
  ],
  codex: [
    "Run grep -rn midnight .",
    "Run cat ../../.codex/skills/tides/SKILL.md",
    `Run \`apply_patch <<'END'
*** Begin Patch
*** Update File: tides.md
@@
-High water at midnight
+High water at dawn
*** End Patch
END\``,
  ],
  pi: [
    "Run grep -rn midnight .",
    call("read", { path: "$SKILLS/tides/table.md" }),
    call("TaskCreate", { subject: "Count the lines", description: "All of them" }),
    call("TaskUpdate", { taskId: "1", status: "in_progress" }),
    call("Agent", { ...TASK, subagent_type: "general-purpose" }),
  ],
};

const model = await startModel();
mkdirSync(join(home, ".codex"));
// The model must be running by now, since its address goes into this file. `env_key` names only
// the variable; its value comes with the environment given to the service below.
writeFileSync(
  join(home, ".codex", "config.toml"),
  `model = "practice-large"
model_provider = "practice"
[model_providers.practice]
name = "Practice"
base_url = "${model.url}/v1"
env_key = "OPENAI_API_KEY"
wire_api = "responses"
`,
);
const orvekDir = join(home, ".orvek");
mkdirSync(orvekDir);
// Written before the agents are resolved and the service is started, both of which are given this
// home.
writeFileSync(join(orvekDir, "settings.json"), JSON.stringify({ models: settingsFor(model.url) }));
const registry = createHarnessRegistry(ALL_AGENT_HARNESSES);
const found = registry.probeBuiltinAgents(Object.keys(AGENTS), {
  packaged: false,
  runtimeDepsDir: "",
  requireBase: import.meta.url,
  scriptRuntime: { path: process.execPath, switchVariable: "RUN_AS_SCRIPT" },
});
const agents = registry.resolveBuiltinAgents(found, orvekDir, true);
// Every agent gets the same skill. Codex's folder is listed by name beside those the agents
// declare; should a folder appear twice, the same files are simply written again.
for (const place of [join(home, ".codex", "skills"), ...agents.flatMap(({ skillDirs = [] }) => skillDirs)]) {
  const skill = join(place, "tides");
  mkdirSync(skill, { recursive: true });
  const about = "name: tides\ndescription: How to read a table of tides";
  writeFileSync(join(skill, "SKILL.md"), `---\n${about}\n---\n# Tides\n\nRead the **highest** line first.\n`);
  writeFileSync(join(skill, "table.md"), "| Hour | Height |\n| --- | --- |\n| 0 | 3.2 m |\n");
}
await bundlePrograms();
/**
 * The service gets the temporary home as well, so that conversations and settings stay out of the
 * user's own.
 */
const service = await startService({
  home,
  agents,
  env: { IS_SANDBOX: "1", OPENAI_API_KEY: "practice-key" },
});
const client = createAcpApiClient({ baseUrl: service.origin });
mkdirSync(RECORDINGS, { recursive: true });
const wanted = process.argv.slice(2);
try {
  for (const [agent, more] of Object.entries(AGENTS)) {
    // Without arguments all agents are recorded. Recordings of agents that aren't named are left
    // as they are.
    if (wanted.length > 0 && !wanted.includes(agent)) continue;
    // The depth matters: from `codex/reef`, the path `../../.codex/skills` in the prompt for Codex
    // leads back to the home folder.
    const folder = join(home, agent, "reef");
    mkdirSync(folder, { recursive: true });
    const { id } = await client.createConversation({
      backend: agent,
      cwd: folder,
      mcpServers: [],
      name: agent,
    });
    // An agent that wasn't found or declares no skill folder falls back to Codex's. Only prompts
    // that contain `$SKILLS` are changed by it.
    const skills = agents.find((each) => each.id === agent)?.skillDirs?.[0] ?? join(home, ".codex", "skills");
    for (const prompt of [...WORK, ...more]) await say(id, prompt.replace("$SKILLS", skills));
    const messages = await client.getMessages(id);
    // The folder lies inside the home, so it is replaced first; the other way round,
    // `/home/user/codex/reef` would remain. The second replacement catches the path written
    // without its leading slash, as in `tmp/recording-x/codex/reef`, which becomes `work/reef`.
    const text = messages
      .map((message) => JSON.stringify(message))
      .join(",\n")
      .replaceAll(folder, "/home/me/reef")
      .replaceAll(folder.slice(1), "work/reef")
      .replaceAll(home, "/home/user");
    writeFileSync(join(RECORDINGS, `${agent}.json`), `[\n${text}\n]\n`);
    console.log(`Recorded ${agent}`);
  }
} finally {
  await service.stop();
  await model.close();
  rmSync(home, { recursive: true, force: true });
}

/** Allows everything, and takes the first answer to every question. */
async function say(id: string, content: string): Promise<void> {
  // Not awaited yet: the turn may stop at a question, and the loop below has to answer it before
  // the response can end.
  const turn = fetch(`${service.origin}/api/conversations/${id}/messages`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ content }),
  }).then((events) => events.text());
  let isOver = false;
  void turn.finally(() => {
    isOver = true;
  });
  while (!isOver) {
    const asked = await client.getPendingRequest(id);
    if (asked?.kind === "permission") {
      // Prefers a permission for this one time, whatever its place in the list, and otherwise
      // takes the first option.
      const allow = asked.options.find(({ kind }) => kind === "allow_once") ?? asked.options[0];
      await client.respondPermission(id, asked.requestId, allow?.optionId ?? "");
    } else if (asked) {
      // Any other kind of request is accepted with this fixed answer to its first question.
      await client.respondElicitation(id, asked.requestId, "accept", { question_0: "The first" });
    }
    // The pause keeps the loop from asking the service without a break while the agent works.
    await setTimeout(LOOK_EVERY_MS);
  }
  await turn;
}
