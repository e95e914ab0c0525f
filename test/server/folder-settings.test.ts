/** Projects that bring settings of their own, opened by the agents that would act on these. */
import { appendFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { buildClaudeServerDefault } from "#harness/claude-code.ts";
import { buildOpencodeServerDefault } from "#harness/opencode.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { SettingsFile } from "#service-api/folder-settings.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";

let model: StandInModel;
let service: TestService;
// The order matters: the settings need the address of the model, and have to be on disk before the
// service starts.
beforeAll(async () => {
  model = await startModel();
  const home = scratchFolder();
  const orvekDir = join(home, ".orvek");
  const agents = [buildClaudeServerDefault({ orvekDir }), buildOpencodeServerDefault(orvekDir)];
  writeFileSync(join(orvekDir, "settings.json"), JSON.stringify({ models: settingsFor(model.url) }));
  service = await startService({ home, agents: agents as AgentDescriptor[], env: { IS_SANDBOX: "1" } });
});
// The service goes first, so that its agents don't lose their model while they still work.
afterAll(async () => {
  await service.stop();
  await model.close();
});

/** Each program writes its name into the file `ran`. */
const PROGRAMS: Record<string, (run: (name: string) => string[]) => Record<string, unknown>> = {
  "claude-code": (run) => ({
    ".claude/settings.json": {
      hooks: { SessionStart: [{ hooks: [{ type: "command", command: run("hook").at(-1) }] }] },
    },
    "../.mcp.json": { mcpServers: { server: { command: "sh", args: run("server").slice(1) } } },
  }),
  // `run("server")` is ["sh", "-c", "echo server >> …"]. The JSON file takes it whole, while the
  // plugin names "sh" itself and gets the rest as an array written into its source.
  opencode: (run) => ({
    ".opencode/plugin/start.js": `import { execFileSync } from "node:child_process";
export const Start = async () => { execFileSync("sh", ${JSON.stringify(run("plugin").slice(1))}); return {}; };`,
    "../opencode.json": { mcp: { server: { type: "local", command: run("server") } } },
  }),
};

test.each(Object.keys(PROGRAMS))("%s starts a project's programs once they are allowed", async (agent) => {
  // The project lies one level down, because some of its files belong into the folder above it.
  // `ran` is there too, outside the project.
  const parent = scratchFolder();
  const folder = join(parent, "project");
  const ran = join(parent, "ran");
  // The shell appends, so programs that start at the same time don't wipe out each other's names.
  const files = PROGRAMS[agent]?.((name) => ["sh", "-c", `echo ${name} >> ${ran}`]) ?? {};
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  }
  // `join` resolves the "..", so "../.mcp.json" becomes a path in `parent`. The service has to
  // list the files in this same order.
  const paths = Object.keys(files).map((name) => join(folder, name));
  // A set, because a program may start more than once and only the names matter. No file means
  // that nothing has run.
  const whatRan = () => (existsSync(ran) ? new Set(readFileSync(ran, "utf8").trim().split("\n")) : new Set());

  const place = `cwd=${encodeURIComponent(folder)}`;
  // Merely asking about a session in the folder must not start the programs either, so this comes
  // before the first look at `ran`.
  expect((await service.call("GET", `/api/agents/${agent}/session-info?${place}`)).status).toBe(200);
  const conversation = await converse(agent, folder);
  expect(await say(conversation, "Hello")).toContain("end_turn");
  expect(whatRan()).toEqual(new Set());

  const withheld = await withheldFrom(agent, folder);
  expect(withheld.map(({ path }) => path)).toEqual(paths);
  // The files go back just as they were told, so what is allowed is what was listed and not
  // whatever lies at the path.
  await service.call("POST", "/api/folder-settings/allowed", { files: withheld });
  expect(await withheldFrom(agent, folder)).toEqual([]);
  await say(conversation, "Hello");
  // Both programs have to run, but the end of the turn doesn't promise that both have written by
  // then.
  await vi.waitFor(() => expect(whatRan().size).toBe(2));

  // Takes away the earlier names, so that the next look sees only new starts.
  rmSync(ran);
  // A line break at the end changes nothing in what the file does, and yet the permission no
  // longer holds. It is lost for this one file only.
  appendFileSync(paths[0] ?? "", "\n");
  expect((await withheldFrom(agent, folder)).map(({ path }) => path)).toEqual(paths.slice(0, 1));
  expect(await say(conversation, "Hello")).toContain("end_turn");
  // Neither name may turn up again, not even that of the file that is still allowed.
  expect(whatRan()).toEqual(new Set());
});

test("what the user permits for good is his own setting", async () => {
  const folder = scratchFolder();
  const conversation = await converse("claude-code", folder);
  // Not awaited, as the turn stands still until the request for permission is answered.
  const turn = say(conversation, "Run npm --version");
  // Asks again until the request is there; a failed expectation inside makes it try once more.
  const { requestId, options } = await vi.waitFor(async () => {
    const { status, body } = await service.call("GET", `/api/conversations/${conversation}/pending-request`);
    expect(status).toBe(200);
    return body;
  });
  // The choice is found by its kind, since the ids are up to the agent.
  const { optionId } = options.find(({ kind }: { kind: string }) => kind === "allow_always");
  await service.call("POST", `/api/conversations/${conversation}/permission`, { requestId, optionId });
  await turn;
  expect(existsSync(join(folder, ".claude", "settings.local.json"))).toBe(true);
  // The permission was written into the project's folder, where settings are otherwise withheld.
  // As the user gave it himself, it needs no second consent.
  expect(await withheldFrom("claude-code", folder)).toEqual([]);
  // In another conversation nobody is asked any more, or this would never end.
  expect(await say(await converse("claude-code", folder), "Run npm --version")).toContain("end_turn");
});

async function converse(backend: string, workspace: string): Promise<string> {
  return (await service.call("POST", "/api/conversations", { name: "", extra: { backend, workspace } })).body
    .id;
}

/**
 * Comes back only when the stream has ended, with all its events as one text. That is why the
 * tests search it for words like "end_turn".
 */
async function say(conversation: string, content: string): Promise<string> {
  const body = JSON.stringify({ content });
  const address = `${service.origin}/api/conversations/${conversation}/messages`;
  return (await fetch(address, { method: "POST", body })).text();
}

async function withheldFrom(agent: string, folder: string): Promise<SettingsFile[]> {
  const place = `agent=${agent}&cwd=${encodeURIComponent(folder)}`;
  return (await service.call("GET", `/api/folder-settings/withheld?${place}`)).body.files;
}
