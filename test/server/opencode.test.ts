/** What the service has to do with a real agent of its own, beside the protocol that they speak. */
import "../agent/page-globals.ts";
import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, readlinkSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { buildOpencodeServerDefault } from "#harness/opencode.ts";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import { ProcessFamily } from "#server/agents/process-family.ts";
import type { AcpEvent } from "#service-api/events.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";
import { MODEL_IDS, type StandInModel, startModel } from "../stand-ins/model.ts";

/** OpenCode installs packages for its plug-ins, and no conversation may wait for them. */
const silentRegistry = createServer(() => {});
let model: StandInModel;
let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
beforeAll(async () => {
  model = await startModel();
  // Made here and not by the service, because the agent's description is built from the same
  // folder before the service starts.
  const home = scratchFolder();
  const agent = buildOpencodeServerDefault(join(home, ".orvek")) as AgentDescriptor;
  await once(silentRegistry.listen(0, "127.0.0.1"), "listening");
  const { port } = silentRegistry.address() as AddressInfo;
  // Sends package installs to the server that accepts connections and never answers. A
  // conversation that waited for them would hang until the test times out.
  const env = { npm_config_registry: `http://127.0.0.1:${port}` };
  service = await startService({ home, agents: [agent], env });
  client = createAcpApiClient({ baseUrl: service.origin });
  const [large = ""] = MODEL_IDS;
  // Pictures are declared for the large model only, which then becomes the default. The test with
  // the attached picture depends on both.
  const { body } = await service.call("POST", "/api/models/providers", {
    name: "Practice",
    baseUrl: model.url,
    apiKey: "key",
    models: MODEL_IDS,
    modelOptions: { [large]: { inputModalities: ["text", "image"] } },
  });
  await service.call("PUT", "/api/models/default", { ref: { providerId: body.id, model: large } });
});
afterAll(async () => {
  await service.stop();
  await model.close();
  // The requests left unanswered would otherwise keep their connections open, and the server with
  // them.
  silentRegistry.closeAllConnections();
  silentRegistry.close();
});

/** Sends a prompt, answers whatever is asked, and returns everything that has happened. */
async function send(id: string, text: string, { files = [] as string[], answer = "once" } = {}) {
  const events: AcpEvent[] = [];
  // Runs for each event while the stream is being read. The reply to a question isn't awaited,
  // since the turn goes on in this same stream and reading must not stop for it.
  const onEvent = (event: AcpEvent) => {
    events.push(event);
    if (event.name !== "session/request_permission") return;
    void client.respondPermission(id, (event.payload as { requestId: string }).requestId, answer);
  };
  await client.streamMessage(id, { prompt: [{ type: "text", text }], files }, { onEvent });
  // Holds one payload for each question, in order, so an empty list means that the user wasn't
  // asked.
  const asked = events.filter(({ name }) => name === "session/request_permission").map((one) => one.payload);
  return { asked, last: events.at(-1)?.payload };
}

/** Has a sub-agent do it. */
function task(prompt: string): string {
  // The whole call is JSON, so a prompt with quotes in it, or with another call inside, arrives
  // unbroken.
  return `Call task ${JSON.stringify({ description: "Help", prompt, subagent_type: "general" })}`;
}

/**
 * With an empty cwd the service chooses the folder, and the tests learn from the answer where to
 * look for files.
 */
async function conversation() {
  const { id, extra } = await client.createConversation({ cwd: "", mcpServers: [], name: "" });
  return { id, folder: extra.workspace };
}

test("the answer lists what the agent and its sub-agents have edited", async () => {
  const { id, folder } = await conversation();
  writeFileSync(join(folder, "list.md"), "Milk\n");
  await send(id, "Change Milk to Bread in list.md", { answer: "always" });
  // The list covers this turn alone: "before" is "Bread", which the first turn had written, and
  // not the "Milk" that the test began with. The second file comes from the sub-agent and must be
  // listed with the agent's own.
  const { last } = await send(
    id,
    `Change Bread to Milk in list.md, then ${task('Create more.md with "Cheese"')}`,
  );
  expect(last).toMatchObject({
    editedFiles: [
      { path: join(folder, "list.md"), before: "Bread\n", after: "Milk\n" },
      { path: join(folder, "more.md"), after: "Cheese\n" },
    ],
  });
});

test.each([
  ["once", true],
  ["reject", false],
])("a sub-agent asks the user, who answers %s", async (answer, isThere) => {
  const { id, folder } = await conversation();
  const path = join(folder, "sub.md");
  const { asked } = await send(id, task('Create sub.md with "Cheese"'), { answer });
  const rawInput = expect.objectContaining({ forwarded: true, requesterAgentName: "general" });
  // The list must match in length too, so the user is asked exactly once. The raw input says that
  // the question was forwarded and by which agent.
  expect(asked).toMatchObject([{ toolCall: { title: path, kind: "edit", rawInput } }]);
  expect(existsSync(path)).toBe(isThere);
});

test("of a command that a sub-agent wants to have watched, the user sees the command", async () => {
  const { id } = await conversation();
  const input = { command: "echo done", done_pattern: "done" };
  const { asked } = await send(id, task(`Call monitor_start ${JSON.stringify(input)}`), { answer: "once" });
  const rawInput = { ...input, forwarded: true, requesterAgentName: "general" };
  // The title is just the name of the tool, so the command has to reach the user through the raw
  // input.
  expect(asked).toMatchObject([{ toolCall: { title: "orvek-monitor_monitor_start", rawInput } }]);
});

const PICTURE =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

test("an attached file is read without asking, an attached picture is seen", async () => {
  const { id } = await conversation();
  // Uploads into the conversation and returns the full path under which the service has stored the
  // file, which is what a message lists as its files.
  const attach = async (name: string, content: Buffer | string) => {
    const form = new FormData();
    form.append("file", new File([content as BlobPart], name));
    const address = `${service.origin}/api/fs/upload?conversation=${id}`;
    return (await (await fetch(address, { method: "POST", body: form })).json()).data.absPath as string;
  };
  const notes = await attach("notes.txt", "The code is 4711.");
  // The tool is made to read the uploaded path. No question may come of it, and the number from
  // the file must turn up in an answer, so the reading did take place.
  const { asked } = await send(id, `Call read ${JSON.stringify({ filePath: notes })}`, { files: [notes] });
  const picture = await attach("dot.png", Buffer.from(PICTURE, "base64"));
  await send(id, "Look at this", { files: [picture] });
  const answers = (await client.getMessages(id)).filter((message) => message.type === "assistant");
  expect(asked).toEqual([]);
  expect(JSON.stringify(answers)).toContain("4711");
  expect(answers.at(-1)).toMatchObject({ content: expect.stringContaining("Thank you for the picture") });
});

/** Files are closed while they are looked at. */
function linkTarget(path: string): string {
  try {
    return readlinkSync(path);
  } catch {
    return "";
  }
}

/** At which the agents listen, by what the system knows of their open files. */
function agentPorts(): number[] {
  // Columns of the system's table of IPv4 connections, counted from 0 after the line is trimmed;
  // the leading blanks would shift them by one. State 0A means listening, and the number is the
  // socket's inode.
  const [address, state, number] = [1, 3, 9];
  const listeners = readFileSync("/proc/net/tcp", "utf8")
    .split("\n")
    .map((line) => line.trim().split(/\s+/))
    .filter((fields) => fields[state] === "0A");
  const agents = new ProcessFamily(join(service.home, ".orvek")).members();
  // An open socket shows up as a link such as "socket:[12345]", with the inode that the table
  // gives. That is how a port is matched to a process.
  const files = agents.flatMap(({ pid }) =>
    readdirSync(`/proc/${pid}/fd`).map((file) => linkTarget(`/proc/${pid}/fd/${file}`)),
  );
  // The address is written in hexadecimal: "0100007F:1F90" gives "1F90", which is port 8080.
  return listeners
    .filter((fields) => files.includes(`socket:[${fields[number]}]`))
    .map((fields) => Number.parseInt(fields[address]?.split(":")[1] ?? "", 16));
}

test("nobody else can use the port that the agent opens for itself", async () => {
  const { id } = await conversation();
  await client.getSessionInfo(id);
  // A refused connection becomes a text instead of an error, so one port that closes doesn't fail
  // the whole round and the poll tries again. With no port found the set is empty, which isn't
  // [401] either, so the test can't pass without having asked an agent.
  const ask = (port: number) =>
    fetch(`http://127.0.0.1:${port}/session`).then(({ status }) => status, String);
  // An agent that nobody needs any more may end meanwhile, and its port with it.
  await expect.poll(async () => [...new Set(await Promise.all(agentPorts().map(ask)))]).toEqual([401]);
});
