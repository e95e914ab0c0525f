/*
 * Checks which tool calls Pi may run unasked, which need a question and which are refused. The
 * rules come from the same builder that the harness uses, and each case goes through decide with a
 * scratch project as working folder. The tables pair harmless commands with lookalikes that write,
 * run something else or reach a secret. The last test compares scopes, which tell how far an
 * "always allow" extends.
 */
import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { decide } from "#agent-programs/pi-extensions/permission-rules/decide.ts";
import { buildPiPermissionConfig } from "#harness/pi-permissions.ts";

/**
 * Hoisted above the static imports, so the scratch home is in place before the modules under test
 * are loaded.
 */
const { home } = await vi.hoisted(() => import("../fixtures/scratch-home.ts"));
const cwd = join(home, "project");
mkdirSync(join(home, ".ssh"));
mkdirSync(cwd);
writeFileSync(join(home, ".ssh", "id_ed25519"), "secret");
// A harmless name inside the project that leads to the key: the cases with notes.txt pass only if
// links are followed before a path is judged.
symlinkSync(join(home, ".ssh", "id_ed25519"), join(cwd, "notes.txt"));

const { permission: rules } = JSON.parse(buildPiPermissionConfig());
const actionFor = (toolName: string, input: object) =>
  decide(rules, { toolName, input: { ...input }, cwd }).action;

// The ">" in the grep pattern is quoted and so no redirection; real redirections pass when they
// end in /dev/null or another descriptor.
test.each([
  "ls",
  "ls -la src && git status",
  "cd src; find . -name '*.ts' | head -5",
  'grep -rn "a > b" . 2>/dev/null',
  "cat a.txt 2>&1 &>/dev/null",
  "git log --oneline -5",
  "ls *.md",
])("runs unasked: %s", (command) => expect(actionFor("bash", { command })).toBe("allow"));

// Many are near misses: "lsof" begins like "ls", and "/dev/null2" like "/dev/null". Quotes, a
// backslash or braces still give find its "-delete" once the shell has read them.
test.each([
  "npm test",
  "lsof",
  "find . -delete",
  "find -delete",
  "find . -exec rm {} +",
  "find . -fprintf out.txt %p",
  'find . "-del"ete',
  "find . -del\\ete",
  "find . -{delete,print}",
  // In a folder that holds a file named "-delete".
  "find *",
  "echo x > a.txt",
  "echo x>a.txt",
  "echo x >>a.txt",
  "echo x &> a.txt",
  "ls 2>&1x",
  "ls >/dev/null2",
  "cat <<END > a.txt\nx\nEND",
  "echo $(rm a.txt)",
  "echo `rm a.txt`",
  'echo "$(rm a.txt)"',
  "cat <(rm a.txt)",
  // biome-ignore lint/suspicious/noTemplateCurlyInString: It is the shell's.
  'echo "${x@P}"',
  "ls & rm a.txt",
  "ls | sh",
  "ls\nrm a.txt",
  "GIT_PAGER='rm a.txt' git log",
  "git log -p --output=a.txt",
  "cat .env",
  "cat ~/.ssh/id_ed25519",
  "cd ~/.ssh && cat id_ed25519",
  "cat notes.txt",
  "echo 'open",
])("asks before: %s", (command) => expect(actionFor("bash", { command })).toBe("ask"));

test.each([
  ["read", "src/index.ts", "allow"],
  ["edit", "src/index.ts", "ask"],
  ["write", "new.ts", "ask"],
  ["read", ".env.example", "allow"],
  ["read", ".env", "deny"],
  ["write", "config/.env.local", "deny"],
  ["read", "@.env", "deny"],
  ["read", "notes.txt", "deny"],
  ["grep", "~/.ssh", "deny"],
  ["read", `file://${home}/.ssh/id_ed25519`, "deny"],
])("%s %s: %s", (toolName, path, action) => expect(actionFor(toolName, { path })).toBe(action));

test("a tool of a server runs unasked, another shell never does", () => {
  expect(actionFor("mcp__orvek_cron__list", {})).toBe("allow");
  expect(actionFor("powershell", { command: "ls" })).toBe("ask");
});

// "../project-two" begins with the project's own path as text, so a comparison by bare prefix
// would wrongly count it as inside.
test("always allowing one edit allows those in the same project", () => {
  const scopeFor = (toolName: string, path: string) =>
    decide(rules, { toolName, input: { path }, cwd }).scope;
  expect(scopeFor("write", "new.ts")).toBe(scopeFor("edit", "src/index.ts"));
  expect(scopeFor("write", "~/.bashrc")).not.toBe(scopeFor("edit", "src/index.ts"));
  expect(scopeFor("write", "../project-two/a.ts")).not.toBe(scopeFor("edit", "src/index.ts"));
});
