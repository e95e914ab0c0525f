import "../agent/page-globals.ts";
import { existsSync, mkdirSync, readdirSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { AcpEvent } from "#service-api/events.ts";
import type { EditedFile } from "#service-api/messages.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { scratchFolder, standInAgent, startService, type TestService } from "../fixtures/service.ts";

/**
 * Made once and not in `start`, so that a second start finds the conversations and the history of
 * the first.
 */
const home = scratchFolder();
const history = join(home, ".orvek", "file-history");
const agents = [standInAgent("--reports-edits")];
let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
/**
 * Replaces both variables, since the client is bound to the address of the service it was made
 * for.
 */
async function start() {
  service = await startService({ home, agents });
  client = createAcpApiClient({ baseUrl: service.origin });
}
beforeAll(start);
// Reads `service` only when the tests are over, and so stops the one that was started last.
afterAll(() => service.stop());

/**
 * The files are written past the agent, so they count as the state before its first edit. The
 * service picks the folder, as `cwd` is empty.
 */
async function conversation(files: Record<string, string | Buffer> = {}) {
  const { id, extra } = await client.createConversation({ cwd: "", mcpServers: [], name: "" });
  for (const [name, content] of Object.entries(files)) writeFileSync(join(extra.workspace, name), content);
  return { id, folder: extra.workspace };
}

async function editedFiles(id: string): Promise<EditedFile[] | undefined> {
  const answer = (await client.getMessages(id)).findLast((message) => message.type === "assistant");
  return answer?.type === "assistant" ? answer.editedFiles : undefined;
}

/** What the window that has sent the prompt is told at the end. */
async function toldFiles(id: string, text: string): Promise<EditedFile[] | undefined> {
  // Overwritten by each event, so once the stream has ended it holds the final one.
  let last: AcpEvent | undefined;
  const onEvent = (event: AcpEvent) => {
    last = event;
  };
  await client.streamMessage(id, { prompt: [{ type: "text", text }] }, { onEvent });
  return (last?.payload as { editedFiles?: EditedFile[] } | undefined)?.editedFiles;
}

/**
 * An edit that is told as completed, though nothing was kept of the file before it. A list without
 * this file would be incomplete, so no list at all is expected.
 */
const unreported = JSON.stringify({
  sessionUpdate: "tool_call",
  toolCallId: "patch",
  kind: "edit",
  status: "completed",
  locations: [{ path: "/elsewhere.txt" }],
});
/**
 * 1,048,577 bytes, one more than a mebibyte.
 */
const large = "x".repeat(1024 * 1024 + 1);
/**
 * `files` leaves out the path, as the folder is known only once the conversation exists. In the
 * first row "one" turns up nowhere: old.txt goes from "old" straight to "two". A file changed by a
 * command, as in the last row, is no edit and isn't listed.
 */
const turns: [what: string, prompt: string, files: Partial<EditedFile>[] | undefined][] = [
  [
    "each file once, as it was before the first edit and after the last",
    "write old.txt one\nwrite new.txt new\nwrite old.txt two\nsay Done",
    [
      { name: "new.txt", after: "new\n" },
      { name: "old.txt", before: "old\n", after: "two\n" },
    ],
  ],
  ["no file that is as before", "write old.txt other\nwrite old.txt old\nsay Done", undefined],
  [
    "large files and those without text only by name",
    "write large.txt one\nwrite picture.png two\nsay Done",
    [
      { name: "large.txt", tooLarge: true },
      { name: "picture.png", tooLarge: true },
    ],
  ],
  ["nothing when an edit is missing", `write old.txt one\nupdate ${unreported}\nsay Done`, undefined],
  ["nothing without an edit", "run echo other > old.txt\nsay Done", undefined],
];
test.each(turns)("a turn's answer lists %s", async (_what, prompt, files) => {
  // The picture has a zero byte in it, so it is no text, short as it is.
  const { id, folder } = await conversation({
    "old.txt": "old\n",
    "large.txt": large,
    "picture.png": Buffer.from([137, 80, 78, 71, 0, 1]),
  });
  const told = await toldFiles(id, prompt);
  expect(told).toEqual(files?.map((file) => ({ ...file, path: join(folder, file.name ?? "") })));
  expect(await editedFiles(id)).toEqual(told);
  // The next turn begins anew.
  expect(await toldFiles(id, "say Again")).toBeUndefined();
});

test("a turn that broke off with the service has its list too; what was kept goes with the conversation", async () => {
  const { id, folder } = await conversation({ "old.txt": "old\n" });
  // Not awaited, because "silence" keeps the turn open. The stream breaks when the service is
  // killed, and the catch keeps that from failing the test.
  const broken = toldFiles(id, "write old.txt new\nsay Half\nsilence").catch(() => {});
  // Waits until the half answer is stored. Killed earlier, the service would have no answer to put
  // the list on.
  await vi.waitUntil(async () => (await client.getMessages(id)).at(-1)?.type === "assistant");
  // SIGKILL leaves the service no chance to finish its turn, so the list has to come from what is
  // already on disk.
  await service.stop("SIGKILL");
  await broken;
  const [longAgo, other] = [new Date("2020-01-01"), join(history, "conversation", "turn")];
  mkdirSync(other, { recursive: true });
  // Set after the folder is made, since making it gives it the present time, and before the start,
  // which is when old history is cleared away.
  utimesSync(other, longAgo, longAgo);
  await start();
  expect(await editedFiles(id)).toEqual([
    { path: join(folder, "old.txt"), name: "old.txt", before: "old\n", after: "new\n" },
  ]);
  // The clearing may still be going on when `start` returns. The history of the living
  // conversation is young and has to survive it.
  await vi.waitUntil(() => !existsSync(other));
  expect(readdirSync(history)).toContain(id);
  await client.deleteConversation(id);
  expect(readdirSync(history)).not.toContain(id);
});

test("only agents at work are heard", async () => {
  const edit = { tool_input: { file_path: "/etc/passwd" } };
  expect(await service.call("POST", "/api/file-history/pre-edit?session=unknown", edit)).toMatchObject({
    status: 404,
    body: { error: "No agent works in this session." },
  });
});
