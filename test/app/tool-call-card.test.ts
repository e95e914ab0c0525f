/** Each agent reports its tools in words of its own; the reader sees the same few kinds of steps. */
import i18next from "i18next";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { initReactI18next } from "react-i18next";
import { expect, test } from "vitest";
import { ToolCallCard } from "#agent/view/transcript/tool-call-card.tsx";
import { tables } from "#app/translations/tables.ts";

await i18next.use(initReactI18next).init({
  lng: "en",
  resources: { en: tables.en },
  interpolation: { escapeValue: false },
});

const text = (value: string) => [{ type: "content", content: { type: "text", text: value } }];
const claude = (toolName: string) => ({ _meta: { claudeCode: { toolName } } });

const CASES: [string, Record<string, unknown>, { line: string; opens: boolean }][] = [
  [
    "Claude Code reads a file",
    { ...claude("Read"), kind: "read", rawInput: { file_path: "/w/a/handover.py" }, content: text("x = 1") },
    { line: "Read handover.py", opens: true },
  ],
  [
    "a picture has no text to open",
    { kind: "read", rawInput: { path: "/w/plot.png" }, content: text("[image]") },
    { line: "Read plot.png", opens: false },
  ],
  [
    "an edit counts its lines",
    { kind: "edit", content: [{ type: "diff", path: "/w/a.py", oldText: "a\nb\n", newText: "a\nc\nd" }] },
    { line: "Edit a.py +2 -1", opens: true },
  ],
  [
    "a new file has nothing to lose",
    { kind: "edit", content: [{ type: "diff", path: "C:\\w\\a.py", oldText: null, newText: "a\nb\n" }] },
    { line: "Create a.py +2", opens: true },
  ],
  [
    "OpenCode runs a command",
    { title: "bash", kind: "execute", rawInput: { command: "pytest -q" }, content: text("4 passed") },
    { line: "Run command pytest -q", opens: true },
  ],
  [
    "a command that only the title tells",
    { title: "ls -la", kind: "execute", _meta: { terminal_output: { data: "a.py" } } },
    { line: "Run command ls -la", opens: true },
  ],
  [
    "Codex lists files by a command",
    {
      title: "List /w",
      kind: "search",
      rawInput: { command: ["/bin/bash", "-lc", "ls -la"] },
      rawOutput: { formatted_output: "a.py" },
    },
    { line: "Run command ls -la", opens: true },
  ],
  [
    "a web search under another name",
    {
      title: "exa_web_search",
      kind: "other",
      rawInput: { query: "buoys" },
      content: text("Title: A\nURL: https://a.example"),
    },
    { line: "Search buoys 1 results", opens: true },
  ],
  [
    "a page that was fetched",
    { ...claude("WebFetch"), kind: "fetch", rawInput: { url: "https://a.example" }, content: text("page") },
    { line: "Fetch https://a.example", opens: false },
  ],
  [
    "a todo list",
    {
      ...claude("TodoWrite"),
      rawInput: { todos: [{ content: "Fetch the archive", status: "in_progress" }] },
    },
    { line: "Running · Fetch the archive", opens: false },
  ],
  [
    "Claude Code loads a skill",
    { ...claude("Skill"), rawInput: { skill: "pdf" }, content: text("Launching skill: pdf") },
    { line: "Loading skill pdf", opens: false },
  ],
  [
    "OpenCode loads a skill",
    {
      title: "Loaded skill: pdf",
      kind: "other",
      content: text("<skill_content name='pdf'>How</skill_content>"),
    },
    { line: "Loading skill pdf", opens: true },
  ],
  [
    "a document beside a skill's instructions",
    { kind: "read", rawInput: { path: "/home/skills/pdf/forms.md" }, content: text("Forms") },
    { line: "Skill doc pdf · forms.md", opens: true },
  ],
  [
    "Pi lists a folder",
    { title: "ls", kind: "other", rawInput: { path: "src" }, content: text("a.py") },
    { line: "List src", opens: true },
  ],
  [
    "a task that is begun",
    { title: "TaskUpdate", rawInput: { taskId: "3", status: "in_progress" }, content: text("ok") },
    { line: "Start task 3", opens: false },
  ],
  [
    "a sub-agent gets to work",
    { title: "Agent", rawInput: { subagent_type: "explore" }, content: text("done") },
    { line: "Delegating to Explore", opens: false },
  ],
  [
    "a tool that nobody knows",
    { title: "frobnicate", kind: "other", rawInput: { a: 1 }, content: text("done") },
    { line: "frobnicate", opens: true },
  ],
];

test.each(CASES)("%s", (_, call, { line, opens }) => {
  const raw = { toolCallId: "1", status: "completed", ...call };
  const message = {
    id: "1",
    type: "tool_call" as const,
    toolCallId: "1",
    raw,
    turnId: "1",
    createdAt: 0,
    updatedAt: 0,
  };
  const card = renderToStaticMarkup(
    createElement(ToolCallCard, { node: { message, children: [] }, streaming: false }),
  );
  const words = card
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  expect({ line: words, opens: card.includes("<button") }).toEqual({ line, opens });
});
