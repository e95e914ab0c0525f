/*
 * Starts one service for the whole file, sends it files over HTTP as form data and then looks on
 * the disk for what became of them. Each test makes conversations of its own, so their folders
 * don't mix, though the service's home and its process are shared. `conversation` yields the id
 * and the folder, `upload` sends one file to that id and boils the answer down to status, path and
 * error. The paths in the answers are then read directly, which works because service and tests
 * share a file system.
 */
import { execFileSync } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { request } from "node:http";
import { basename, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.stop());

/**
 * The folder comes from the answer and not from the argument: with an empty workspace only the
 * service knows which one it chose.
 */
async function conversation(workspace = "") {
  const { body } = await service.call("POST", "/api/conversations", { name: "", extra: { workspace } });
  return { id: body.id as string, folder: body.extra.workspace as string };
}

const address = (id: string) => `${service.origin}/api/fs/upload?conversation=${id}`;

async function upload(id: string, content: BlobPart, name: string) {
  const form = new FormData();
  form.append("file", new File([content], name));
  const response = await fetch(address(id), { method: "POST", body: form });
  const body = await response.json();
  // A refused upload has no `data`, so its path becomes "" and the same helper serves tests of
  // failures.
  return { status: response.status, path: (body.data?.absPath ?? "") as string, error: body.error };
}

/**
 * `readdirSync` throws if the folder is missing, and `waitUntil` passes such an error on instead
 * of trying again, so the folder has to exist before the first look.
 */
const arriving = () => readdirSync(join(service.home, ".orvek", "data", "uploads", "arriving"));

/**
 * The last row is cut by bytes rather than characters: 长 takes three bytes in UTF-8, so 65 of them
 * and ".tar" make 199 bytes, and one more would make 202. The ending survives the cut.
 */
const names: [given: string, stored: string][] = [
  ["报告 1.pdf", "报告 1.pdf"],
  ["../../.ssh/config", "config"],
  ["C:\\files\\a.txt", "a.txt"],
  ["..hidden\u0007.md", "hidden.md"],
  ["...", "file"],
  [`${"长".repeat(100)}.tar`, `${"长".repeat(65)}.tar`],
];
test("names are cleaned, and none replaces another", async () => {
  const { id, folder } = await conversation();
  for (const [given, stored] of names) {
    const { path } = await upload(id, given, given);
    expect(path).toBe(join(folder, ".orvek-uploads", id.slice(0, 8), stored));
    // The given name is also the content, which shows that the file at this path is the one just
    // sent.
    expect(readFileSync(path, "utf8")).toBe(given);
  }
  // The third row above has already stored an "a.txt", so three more at once get the numbers 2 to
  // 4. Which upload gets which number is open, hence the sorting; the contents are compared
  // unsorted, since each answer must lead to its own file.
  const again = await Promise.all([1, 2, 3].map((n) => upload(id, String(n), "a.txt")));
  expect(again.map(({ path }) => basename(path)).sort()).toEqual(["a-2.txt", "a-3.txt", "a-4.txt"]);
  expect(again.map(({ path }) => readFileSync(path, "utf8"))).toEqual(["1", "2", "3"]);
});

test("git doesn't see what was attached, and it goes with its conversation", async () => {
  const project = scratchFolder();
  execFileSync("git", ["init", "--quiet", project]);
  const [first, second] = [await conversation(project), await conversation(project)];
  const { path: lost } = await upload(first.id, "1", "a.txt");
  const { path: kept } = await upload(second.id, "2", "a.txt");
  // Untracked files would show up here as lines with "??", so empty output means that git ignores
  // the uploads.
  expect(execFileSync("git", ["status", "--short"], { cwd: project, encoding: "utf8" })).toBe("");
  await service.call("DELETE", `/api/conversations/${first.id}`);
  expect([existsSync(lost), existsSync(kept)]).toEqual([false, true]);
  await service.call("DELETE", `/api/conversations/${second.id}`);
  // With the last conversation that used the project, the shared upload folder goes too. Only what
  // `git init` made is left.
  expect(readdirSync(project)).toEqual([".git"]);

  // Without a workspace of the user's, the conversation's whole folder is deleted, not just the
  // uploads in it.
  const own = await conversation();
  await upload(own.id, "3", "a.txt");
  await service.call("DELETE", `/api/conversations/${own.id}`);
  expect(existsSync(own.folder)).toBe(false);
});

test("links that a project brings along lead nothing out of it", async () => {
  const [project, elsewhere] = [scratchFolder(), scratchFolder()];
  const profile = join(elsewhere, "profile");
  writeFileSync(profile, "kept");
  const { id } = await conversation(project);
  const shared = join(project, ".orvek-uploads");

  mkdirSync(shared);
  // Writing the ignore file through this link would overwrite `profile`. Reading follows links as
  // well, so the "*\n" below proves little alone; that `profile` still says "kept" at the end
  // shows the link was replaced.
  symlinkSync(profile, join(shared, ".gitignore"));
  expect((await upload(id, "1", "a.txt")).path).toBe(join(shared, id.slice(0, 8), "a.txt"));
  expect(readFileSync(join(shared, ".gitignore"), "utf8")).toBe("*\n");

  rmSync(shared, { recursive: true });
  // Now the upload folder itself is the link. The file must land below the service's home, and
  // `elsewhere` must gain no entry.
  symlinkSync(elsewhere, shared);
  expect((await upload(id, "1", "a.txt")).path).toContain(service.home);
  expect(readdirSync(elsewhere)).toEqual(["profile"]);
  expect(readFileSync(profile, "utf8")).toBe("kept");
});

test("what is too large, broken off or for nobody leaves nothing", async () => {
  const { id, folder } = await conversation();
  // The array holds one MiB 201 times over, which makes 201 MiB. The 150 MiB of the last test are
  // accepted.
  const large = new Blob(Array(201).fill(new Uint8Array(1024 * 1024)));
  expect(await upload(id, large, "large.bin")).toMatchObject({ status: 413 });
  expect(await upload("gone", "1", "a.txt")).toMatchObject({ status: 404 });
  const empty = await fetch(address(id), { method: "POST", body: new FormData() });
  expect([empty.status, await empty.json()]).toMatchObject([400, { error: "file: This is missing." }]);
  expect((await service.call("POST", `/api/fs/upload?conversation=${id}`, {})).status).toBe(400);

  // The header promises 10,000,000 bytes and about a tenth of them follow, so the service is still
  // waiting for the rest when the connection breaks.
  const cut = request(address(id), {
    method: "POST",
    headers: { "content-type": "multipart/form-data; boundary=x", "content-length": 10_000_000 },
  });
  // Destroying a request that has had no answer emits an error, which would be thrown if nobody
  // listened.
  cut.on("error", () => {});
  cut.write('--x\r\nContent-Disposition: form-data; name="file"; filename="cut.bin"\r\n\r\n');
  cut.write(Buffer.alloc(1_000_000));
  // Cutting before anything lies in `arriving` would test nothing, so the first bytes must have
  // reached the disk.
  await vi.waitUntil(() => arriving().length > 0);
  cut.destroy();
  await vi.waitUntil(() => arriving().length === 0);
  expect(readdirSync(folder)).toEqual([]);
});

test("a large file streams to the disk; where the folder can't be written to, it lies with the program's data", async () => {
  const { id, folder } = await conversation();
  const { path } = await upload(id, new Blob(Array(150).fill(new Uint8Array(1024 * 1024))), "film.mp4");
  expect(statSync(path).size).toBe(150 * 1024 * 1024);
  // VmHWM is the most memory the process has ever held, in kB, so the bound is 300 MiB and counts
  // the uploads of earlier tests too. Without a match the value is NaN, which fails the
  // comparison.
  const status = readFileSync(`/proc/${service.process.pid}/status`, "utf8");
  expect(Number(/VmHWM:\s+(\d+)/.exec(status)?.[1])).toBeLessThan(300 * 1024);

  // Root may write anywhere, but not below a file.
  rmSync(join(folder, ".orvek-uploads"), { recursive: true });
  execFileSync("touch", [join(folder, ".orvek-uploads")]);
  const elsewhere = await upload(id, "1", "a.txt");
  expect(elsewhere.path).toBe(join(service.home, ".orvek", "data", "uploads", id.slice(0, 8), "a.txt"));
  // A missing conversation folder is an error, unlike one that can't be written to: here nothing
  // falls back to the program's data.
  rmSync(folder, { recursive: true });
  expect(await upload(id, "1", "a.txt")).toMatchObject({
    status: 404,
    error: `The folder ${folder} no longer exists.`,
  });
});
