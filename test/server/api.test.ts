/*
 * Starts one service for the tests below and speaks to it over HTTP, checking who is let in, how
 * refusals are worded, and how projects, conversations, pages, searches and events behave. The
 * tests share that service and what is stored in it, so they compare counts before and after or
 * filter by project instead of expecting an empty store. Ordinary requests go through
 * `service.call`, those whose headers matter through `fetch`, and those that `fetch` would alter
 * through `send` or a raw socket.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Conversation } from "#service-api/conversations.ts";
import { APP_BROWSER_ORIGIN, APP_ORIGINS } from "#service-api/origins.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

/**
 * The total counts all conversations and not just the page, so one item per page is enough to ask
 * for.
 */
const total = async () => (await service.call("GET", "/api/conversations?limit=1")).body.total;

async function create(name: string, extra: object = {}): Promise<Conversation> {
  // An `extra` with a workspace of its own replaces the empty one. The status isn't looked at, so
  // a refused request shows up later, as missing fields in the caller.
  const answer = await service.call("POST", "/api/conversations", {
    name,
    extra: { workspace: "", ...extra },
  });
  return answer.body;
}

/** Past `fetch`, which sets some headers by itself. */
function send(headers: Record<string, string>, body: string): Promise<number> {
  return new Promise((resolve, reject) => {
    request(`${service.origin}/api/conversations`, { method: "POST", headers }, (response) => {
      // The status is known once the headers are in. The body is drained unread, because a
      // response that nobody consumes keeps its socket busy.
      response.resume();
      resolve(response.statusCode ?? 0);
    })
      .on("error", reject)
      .end(body);
  });
}

/**
 * A body that would be accepted, so that a 403 can only be due to the headers.
 */
const json = JSON.stringify({ name: "Planted", extra: { workspace: "" } });
/**
 * Browsers send the origin `null` as a word for pages that have none. A form can post `text/plain`
 * across sites without a preflight, so that row has no `origin` and relies on `sec-fetch-site`.
 * The last two rows have just a foreign `host`, as when another name resolves to this machine.
 */
const strangers: [string, Record<string, string>][] = [
  ["a page of another site", { origin: "https://example.com" }],
  ["a page without an origin", { origin: "null" }],
  ["a page on another port of this machine", { origin: "http://127.0.0.1:1" }],
  ["a form of another site", { "sec-fetch-site": "cross-site", "content-type": "text/plain" }],
  ["a page whose name leads here", { host: "example.com" }],
  ["another port's name", { host: "127.0.0.1:1" }],
];
test.each(strangers)("%s is turned away, and nothing has happened", async (_who, headers) => {
  // The status alone would not show whether something was created before the refusal, so the count
  // is compared too.
  const before = await total();
  expect(await send(headers, json)).toBe(403);
  expect(await total()).toBe(before);
});

/** Only the superuser can act for somebody else. */
test.skipIf(process.getuid?.() !== 0)(
  "other users of the machine get nothing, even if they don't wait for it",
  async () => {
    const before = await total();
    // The empty entry becomes the blank line that ends the headers. `Content-Length` counts bytes
    // and `json.length` UTF-16 units, which agree as long as the body stays plain ASCII.
    const lines = [
      "POST /api/conversations HTTP/1.1",
      `Host: 127.0.0.1:${service.port}`,
      `Content-Length: ${json.length}`,
      "Connection: close",
      "",
      json,
    ];
    const askAs = async (uid: number, after: string) => {
      // Bash opens the connection as descriptor 3. The request arrives as `$0`, the first argument
      // after the script, so neither the shell nor `printf` interprets anything in it.
      const script = `exec 3<>/dev/tcp/127.0.0.1/${service.port}; printf '%s' "$0" >&3; ${after}`;
      const client = spawn("bash", ["-c", script, lines.join("\r\n")], { uid, gid: uid, cwd: "/" });
      // Output and exit are awaited together: if the output were read first, the exit could happen
      // before anybody listened for it, and the wait would not end.
      const [answer] = await Promise.all([client.stdout.toArray(), once(client, "exit")]);
      return answer.join("");
    };
    const stranger = 65534;
    expect(await askAs(stranger, "cat <&3")).toContain("403 Forbidden");
    // This client closes the connection without reading, so a service that acted first and checked
    // later would be found out by the count.
    await askAs(stranger, "exec 3>&-");
    expect(await total()).toBe(before);
    // The same bytes from user 0 succeed, which shows that the refusals were about who asked and
    // not about a malformed request.
    expect(await askAs(0, "cat <&3")).toContain("201 Created");
    expect(await total()).toBe(before + 1);
  },
);

test("the program's own pages get in, and hear only of their own origin", async () => {
  for (const origin of [...APP_ORIGINS, service.origin]) {
    const answer = await fetch(`${service.origin}/api/health`, { headers: { origin } });
    // The header names the one origin that asked, not the whole list and not `*`.
    expect(answer.headers.get("access-control-allow-origin")).toBe(origin);
    // Browsers keep on the disk what nobody forbids them to.
    expect(answer.headers.get("cache-control")).toBe("no-store");
  }
  // No conversation `x` was created here; the preflight is about the method and the headers, and
  // succeeds all the same.
  const preflight = await fetch(`${service.origin}/api/conversations/x/events`, {
    method: "OPTIONS",
    headers: { origin: APP_BROWSER_ORIGIN, "access-control-request-method": "DELETE" },
  });
  expect(preflight.status).toBe(204);
  expect(preflight.headers.get("access-control-allow-methods")).toContain("DELETE");
  // A script on another origin may send this header only if the preflight names it.
  expect(preflight.headers.get("access-control-allow-headers")).toContain("last-event-id");
  const stream = await fetch(`${service.origin}/api/events`, { headers: { origin: APP_BROWSER_ORIGIN } });
  expect(stream.headers.get("access-control-allow-origin")).toBe(APP_BROWSER_ORIGIN);
  // The event stream stays open by itself, so the test has to let go of it.
  await stream.body?.cancel();
});

/**
 * Method, path, body, expected status and expected words. A name made of spaces counts as no name;
 * the path in that row is a real folder, so that the name is the one thing wrong.
 */
const refused: [string, string, unknown, number, string][] = [
  ["GET", "/api/nothing", undefined, 404, "There is nothing at /api/nothing."],
  ["GET", "/api/conversations/gone", undefined, 404, "This conversation no longer exists."],
  ["GET", "/api/conversations/gone/messages", undefined, 404, "This conversation no longer exists."],
  ["GET", "/api/conversations/gone/events", undefined, 404, "This conversation no longer exists."],
  ["POST", "/api/conversations", "{", 400, "The request holds no valid JSON."],
  ["PATCH", "/api/workspaces/gone", { name: "x" }, 404, "This project no longer exists."],
  [
    "POST",
    "/api/workspaces",
    { name: "x", path: "relative" },
    400,
    '"relative" is no full path of a folder.',
  ],
  ["POST", "/api/workspaces", { name: "x", path: "/gone" }, 400, "The folder /gone can't be opened."],
  ["POST", "/api/workspaces", { name: " ", path: "/" }, 400, "name: The project needs a name."],
  ["POST", "/api/agents/gone/initialize", undefined, 404, "This agent no longer exists."],
];
test.each(refused)("%s %s is refused in words for the user", async (method, path, body, status, error) => {
  // Further fields in the body, such as a code, are allowed; the status and the words have to
  // match exactly.
  expect(await service.call(method, path, body)).toEqual({
    status,
    body: expect.objectContaining({ error }),
  });
});

test("a project is one folder, however its path is written, and takes its conversations along", async () => {
  const folder = scratchFolder();
  const [here, there] = [join(folder, "here"), join(folder, "there")];
  for (const path of [here, there]) mkdirSync(path);
  symlinkSync(here, join(folder, "link"));

  const { body: project } = await service.call("POST", "/api/workspaces", { name: "One", path: here });
  // The link leads to `here`, so this path is spelled differently but means the folder that
  // project One already has.
  const again = await service.call("POST", "/api/workspaces", { name: "Two", path: join(folder, "link") });
  expect(again).toMatchObject({ status: 409, body: { code: "duplicate_workspace_path" } });

  const { id } = await create("In it", { workspace: here, workspaceId: project.id });
  // Only the project is moved. The conversation must follow by itself, both in its own `workspace`
  // and in the search by folder.
  await service.call("PATCH", `/api/workspaces/${project.id}`, { path: there });
  expect((await service.call("GET", `/api/conversations/${id}`)).body.extra.workspace).toBe(there);
  const found = await service.call("GET", `/api/conversations/by-cwd?cwd=${encodeURIComponent(there)}`);
  expect(found.body.id).toBe(id);

  await service.call("DELETE", `/api/workspaces/${project.id}`);
  expect((await service.call("GET", `/api/conversations/${id}`)).status).toBe(404);
  // A folder that no conversation works in is answered with null, not with an error.
  expect((await service.call("GET", "/api/conversations/by-cwd?cwd=/nowhere")).body).toBe(null);
});

test("a conversation without a project gets a folder, which goes with it unless the user's files are in it", async () => {
  // Neither names a workspace, so the service makes a folder for both. The caller's own keys have
  // to survive next to those the service adds.
  const [empty, used] = [await create("Empty"), await create("Used", { noProject: true, own: 1 })];
  expect(used.extra).toMatchObject({ noProject: true, own: 1, backend: "stand-in" });
  const file = join(used.extra.workspace, "report.md");
  writeFileSync(file, "kept");
  for (const { id } of [empty, used]) await service.call("DELETE", `/api/conversations/${id}`);
  const { existsSync } = await import("node:fs");
  expect([existsSync(empty.extra.workspace), existsSync(file)]).toEqual([false, true]);
});

test("lists come in pages, the latest first, and by project", async () => {
  const folder = scratchFolder();
  const { body: project } = await service.call("POST", "/api/workspaces", { name: "Pages", path: folder });
  const ids: string[] = [];
  for (let n = 0; n < 5; n++) {
    // Put in front, so that `ids` has the order in which the service lists them, the latest first.
    ids.unshift((await create(`Page ${n}`, { workspace: folder, workspaceId: project.id })).id);
  }
  const page = async (query: string) => {
    const { body } = await service.call("GET", `/api/conversations?workspace=${project.id}&${query}`);
    return [body.items.map(({ id }: Conversation) => id), body.total];
  };
  expect(await page("offset=0&limit=2")).toEqual([ids.slice(0, 2), 5]);
  // Offset 4 of 5 leaves one item although two are asked for, and the total remains 5.
  expect(await page("offset=4&limit=2")).toEqual([ids.slice(4), 5]);
  // `__none__` asks for conversations without a project. The newest of this project would stand
  // near the top if it were listed, so the limit can't hide it.
  const { body: others } = await service.call("GET", "/api/conversations?workspace=__none__&limit=100");
  expect(others.items.map(({ id }: Conversation) => id)).not.toContain(ids[0]);
});

/**
 * Case is ignored and parts of words count, but the text must occur in one piece and in order:
 * `quick fox` skips a word, and `分数` reverses two characters of `数据分析`. `%` and `_` are ordinary
 * characters; as a wildcard, `1_0` would match `100`.
 */
const searches: [string, boolean][] = [
  ["quick BROWN", true],
  ["row", true],
  ["wn", true],
  ["q", true],
  ["quick fox", false],
  ["数据分", true],
  ["据", true],
  ["分数", false],
  ["100%", true],
  ["%", true],
  ["1_0", false],
  ["naïve", true],
];
test.each(searches)("a search for %j finds it: %s", async (text, isFound) => {
  // Each row adds another conversation of this name. At most twelve exist, so a page of 50 has
  // room for them.
  await create("The quick brown fox 数据分析 100% naïve");
  const { body } = await service.call(
    "GET",
    `/api/conversations/search?q=${encodeURIComponent(text)}&limit=50`,
  );
  expect(body.items.some(({ name }: Conversation) => name.startsWith("The quick"))).toBe(isFound);
});

test("a renamed conversation is found by its new name only, and every window hears of it", async () => {
  const { id } = await create("Zebrafish");
  // Opened after the creation and before the renaming, so the first thing to be read is the
  // renaming itself. It carries the id but not the new name.
  const events = await fetch(`${service.origin}/api/events`);
  await service.call("PATCH", `/api/conversations/${id}`, { name: "Axolotl" });
  const reader = events.body?.pipeThrough(new TextDecoderStream()).getReader();
  expect((await reader?.read())?.value).toBe(
    `event: conversation_renamed\ndata: ${JSON.stringify({ conversationId: id })}\n\n`,
  );
  await reader?.cancel();
  const found = async (q: string) =>
    (await service.call("GET", `/api/conversations/search?q=${q}`)).body.total;
  expect([await found("zebrafish"), await found("axolotl")]).toEqual([0, 1]);
});
