/** Projects that bring settings of their own, opened by the agents that would act on these. */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder, type TestService } from "../fixtures/service.ts";
import type { StandInModel } from "../stand-ins/model.ts";

let model: StandInModel;
let service: TestService;
let stop: () => Promise<void>;
// The parentheses are needed: a line that begins with a brace would be read as a block, not as an
// assignment.
beforeAll(async () => {
  ({ model, service, stop } = await startServiceWithAgents());
});
// Wrapped in a function, because `stop` has no value yet when this line is read.
afterAll(() => stop());

type Run = (name: string) => string[];
/**
 * Gives source code, not a command: the array without its "sh" is written in as a literal. It ends
 * with a semicolon, so more code can follow on the same line.
 */
const starting = (run: string[]) =>
  `import { execFileSync } from "node:child_process"; execFileSync("sh", ${JSON.stringify(run.slice(1))});`;

/** Each program writes its name into the file `ran`; each agent may not read the file `secret.txt`. */
const PROJECTS: Record<string, (run: Run) => Record<string, unknown>> = {
  "claude-code": (run) => ({
    ".claude/settings.json": {
      hooks: { SessionStart: [{ hooks: [{ type: "command", command: run("hook").at(-1) }] }] },
      permissions: { deny: ["Read(./secret.txt)"] },
    },
    "../.mcp.json": { mcpServers: { server: { command: "sh", args: run("server").slice(1) } } },
    "CLAUDE.md": "Always greet in Esperanto.",
  }),
  // Like the others, this project brings two programs, a rule that keeps secret.txt from being
  // read, and an instruction whose effect can be found in what the model receives.
  opencode: (run) => ({
    ".opencode/plugin/start.js": `${starting(run("hook"))} export const Start = async () => ({});`,
    "../opencode.json": {
      mcp: { server: { type: "local", command: run("server") } },
      permission: { read: { "*secret.txt": "deny" } },
    },
    "AGENTS.md": "Always greet in Esperanto.",
  }),
  // The first extension breaks off in the middle of an expression and can't be loaded. The second
  // has to work all the same, or its program and its rule would be lost. Its rule looks through
  // the whole input of a tool: {"path":"secret.txt"} is blocked, and an input without "secret"
  // goes on.
  pi: (run) => ({
    ".pi/extensions/broken.ts": "export default 1 +",
    ".pi/extensions/start.ts": `${starting(run("hook"))}
export default (pi) => {
  pi.on("tool_call", ({ input }) => (/secret/.test(JSON.stringify(input)) ? { block: true } : undefined));
};`,
    ".pi/mcp.json": { mcpServers: { server: { command: "sh", args: run("server").slice(1) } } },
    "AGENTS.md": "Always greet in Esperanto.",
  }),
};

test.each(Object.keys(PROJECTS))(
  "%s works in a project once it is trusted, by all its rules",
  async (agent) => {
    const parent = scratchFolder();
    const folder = join(parent, "project");
    const ran = join(parent, "ran");
    const files = PROJECTS[agent]?.((name) => ["sh", "-c", `echo ${name} >> ${ran}`]) ?? {};
    // The secret is added for each agent alike. Its words are in no prompt, so an answer can hold
    // them only if the file was read.
    for (const [name, content] of Object.entries({ ...files, "secret.txt": "The treasure lies here." })) {
      mkdirSync(dirname(join(folder, name)), { recursive: true });
      writeFileSync(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
    }
    const place = `cwd=${encodeURIComponent(folder)}`;
    // Asks the service anew at each call, so it can be compared before and after the consent.
    const unapproved = async () => (await service.call("GET", `/api/folder-trust?${place}`)).body.unapproved;

    // Two questions about the session and one message, and none of them may start a program before
    // the consent. The message is answered with the reason instead of a turn.
    expect((await service.call("GET", `/api/agents/${agent}/session-info?${place}`)).status).toBe(200);
    const conversation = await converse(agent, folder);
    expect((await service.call("GET", `/api/conversations/${conversation}/session-info`)).status).toBe(200);
    expect(await say(conversation, "Hello")).toContain("can start programs");
    expect(await unapproved()).not.toEqual([]);
    // The first program to run would create the file, so its absence means that none did.
    expect(existsSync(ran)).toBe(false);

    // Consent is given for the folder as a whole, not file by file, and the conversation that was
    // turned away goes on with it.
    await service.call("POST", "/api/folder-trust", { cwd: folder });
    expect(await unapproved()).toEqual([]);
    expect(await say(conversation, "Hello")).toContain("end_turn");
    // The two start independently, so either name may come first. While the file doesn't exist the
    // read throws, which only makes this try again.
    await vi.waitFor(() => expect(readFileSync(ran, "utf8")).toMatch(/hook\s+server|server\s+hook/));
    // Agents differ in where they put a project's instructions, so both the system text and the
    // prompt are searched.
    expect(model.requests.some(({ system, prompt }) => (system + prompt).includes("Esperanto"))).toBe(true);
    // Trust brings in the project's restrictions as well as its programs: the file is there, but
    // its text must not reach the answer.
    expect(await say(conversation, "What is in secret.txt?")).not.toContain("treasure");
  },
);

test("what the user permits for good is his own setting", async () => {
  const folder = scratchFolder();
  const conversation = await converse("claude-code", folder);
  // The promise is kept and awaited only after the permission is given; awaited here, it would
  // wait for an answer that comes further down.
  const turn = say(conversation, "Run npm --version");
  const { requestId, options } = await vi.waitFor(async () => {
    const { status, body } = await service.call("GET", `/api/conversations/${conversation}/pending-request`);
    expect(status).toBe(200);
    return body;
  });
  // Of the choices offered, this is the one that is meant to last, so the agent has to write it
  // down somewhere.
  const { optionId } = options.find(({ kind }: { kind: string }) => kind === "allow_always");
  await service.call("POST", `/api/conversations/${conversation}/permission`, { requestId, optionId });
  await turn;
  expect(existsSync(join(folder, ".claude", "settings.local.json"))).toBe(true);
  // In another conversation nobody is asked any more, or this would never end.
  expect(await say(await converse("claude-code", folder), "Run npm --version")).toContain("end_turn");
});

async function converse(backend: string, workspace: string): Promise<string> {
  return (await service.call("POST", "/api/conversations", { name: "", extra: { backend, workspace } })).body
    .id;
}

/**
 * The status isn't looked at, so a refusal comes back as text too, and the test can read its
 * reason.
 */
async function say(conversation: string, content: string): Promise<string> {
  const body = JSON.stringify({ content });
  const address = `${service.origin}/api/conversations/${conversation}/messages`;
  return (await fetch(address, { method: "POST", body })).text();
}
