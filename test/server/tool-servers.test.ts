/** The user's own tool servers: real ones, broken ones, and agents that call them. */
import { type ChildProcess, spawn } from "node:child_process";
import { writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ProcessFamily } from "#server/agents/process-family.ts";
import { findTools } from "#server/tool-servers/check.ts";
import type { McpServerInput } from "#service-api/mcp.ts";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder, standInAgent, startService } from "../fixtures/service.ts";

const packages = join(import.meta.dirname, "../../node_modules/@modelcontextprotocol");
const EVERYTHING = join(packages, "server-everything/dist/index.js");
const FILES = join(packages, "server-filesystem/dist/index.js");

/**
 * Shared by all direct checks in this file. That it has no members left after a test shows that
 * the servers and what they spawned are gone.
 */
const family = new ProcessFamily(scratchFolder());
const started: ChildProcess[] = [];
afterAll(() => {
  for (const child of started) child.kill();
});

async function serve(transport: string): Promise<number> {
  const port = await new Promise<number>((resolve) => {
    // Port 0 lets the system pick a free port. The probe gives it up before the promise settles,
    // so the child can take it.
    const probe = createServer().listen(0, "127.0.0.1", () => {
      const { port } = probe.address() as { port: number };
      probe.close(() => resolve(port));
    });
  });
  const child = spawn(process.execPath, [EVERYTHING, transport], {
    env: { ...process.env, PORT: String(port) },
    stdio: ["ignore", "ignore", "pipe"],
  });
  // Noted before the wait below, so that the child is killed at the end even if it never reports
  // its port.
  started.push(child);
  // The server is taken as ready once it writes something about a port to stderr, the one channel
  // that is piped. Later matches call `resolve` again, which has no effect.
  await new Promise((resolve) => child.stderr.on("data", (text) => /port/i.test(String(text)) && resolve(0)));
  return port;
}

let ports: { http: number; sse: number };
beforeAll(async () => {
  ports = { http: await serve("streamableHttp"), sse: await serve("sse") };
});

/**
 * Runs Node itself with the given arguments, so a script's path and `-e` with source code both
 * work. Tests that need another name spread the result and override it.
 */
const program = (...args: string[]): McpServerInput => ({
  name: "tried",
  transport: "stdio",
  command: process.execPath,
  args,
});
/**
 * Without `limitMs` the spread adds nothing, and `findTools` keeps to its own limit.
 */
const look = (server: McpServerInput, limitMs?: number) =>
  findTools(server, { env: process.env, family, version: "1", ...(limitMs && { limitMs }) });

test("every kind of server tells its tools", async () => {
  const servers: [McpServerInput, string][] = [
    [program(EVERYTHING), "echo"],
    [program(FILES, scratchFolder()), "read_text_file"],
    [{ name: "web", transport: "http", url: `http://127.0.0.1:${ports.http}/mcp` }, "echo"],
    [{ name: "old", transport: "sse", url: `http://127.0.0.1:${ports.sse}/sse` }, "echo"],
  ];
  for (const [server, tool] of servers) {
    const tools = await look(server);
    expect(tools).toContainEqual(expect.objectContaining({ name: tool, inputSchema: expect.anything() }));
  }
  // Polled, as processes may need a moment to end after the last answer.
  await expect.poll(() => family.members()).toEqual([]);
});

test("a server that can't be used says why, and leaves no process", async () => {
  // The detached sleeper has a process group of its own and would outlive its parent, so ending
  // the server alone isn't enough to leave the family empty.
  const child = 'require("child_process").spawn("sleep", ["1000"], { detached: true, stdio: "ignore" });';
  // The server that exits prints in red, yet its pattern wants "No licence" right after the line
  // break and at the very end, so the colour codes must have been taken out. Port 1 may be refused
  // by the network or by `fetch` itself, hence two wordings.
  const servers: [McpServerInput, RegExp, number?][] = [
    [
      { ...program(), transport: "stdio", command: "no-such-program" },
      /there is no program "no-such-program"/,
    ],
    [
      program("-e", `${child} console.error("\\x1b[31mNo licence\\x1b[0m"); process.exit(3)`),
      /ended \(3\)\.\nNo licence$/,
    ],
    [
      program("-e", `${child} console.error("Still loading"); setInterval(() => {}, 1000)`),
      /within 3 s\.\nStill loading/,
      3000,
    ],
    [{ name: "web", transport: "http", url: "http://127.0.0.1:1/mcp" }, /ECONNREFUSED|bad port/],
    [{ name: "web", transport: "http", url: `http://127.0.0.1:${ports.http}/nowhere` }, /HTTP 404/],
  ];
  for (const [server, words, patienceMs] of servers)
    await expect(look(server, patienceMs)).rejects.toThrow(words);
  await expect.poll(() => family.members()).toEqual([]);
});

/**
 * The same tool has another name in each agent: for server "my-files" and tool "echo" these are
 * mcp__my-files__echo, my-files_echo and mcp__my_files__echo.
 */
const AGENTS = [
  { backend: "claude-code", nameOf: (server: string, tool: string) => `mcp__${server}__${tool}` },
  { backend: "opencode", nameOf: (server: string, tool: string) => `${server}_${tool}` },
  {
    backend: "pi",
    // A string pattern replaces the first hyphen only, which is enough for the server names used
    // here.
    nameOf: (server: string, tool: string) => `mcp__${server.replace("-", "_")}__${tool}`,
  },
];

test("agents at work call what the user adds, whatever else is broken, and lose what he switches off", async () => {
  const { service, stop } = await startServiceWithAgents();
  const add = async (server: McpServerInput): Promise<string> =>
    (await service.call("POST", "/api/mcp", server)).body.id;
  const check = (id: string) => service.call("POST", `/api/mcp/${id}/check`);
  const conversations = await Promise.all(
    AGENTS.map(async (agent) => ({ ...agent, ...(await openConversation(service, agent.backend)) })),
  );
  // A first turn in every conversation, so that the servers added below reach sessions that are
  // already open.
  await Promise.all(conversations.map(({ say }) => say("Hello")));

  // Four broken servers, each in its own way: silent, ended at once, without a program, and
  // unreachable. They stay switched on while the agents call the good ones.
  await add({ ...program("-e", "setInterval(() => {}, 1000)"), name: "hangs" });
  await add({ ...program("-e", "process.exit(3)"), name: "dies" });
  await add({ name: "missing", transport: "stdio", command: "no-such-program" });
  await add({ name: "nowhere", transport: "http", url: "http://127.0.0.1:1/mcp" });
  // Added with a space in its name, but called as "my-files" below.
  await check(await add({ ...program(FILES, scratchFolder()), name: "my files" }));
  // This one is called as "tools" below, since its name has no letter that a tool name could take
  // over.
  const web = await add({ name: "回声", transport: "http", url: `http://127.0.0.1:${ports.http}/mcp` });
  await check(web);
  await Promise.all(
    conversations.map(async ({ nameOf, say }) => {
      expect(await say(`Call ${nameOf("my-files", "list_allowed_directories")} {}`)).toContain(
        "Allowed directories",
      );
      expect(await say(`Call ${nameOf("tools", "echo")} {"message": "over there"}`)).toContain(
        "Echo: over there",
      );
    }),
  );

  await service.call("PATCH", `/api/mcp/${web}`, { enabled: false });
  await Promise.all(
    conversations.map(async ({ nameOf, say }) => {
      // The same call in the same conversation now has to come back without the echo, so switching
      // off also reaches sessions that are open.
      expect(await say(`Call ${nameOf("tools", "echo")} {"message": "over there"}`)).not.toContain("Echo:");
    }),
  );
  await stop();
});

test("a server that hangs after a good check keeps nobody from an answer", async () => {
  const folder = scratchFolder();
  const flag = join(folder, "hang");
  const script = join(folder, "server.mjs");
  // The script looks for the flag at each start. Without it, it becomes a working server; with it,
  // it stays alive and says nothing. `JSON.stringify` quotes the paths so that they are valid in
  // source code.
  writeFileSync(
    script,
    `import { existsSync } from "node:fs";
    if (existsSync(${JSON.stringify(flag)})) setInterval(() => {}, 1000);
    else await import(${JSON.stringify(EVERYTHING)});`,
  );
  // As agents do that wait for all their tool servers.
  const service = await startService({ agents: [standInAgent("--stuck-on", "moody")] });
  const { body } = await service.call("POST", "/api/mcp", { ...program(script), name: "moody" });
  const check = () => service.call("POST", `/api/mcp/${body.id}/check`);
  expect((await check()).body.status).toBe("connected");
  // From here on every new start of the server hangs, though the check above has found it
  // connected.
  writeFileSync(flag, "");
  const { say } = await openConversation(service, "stand-in");
  expect(await say("say Here I am")).toContain("Here I am");
  // The agent would wait for this server, so it must not have been handed it at all.
  expect(await say("show servers")).not.toContain("moody");
  await service.stop();
});
