/** What a conversation's tool calls say about it as a whole. */
import { expect, test } from "vitest";
import { deriveTodos } from "#agent/view/side-panel/todos.ts";
import { deriveOutputs } from "#agent/view/transcript/outputs.ts";
import { deriveReferences, deriveSkills } from "#agent/view/transcript/references.ts";
import type { ToolCallMessage } from "#service-api/messages.ts";

/**
 * Calls count as completed unless `raw` gives another status, since it is spread last. The cast
 * allows messages that have just the fields these functions read.
 */
const call = (raw: Record<string, unknown>) =>
  ({ type: "tool_call", raw: { status: "completed", ...raw } }) as unknown as ToolCallMessage;
const answer = (text: string) => [{ type: "content", content: { type: "text", text } }];
const handed = (uri: string, audience: string[], priority?: number) => ({
  type: "content",
  content: { type: "resource_link", uri, name: "", annotations: { audience, priority } },
});

test("outputs are what was edited and what was handed to the user, the latest last", () => {
  const edit = (path: string, status?: string) =>
    call({ kind: "edit", rawInput: { path }, ...(status && { status }) });
  const outputs = deriveOutputs([
    edit("/w/a.py"),
    edit("/w/notes.md"),
    edit("/w/a.py"),
    edit("/w/never.py", "failed"),
    call({
      kind: "other",
      content: [
        handed("file:///w/my%20%E5%9B%BE.png", ["user"]),
        handed("file:///w/inner.txt", ["assistant"]),
        handed("file:///w/first.png", ["user"], 0.9),
        handed("nobody://knows", ["user"]),
      ],
    }),
  ]);
  // `a.py` was edited twice and stands where its last edit puts it, after `notes.md`. The failed
  // edit, the link meant for the assistant and the link with an unknown scheme are left out.
  // Within one call the link with priority 0.9 goes ahead of the one without, and the percent
  // escapes in a file's address are decoded.
  expect(outputs.map((output) => output.kind === "file" && output.path)).toEqual([
    "/w/notes.md",
    "/w/a.py",
    "/w/first.png",
    "/w/my 图.png",
  ]);
});

test("references are told once, and those to skills stand with their skill", () => {
  const search = call({
    kind: "search",
    rawInput: { query: "buoys" },
    content: answer("Title: Buoys\nURL: https://a.example\nTitle: Drifters"),
  });
  const messages = [
    search,
    search,
    call({ kind: "fetch", rawInput: { url: "https://b.example" } }),
    call({ kind: "search", title: "Find *.csv" }),
    call({ kind: "read", rawInput: { path: "/w/a.py" } }),
    call({ kind: "read", rawInput: { path: "/home/skills/pdf/SKILL.md" } }),
    call({ kind: "read", rawInput: { path: "C:\\home\\skills\\pdf\\forms\\guide.md" } }),
    call({ kind: "other", title: "Loaded skill: tides", content: answer("How to read tides") }),
    call({ kind: "read", rawInput: { path: "/home/skills/tides/table.md" } }),
    call({ kind: "read", rawInput: { path: "/home/skills/tides/table.md" } }),
  ];
  // The repeated search adds nothing. A result without an address is known by its title, and a
  // search without results by the call's own title. Reading `SKILL.md` counts as a reference, but
  // other files in a skill's folder and the loading of a skill don't.
  expect(deriveReferences(messages).map(({ id, url }) => url ?? id)).toEqual([
    "https://a.example",
    "search:Drifters",
    "fetch:https://b.example",
    "search:Find *.csv",
    "read:/w/a.py",
    "read:/home/skills/pdf/SKILL.md",
  ]);
  // A skill is recognised by the folder after `skills`, with either kind of slash, or by the title
  // "Loaded skill: tides". `table.md` was read twice and is listed once.
  expect(deriveSkills(messages).map(({ name, docs }) => [name, docs.map((doc) => doc.name)])).toEqual([
    ["pdf", ["guide.md"]],
    ["tides", ["table.md"]],
  ]);
});

test("todos are those of the latest list, and the tasks that are being added to it", () => {
  // Calls are in progress unless a test says otherwise; `updatedAt` decides which list is the
  // latest.
  const at = (updatedAt: number, raw: Record<string, unknown>) =>
    ({ ...call({ status: "in_progress", ...raw }), updatedAt }) as ToolCallMessage;
  const list = (...contents: string[]) => ({
    rawInput: { todos: contents.map((content) => ({ content, status: "pending" })) },
  });
  const task = (subject: string, status?: string) => ({
    title: "TaskCreate",
    rawInput: { subject },
    ...(status && { status }),
  });
  const todos = deriveTodos([
    at(3, list("Count", "Plot")),
    at(1, list("Old")),
    at(3, list("Plot", "Write")),
    at(4, task("Write")),
    at(4, task("Send")),
    at(4, task("Known", "completed")),
  ]);
  // Two lists share time 3, and the one further back in the array wins: "Plot", "Write". The task
  // "Write" is in it already, "Send" is still being added and joins the end, and the completed
  // "Known" is left out.
  expect(todos.map((todo) => todo.content)).toEqual(["Plot", "Write", "Send"]);
});
