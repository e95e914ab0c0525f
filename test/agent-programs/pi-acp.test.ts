/** What Pi's adapter does beyond answering, heard by a client that speaks the agent protocol and nothing else. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { Readable, Writable } from "node:stream";
import { text } from "node:stream/consumers";
import * as acp from "@agentclientprotocol/sdk";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { orvekPaths } from "#harness/data-folder.ts";
import { piHarness } from "#harness/pi.ts";
import { piEnvStrategy } from "#harness/pi-config.ts";
import { PATIENCE_MS } from "../fixtures/patience.ts";
import { home } from "../fixtures/scratch-home.ts";
import { type StandInModel, settingsFor, startModel } from "../stand-ins/model.ts";

const cwd = join(home, "project");
const orvekDir = join(home, ".orvek");
mkdirSync(cwd);

let model: StandInModel;
let tools: Server;
/**
 * Filled by open, so that afterAll can end each adapter that a test has started.
 */
const children: ChildProcess[] = [];

beforeAll(async () => {
  model = await startModel();
  tools = createServer(async (request, response) => {
    const { id, method } = JSON.parse((await text(request)) || "{}");
    // A message without an id is a notification and gets 202 with no body. A request without a
    // body parses as "{}" and ends here too; if it isn't a POST, it gets 405.
    if (id === undefined) return void response.writeHead(request.method === "POST" ? 202 : 405).end();
    response.setHeader("content-type", "application/json");
    // Left without an answer on purpose. Under /busy the server still introduces itself and lists
    // its tool, so the call gets as far as running and must end by the client's time limit.
    if (method === "tools/call" && request.url === "/busy") return;
    const proof = String(request.headers["x-proof"]);
    response.end(JSON.stringify({ jsonrpc: "2.0", id, result: answerTool(method, proof) }));
  });
  // Port 0 lets the system pick a free one. The server function reads it back, so it can be called
  // only after this.
  await new Promise<void>((done) => tools.listen(0, "127.0.0.1", done));
});
afterAll(async () => {
  // The exit listeners are attached before stdin is closed, as an exit that came earlier would be
  // missed and the wait would never end. The model closes last but one, when no adapter can still
  // be using it.
  const ends = children.map((child) => once(child, "exit"));
  for (const child of children) child.stdin?.end();
  await Promise.all(ends);
  await model.close();
  tools.close();
});

function answerTool(method: string, proof: string): object {
  if (method === "initialize")
    return {
      protocolVersion: "2025-06-18",
      capabilities: { tools: {} },
      serverInfo: { name: "test", version: "1" },
    };
  if (method === "tools/list")
    return { tools: [{ name: "ask", description: "Asks", inputSchema: { type: "object" } }] };
  return { content: [{ type: "text", text: proof }] };
}

test("a running turn hears what is said to it, an idle session refuses", async () => {
  const pi = await open();
  await expect(pi.steer("Hello")).rejects.toThrow("Pi is not working on anything.");
  // The loop keeps the turn running until the file "go" exists, so the test decides when it ends.
  const turn = pi.prompt("Run while [ ! -e go ]; do sleep 0.1; done");
  // Without this wait the steering could arrive before the command runs. The file is written only
  // after the steering was accepted, as otherwise the turn might be over first.
  await pi.heard(({ sessionUpdate, status }) => sessionUpdate === "tool_call" && status === "in_progress");
  await pi.steer("Create steered.md");
  writeFileSync(join(cwd, "go"), "");
  expect(await turn).toEqual({ stopReason: "end_turn" });
  expect(pi.text()).toContain("**steered.md** is there");
});

test("tools of the session's servers get their secrets as they are and the time that they need", async () => {
  // The first server gets a generous limit and answers; the second never answers a call and has
  // 2000 ms, so its call must fail while the first completes.
  const pi = await open([server("patient-tools", "/", PATIENCE_MS), server("hasty-tools", "/busy", 2000)]);
  await pi.prompt("Call mcp__patient_tools__ask {}");
  await pi.prompt("Call mcp__hasty_tools__ask {}");
  const calls = pi.updates.filter(({ sessionUpdate }) => sessionUpdate === "tool_call");
  // A hyphen in a server's name becomes an underscore, and the title drops the "mcp__" prefix that
  // the call has.
  expect(new Set(calls.map(({ title }) => title))).toEqual(new Set(["patient_tools_ask", "hasty_tools_ask"]));
  const ends = pi.updates.filter(({ status }) => status === "completed" || status === "failed");
  // The proof must come back letter for letter: neither run as a command for its "!" nor with
  // $HOME filled in. The order is that of the two prompts.
  expect(ends).toMatchObject([
    { status: "completed", content: [{ content: { text: "!echo $HOME" } }] },
    { status: "failed" },
  ]);
});

test("a sub-agent works inside its call, asks as itself, and stops with the turn", async () => {
  const pi = await open();
  await pi.prompt('Call Agent {"subagent_type": "general-purpose", "prompt": "Create sub.md"}');
  // The id of the outer Agent call; the sub-agent's write must name it as its parent, which lets a
  // client show the one inside the other.
  const parent = pi.updates.find(({ title }) => title === "Agent")?.toolCallId;
  expect(pi.updates.find(({ title }) => title === "write")).toMatchObject({
    _meta: { piAcp: { parentToolUseId: parent } },
  });
  // Matching against an array of one also fixes the count: the sub-agent's write asks once, and
  // the Agent call itself doesn't ask.
  expect(pi.questions).toMatchObject([{ rawInput: { requesterAgentName: "general-purpose" } }]);

  const turn = pi.prompt('Call Agent {"subagent_type": "general-purpose", "prompt": "Run sleep 60"}');
  // Cancels only once the sub-agent's command runs, so that the stop has to reach through the
  // Agent call to it.
  await pi.heard(({ title, status }) => title === "bash" && status === "in_progress");
  pi.cancel();
  expect(await turn).toEqual({ stopReason: "cancelled" });
});

test("a turn that is cancelled at once says nothing", async () => {
  const pi = await open();
  const turn = pi.prompt("Slowly write 300 words about bread");
  // Sent without waiting for any update, so the cancellation follows directly on the prompt.
  pi.cancel();
  expect(await turn).toEqual({ stopReason: "cancelled" });
  expect(pi.text()).toBe("");
});

test("the plan and the session's name are told, and a session that is loaded repeats itself", async () => {
  const pi = await open();
  await pi.prompt('Call TaskCreate {"subject": "Bake"}');
  await pi.prompt('Call TaskUpdate {"taskId": "1", "status": "completed"}');
  // The plan is told again as it changes, so the last update counts: the task that was created and
  // then completed.
  expect(pi.updates.findLast(({ sessionUpdate }) => sessionUpdate === "plan")).toMatchObject({
    entries: [{ content: "Bake", status: "completed" }],
  });
  await pi.heard(({ sessionUpdate, title }) => sessionUpdate === "session_info_update" && Boolean(title));

  // A second adapter process opens the same session. Its list of updates starts empty, so whatever
  // text it has before the next prompt comes from the replay.
  const later = await open([], pi.sessionId);
  expect(later.text()).toContain("`TaskCreate` answered");
  await later.prompt("Call TaskList {}");
  expect(later.text()).toContain("1. [completed] Bake");
});

test("a session that begins with a skill is named after what the user said, not after the skill's text", async () => {
  const folder = join(orvekPaths(orvekDir).defaultAgentSkillsDir, "bake");
  mkdirSync(folder, { recursive: true });
  // 17 characters repeated 200 times make 3400, which dwarf the user's two words. The skill is
  // written before open, so that it is there when the adapter starts.
  const text = "Knead the dough. ".repeat(200);
  writeFileSync(join(folder, "SKILL.md"), `---\nname: bake\ndescription: Bakes\n---\n${text}`);
  const pi = await open();
  await pi.prompt("/skill:bake Rye bread");
  await pi.heard(({ sessionUpdate, title }) => sessionUpdate === "session_info_update" && Boolean(title));
  expect(pi.updates.find(({ title }) => title)?.title).toContain("Rye bread");
});

test("the user chooses the model and whether to be asked", async () => {
  const pi = await open();
  await pi.choose("model", "practice/practice-small");
  await pi.choose("mode", "bypassPermissions");
  await pi.prompt("Create trusted.md");
  // The choice is made as provider and model, "practice/practice-small", but the request to the
  // model's service carries just the part after the slash.
  expect(model.requests.at(-1)?.model).toBe("practice-small");
  expect(pi.questions).toEqual([]);
  await expect(pi.choose("model", "other/model")).rejects.toThrow('There is no "other/model" to choose');
});

// biome-ignore lint/suspicious/noExplicitAny: Updates are looked at field by field.
type Update = Record<string, any>;

/**
 * Starts an adapter as the harness would, connects a client to its stdin and stdout, and opens a
 * new session or loads the given one. The returned functions share that session, and updates and
 * questions go on filling while the test runs.
 */
async function open(mcpServers: acp.McpServer[] = [], load?: string) {
  const record = piHarness.buildServerDefault({ orvekDir });
  if (!record) throw new Error("Pi is not installed.");
  const env = { ...process.env, ...piEnvStrategy.build(record.env, settingsFor(model.url), { orvekDir }) };
  const child = spawn(record.command, record.args, { cwd, env, stdio: ["pipe", "pipe", "inherit"] });
  const updates: Update[] = [];
  const questions: Update[] = [];
  const { agent } = acp
    .client()
    .onNotification("session/update", ({ params }) => void updates.push(params.update))
    .onRequest("session/request_permission", ({ params }) => {
      // Each question is recorded and then allowed once, so a later call of the same kind would
      // ask again.
      questions.push(params.toolCall);
      return { outcome: { outcome: "selected", optionId: "allow_once" } };
    })
    .connect(
      acp.ndJsonStream(
        Writable.toWeb(child.stdin) as WritableStream<Uint8Array>,
        Readable.toWeb(child.stdout) as ReadableStream<Uint8Array>,
      ),
    );
  // Kept before the handshake, so that the process is ended even if initialize fails.
  children.push(child);
  await agent.request("initialize", { protocolVersion: 1 });
  const opened = load
    ? await agent.request("session/load", { cwd, mcpServers, sessionId: load })
    : await agent.request("session/new", { cwd, mcpServers });
  const sessionId = load ?? (opened as acp.NewSessionResponse).sessionId;
  const blocks = (words: string): acp.ContentBlock[] => [{ type: "text", text: words }];
  return {
    sessionId,
    updates,
    questions,
    // Joins the text of all updates so far. A tool call's content is a list and has no text of its
    // own, so it adds nothing.
    text: () => updates.map(({ content }) => content?.text ?? "").join(""),
    // Looks through past updates as well as new ones, so it resolves at once if a match was heard
    // before.
    heard: (isIt: (update: Update) => boolean) => vi.waitUntil(() => updates.some(isIt)),
    prompt: (words: string) => agent.request("session/prompt", { sessionId, prompt: blocks(words) }),
    steer: (words: string) => agent.request("_orvek/steer", { sessionId, prompt: blocks(words) }),
    // A notification has no answer; the outcome shows in the stop reason of the pending prompt.
    cancel: () => void agent.notify("session/cancel", { sessionId }),
    choose: (configId: string, value: string) =>
      agent.request("session/set_config_option", { sessionId, configId, value }),
  };
}

function server(name: string, path: string, timeoutMs: number): acp.McpServer {
  const url = `http://127.0.0.1:${(tools.address() as AddressInfo).port}${path}`;
  const headers = [{ name: "x-proof", value: "!echo $HOME" }];
  return { type: "http", name, url, headers, _meta: { "io.orvek/requestTimeoutMs": timeoutMs } };
}
