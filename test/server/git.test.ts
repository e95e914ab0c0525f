/*
 * Drives the service's git functions through its client, on real repositories in scratch folders,
 * and checks both what is told and what git itself then holds. `project` makes a repository and
 * registers it, which it needs before the service will look into it; `commit` adds to its history,
 * and `git` runs the command directly, to prepare a state or to see a result without the service.
 * The tests share one service, but each makes its own repositories, so none depends on another.
 */
import "../agent/page-globals.ts";
import { execFileSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";

let service: TestService;
let client: ReturnType<typeof createAcpApiClient>;
beforeAll(async () => {
  service = await startService();
  client = createAcpApiClient({ baseUrl: service.origin });
});
afterAll(() => service.stop());

/**
 * Throws when git fails, so a broken preparation ends the test at once. Git gets no input, so it
 * can't wait for any, and its messages on stderr are dropped.
 */
const git = (cwd: string, ...args: string[]) =>
  execFileSync("git", args, { cwd, encoding: "utf8", stdio: ["ignore", "pipe", "ignore"] }).trim();

/** A project with a repository whose user likes his diffs in another form. */
async function project(): Promise<string> {
  // One level down, so that what the tests put beside the project, such as a remote or a worktree,
  // stays in the same scratch folder.
  const path = join(scratchFolder(), "project");
  mkdirSync(path);
  git(path, "init", "--initial-branch=main");
  // A commit needs the first two. The others change what git prints: without the a/ and b/ in
  // diffs, with colours even into a pipe, and with names like 笔记.md as escaped bytes. The
  // expectations below hold only if the service overrules them.
  for (const setting of [
    ["user.name", "Ada"],
    ["user.email", "ada@example.com"],
    ["diff.noprefix", "true"],
    ["color.ui", "always"],
    ["log.showSignature", "true"],
    ["core.quotePath", "true"],
  ]) {
    git(path, "config", ...setting);
  }
  await client.createWorkspace({ name: "Project", path });
  return path;
}

/**
 * Takes in everything that has changed in the folder, not just `file`. The full hash is returned,
 * to be compared with what the service tells.
 */
function commit(path: string, file: string, text: string, message: string): string {
  writeFileSync(join(path, file), text);
  git(path, "add", "--all");
  git(path, "commit", "--message", message);
  return git(path, "rev-parse", "HEAD");
}

test("a folder without a repository, a new one and one without git are no failures", async () => {
  const path = await project();
  // A branch has a name before its first commit, though the list of branches is still empty.
  expect(await client.getStatus(path)).toEqual({ isRepository: true, branch: "main", files: [] });
  expect([await client.listBranches(path), await client.getLog(path)]).toEqual([[], []]);

  const plain = scratchFolder();
  await client.createWorkspace({ name: "Plain", path: plain });
  // With this PATH no git can be found. The second service has a home of its own, so the project
  // has to be registered with it as well.
  const { port, stop } = await startService({ env: { PATH: "/nowhere" }, home: scratchFolder() });
  const without = createAcpApiClient({ baseUrl: `http://127.0.0.1:${port}` });
  await without.createWorkspace({ name: "Project", path });
  // A folder without a repository and a machine without git get the same answers.
  for (const [api, cwd] of [
    [client, plain],
    [without, path],
  ] as const) {
    expect(await api.getStatus(cwd)).toEqual({ isRepository: false });
    expect([await api.listBranches(cwd), await api.getLog(cwd), await api.listWorktrees(cwd)]).toEqual([
      [],
      [],
      [],
    ]);
  }
  await stop();
});

test("changes, history and diffs are told in the form that pages read", async () => {
  const path = await project();
  // The message has a body, to show further down that it comes back whole.
  const first = commit(path, "笔记.md", "one\n", "First\n\nWith a reason");
  git(path, "switch", "--create", "side");
  commit(path, "side.txt", "side\n", "Side");
  git(path, "switch", "main");
  commit(path, "main.txt", "main\n", "Main");
  // Both branches have moved on since they parted, so this makes a real merge commit and doesn't
  // just move main forward.
  git(path, "merge", "side", "--message", "Merge");

  writeFileSync(join(path, "笔记.md"), "two\n");
  git(path, "add", "笔记.md");
  // Written again after it was staged, so the file has two changes at once: from "one" to "two" in
  // the index, and from "two" to "three" on disk. It is listed twice for that reason.
  writeFileSync(join(path, "笔记.md"), "three\n");
  git(path, "mv", "main.txt", "with blank.txt");
  mkdirSync(join(path, "new"));
  writeFileSync(join(path, "new", "a.txt"), "fresh\n");
  const { files } = await client.getStatus(path);
  expect(files).toEqual([
    { path: "with blank.txt", status: "R", staged: true },
    { path: "笔记.md", status: "M", staged: true },
    { path: "笔记.md", status: "M", staged: false },
    { path: "new/", status: "?", staged: false },
  ]);

  // The flag picks the pair to compare: the commit with the index, or the index with the disk. A
  // new folder, which the status names as a whole, gives the diff of the file in it.
  const diffs: [string, boolean, string[]][] = [
    ["笔记.md", true, ["diff --git a/笔记.md b/笔记.md", "-one", "+two"]],
    ["笔记.md", false, ["diff --git a/笔记.md b/笔记.md", "-two", "+three"]],
    ["new/", false, ["diff --git a/new/a.txt b/new/a.txt", "+fresh"]],
  ];
  for (const [file, staged, parts] of diffs) {
    // Compared by whole lines, so a colour code or a missing prefix would fail. The other lines of
    // the diff, such as the hashes, don't matter.
    const lines = (await client.getFileDiff(path, file, staged)).diff.split("\n");
    expect(lines).toEqual(expect.arrayContaining(parts));
  }
  // To look at a new file doesn't add it.
  expect((await client.getStatus(path)).files).toEqual(files);

  const [merge, ...earlier] = await client.getLog(path);
  expect(merge).toMatchObject({ message: "Merge", authorName: "Ada", authorEmail: "ada@example.com" });
  // The date has to be in milliseconds; git's own seconds would be far off.
  expect(Math.abs((merge?.date ?? 0) - Date.now())).toBeLessThan(60_000);
  // Main, Side and First: the log follows both parents of the merge.
  expect(earlier).toHaveLength(3);
  expect(await client.getLog(path, 1)).toEqual([merge]);
  const { diff } = await client.getCommitDetail(path, merge?.sha ?? "");
  // A merge is compared with its first parent, so it shows what the side branch brought and not
  // main.txt. The text begins with the diff itself, without the message.
  expect(diff).toMatch(/^diff --git a\/side.txt b\/side.txt\n[\s\S]*\+side\n$/);
  expect(await client.getCommitDetail(path, first.slice(0, 7))).toMatchObject({
    sha: first,
    message: "First\n\nWith a reason",
  });
});

test("branches are switched, committed to and pushed", async () => {
  const path = await project();
  const remote = join(path, "..", "remote");
  git(path, "init", "--bare", remote);
  git(path, "remote", "add", "origin", remote);
  commit(path, "a.txt", "a\n", "First");
  // The remote gets only a branch with another name, so that "theirs" exists there but not yet
  // here.
  git(path, "push", "origin", "main:theirs");
  git(path, "fetch");

  // The name of a remote branch leads to a local one that follows it, not to a HEAD without a
  // branch.
  await client.checkout({ cwd: path, branch: "origin/theirs" });
  expect(await client.getStatus(path)).toMatchObject({ branch: "theirs", ahead: 0, behind: 0 });
  expect(await client.listBranches(path)).toEqual([
    { name: "main", isRemote: false },
    { name: "theirs", isRemote: false, upstream: "origin/theirs", worktreePath: path },
    { name: "origin/theirs", isRemote: true },
  ]);

  writeFileSync(join(path, "a.txt"), "b\n");
  writeFileSync(join(path, "b.txt"), "b\n");
  // The message begins with a dash and must not be read as an option. With paths given only these
  // are committed, so a.txt stays changed.
  await client.commit({ cwd: path, message: "-One file", paths: ["b.txt"] });
  expect((await client.getStatus(path)).files).toEqual([{ path: "a.txt", status: "M", staged: false }]);
  // Without paths everything goes in.
  await client.commit({ cwd: path, message: "The rest" });
  expect(await client.getStatus(path)).toMatchObject({ ahead: 2, files: [] });
  await client.push({ cwd: path });
  expect(await client.getStatus(path)).toMatchObject({ ahead: 0 });

  await client.checkout({ cwd: path, branch: "main" });
  // main follows no remote branch yet, so this push has to create it there.
  await client.push({ cwd: path });
  expect(git(remote, "branch")).toContain("main");
  // Turns the failure into a value. Had the commit gone through, there would be no
  // `backendMessage` and the next line would fail.
  const nothing = await client.commit({ cwd: path, message: "Nothing" }).catch((error) => error);
  expect(nothing.backendMessage).toContain("nothing to commit");
  writeFileSync(join(path, "a.txt"), "mine\n");
  // a.txt is "a" on main and "b" on theirs, so the switch would overwrite "mine". Git refuses, and
  // the answer names the file.
  const lost = await client.checkout({ cwd: path, branch: "theirs" }).catch((error) => error);
  expect(lost).toMatchObject({ status: 409, backendMessage: expect.stringContaining("a.txt") });
  expect(readFileSync(join(path, "a.txt"), "utf8")).toBe("mine\n");
});

test("a worktree is made beside the repository, looked into, and removed without losing changes", async () => {
  const path = await project();
  commit(path, "a.txt", "a\n", "First");
  const made = await client.deriveWorktree({ cwd: path, branch: "feature/new" });
  // The slash of the branch becomes a dash in the folder's name, so the worktree lies directly in
  // the folder beside the project.
  expect(made).toEqual({ path: `${path}.worktrees/feature-new`, branch: "feature/new" });
  expect(await client.listWorktrees(path)).toEqual([{ path, branch: "main" }, made]);
  expect(await client.getStatus(made.path)).toMatchObject({ branch: "feature/new" });

  const input = { cwd: path, path: made.path };
  expect(await client.openWorktree(input)).toEqual(made);
  // This change is in no commit and would be lost with the folder. Only `force` removes it, and
  // even then the branch stays.
  writeFileSync(join(made.path, "a.txt"), "changed\n");
  await expect(client.removeWorktree(input)).rejects.toMatchObject({ status: 409 });
  await client.removeWorktree({ ...input, force: true });
  await expect(client.openWorktree(input)).rejects.toMatchObject({ status: 404 });
  expect(git(path, "branch")).toContain("feature/new");
});

test("only folders of the user's projects and conversations are looked into", async () => {
  const stranger = join(scratchFolder(), "stranger");
  const path = await project();
  commit(path, "a.txt", "a\n", "First");
  // A clone of a known project isn't known itself.
  git(path, "clone", path, stranger);
  await expect(client.getStatus(stranger)).rejects.toMatchObject({ status: 403 });
  // It pretends to be a worktree of the project.
  rmSync(join(stranger, ".git"), { recursive: true });
  // A worktree has such a file in place of the folder .git. Pointing at the project's repository
  // isn't enough to be taken for one of its worktrees.
  writeFileSync(join(stranger, ".git"), `gitdir: ${path}/.git`);
  await expect(client.getStatus(stranger)).rejects.toMatchObject({ status: 403 });
  // The project is still registered, so its missing folder is told as not found and not as
  // forbidden.
  rmSync(path, { recursive: true });
  await expect(client.getStatus(path)).rejects.toMatchObject({ status: 404 });
  // The folder is gone by now and still the answer is 400, so the name is checked first. Git would
  // take "--force" for an option.
  await expect(client.checkout({ cwd: path, branch: "--force" })).rejects.toMatchObject({
    status: 400,
    backendMessage: 'branch: A branch needs a name that does not begin with "-".',
  });
});

test("to look at a repository runs no program that it names, and those of the user do their work", async () => {
  const path = await project();
  const trace = join(path, "..", "trace");
  // Leaves its name in `trace`, then passes on its input like a real filter. The "--" fills the
  // place of $0, so whatever git appends ends up in "$@".
  const program = (name: string) => `sh -c 'echo ${name} >> ${trace}; cat "$@"' --`;
  // This filter is in the user's own settings, so it has to run, unlike the one of the same name
  // that the repository sets below.
  writeFileSync(join(service.home, ".gitconfig"), '[filter "loud"]\n\tclean = tr a-z A-Z\n');
  // The name "own=1" holds an equals sign. On the command line `-c filter.own=1.clean=` would set
  // `filter.own`, so the filter couldn't be turned off that way.
  writeFileSync(join(path, ".gitattributes"), "*.txt filter=own=1 diff=own\n*.loud filter=loud\n");
  writeFileSync(join(path, "b.loud"), "WORDS\n");
  const first = commit(path, "a.txt", "one\n", "First");
  git(path, "clone", path, "inner");
  // Git records a repository inside another as a link to its commit, so a look at the outer one
  // may lead into the inner one, with settings of its own.
  git(path, "add", "inner");
  git(path, "commit", "--message", "Inner");
  // Set only after the last commit, because the test's own `git add` would run these programs and
  // leave a trace.
  for (const [folder, ...names] of [
    [path, "core.fsmonitor", "filter.own=1.clean", "filter.loud.clean", "diff.own.textconv", "diff.external"],
    [join(path, "inner"), "core.fsmonitor", "filter.own=1.clean"],
  ] as const) {
    for (const name of names) git(folder, "config", name, program(name));
  }
  // Git runs this hook when it writes the index, which even a status may do to refresh it.
  const hook = join(path, ".git", "hooks", "post-index-change");
  writeFileSync(hook, `#!/bin/sh\necho hook >> ${trace}\n`, { mode: 0o755 });

  // As long as the old text, so the size doesn't give the change away and git has to compare the
  // contents, which is where a filter would run.
  writeFileSync(join(path, "a.txt"), "two\n");
  writeFileSync(join(path, "b.loud"), "words\n");
  writeFileSync(join(path, "new.txt"), "new\n");
  writeFileSync(join(path, "inner", "a.txt"), "two\n");
  // b.loud is missing because the user's filter turns "words" back into the committed "WORDS". The
  // change within `inner` isn't told either.
  expect((await client.getStatus(path)).files).toEqual([
    { path: "a.txt", status: "M", staged: false },
    { path: "new.txt", status: "?", staged: false },
  ]);
  expect((await client.getFileDiff(path, "a.txt", false)).diff).toContain("+two");
  expect((await client.getFileDiff(path, "new.txt", false)).diff).toContain("+new");
  expect((await client.getCommitDetail(path, first)).diff).toContain("+one");
  expect(existsSync(trace)).toBe(false);

  // What it lacks would be fetched by a program of its choice.
  const tree = git(path, "rev-parse", "HEAD^{tree}");
  // A loose object lies in a folder named after the first two digits of its hash. Without this
  // tree git can't compare the last commit with anything.
  rmSync(join(path, ".git", "objects", tree.slice(0, 2), tree.slice(2)));
  // An "ext::" address is a command that git runs to reach the remote, and a promisor is where git
  // fetches missing objects from. Here a fetch would create `trace`.
  const remote = { url: `ext::touch ${trace}`, promisor: "true" };
  for (const [name, value] of Object.entries(remote)) git(path, "config", `remote.own.${name}`, value);
  // Git runs such an address only if this allows it, and heeds the extension for partial clones
  // from format version 1 on. Without these lines the trace would be missing for the wrong reason.
  git(path, "config", "protocol.ext.allow", "always");
  git(path, "config", "core.repositoryFormatVersion", "1");
  git(path, "config", "extensions.partialClone", "own");
  await expect(client.getStatus(path)).rejects.toMatchObject({
    status: 409,
    backendMessage: "Not all of this is on this machine. Open it with git in a terminal first.",
  });
  expect(existsSync(trace)).toBe(false);
});
