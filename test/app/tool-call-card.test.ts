/** Each agent reports its tools in words of its own; the reader sees the same few kinds of steps. */

import { readFileSync } from "node:fs";
import { join } from "node:path";
import i18next from "i18next";
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { initReactI18next } from "react-i18next";
import { expect, test } from "vitest";
import { ToolCallCard } from "#agent/view/transcript/tool-call-card.tsx";
import {
  isToolCallNode,
  type ToolCallNode,
  type TranscriptNode,
} from "#agent/view/transcript/tool-call-tree.ts";
import { groupIntoTurns } from "#agent/view/transcript/turns.ts";
import { pluginUis } from "#app/plugin-screens.ts";
import { tables } from "#app/translations/tables.ts";
import { fillPluginUiRegistry } from "#plugin-ui/registry.ts";
import type { ConversationMessage } from "#service-api/messages.ts";

// This and the translations have to be in place before a card is rendered, since the rendering
// happens once and nothing draws it again. The `await` at the top level holds back the tests below
// until then.
fillPluginUiRegistry(pluginUis);
// React escapes the texts it renders. If i18next did so as well, a quote would be escaped twice,
// and `readCard` turns it back only once.
await i18next.use(initReactI18next).init({
  lng: "en",
  resources: { en: tables.en },
  interpolation: { escapeValue: false },
});

/**
 * The list of content blocks in which a call carries its output, here always with a single block
 * of text.
 */
const text = (value: string) => [{ type: "content", content: { type: "text", text: value } }];
/**
 * Puts the tool's name into `_meta`, where some of the cases have it instead of in the title. Its
 * result is spread into a case, so a `_meta` given beside it would replace it whole.
 */
const claude = (toolName: string) => ({ _meta: { claudeCode: { toolName } } });

/**
 * Each case has a name, the fields that differ from a plain completed call, and the closed card
 * expected. In the edit, "a" stays, "b" goes, and "c" and "d" come, hence +2 -1. In the new file
 * `oldText` is null, so it reads Create, and the last line break makes no third line: +2. Of the
 * two listed monitors one lacks its polls and seconds, so only 1 is counted.
 */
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
    "Claude Code has waited for a command",
    {
      ...claude("mcp__orvek-monitor__monitor_wait"),
      content: text('{"state":"done","polls":4,"elapsed_seconds":120}'),
    },
    { line: "Monitor done · 4 polls / 120s", opens: true },
  ],
  [
    "Claude Code asks whether it may, and tells the name only as a title",
    { status: "pending", title: "mcp__orvek-monitor__monitor_list" },
    { line: "Listing monitors…", opens: true },
  ],
  [
    "a tool of a server that nobody knows",
    { ...claude("mcp__github__create_issue"), title: "mcp__github__create_issue", content: text("done") },
    { line: "github · create issue", opens: true },
  ],
  [
    "OpenCode stops one, which looks like asking for its state",
    {
      title: "orvek-monitor_monitor_stop",
      rawInput: { monitor_id: "7" },
      content: text('{"monitor_id":"7","state":"stopped","polls":4,"elapsed_seconds":120}'),
    },
    { line: "Monitor #7 stopped", opens: true },
  ],
  [
    "Pi lists those that can be read",
    {
      title: "orvek_monitor_monitor_list",
      content: text('{"monitors":[{"state":"done","polls":1,"elapsed_seconds":1},{"state":"paused"}]}'),
    },
    { line: "Monitors · 1", opens: true },
  ],
  [
    "an answer that is none",
    { rawInput: { command: "make", done_pattern: "OK" }, content: text("no more room") },
    { line: "Monitoring finished", opens: true },
  ],
  [
    "a command that its user hasn't allowed yet",
    { status: "pending", rawInput: { command: "make", done_pattern: "OK" } },
    { line: "Monitoring background task…", opens: true },
  ],
  [
    "a tool that nobody knows",
    { title: "frobnicate", kind: "other", rawInput: { a: 1 }, content: text("done") },
    { line: "frobnicate", opens: true },
  ],
];

// Vitest fills `%s` with the first item of the case, which the function itself has no use for.
test.each(CASES)("%s", (_, call, { line, opens }) => {
  // The case is spread last, so it can replace the status: those that wait for permission set it
  // to `pending` and expect a line that tells of something still going on.
  const raw = { toolCallId: "1", status: "completed", ...call };
  const times = { turnId: "1", createdAt: 0, updatedAt: 0 };
  // What the agent reported travels in `raw`; the fields around it are the same for each case and
  // have no part in what is expected.
  const message = { id: "1", type: "tool_call" as const, toolCallId: "1", raw, ...times };
  // Both halves are compared together, so a card with the right words still fails when it can be
  // opened with nothing to show, or the other way round.
  expect(readCard({ message, children: [] })).toEqual({ line, opens });
});

/**
 * The escapes that `readCard` turns back. The pattern there names the same four, so a sign that it
 * finds is in this table and the fallback beside it only satisfies the type.
 */
const SIGNS: Record<string, string> = { "&#x27;": "'", "&gt;": ">", "&lt;": "<", "&quot;": '"' };

/** What one sees of a closed card. */
function readCard(node: ToolCallNode): { line: string; opens: boolean } {
  // Static markup needs no browser and runs no effects, so the card comes out in its first state,
  // which is closed.
  const card = renderToStaticMarkup(createElement(ToolCallCard, { node, streaming: false }));
  // Tags go first and escapes are turned back last. In the other order the `<<'END'` of a Codex
  // command would look like the beginning of a tag and be cut out up to the next `>`. Each tag
  // becomes a space, so that neighbouring words don't run together, and then any run of white
  // space shrinks to one space. That is also why a command of several lines is expected on a
  // single line.
  const line = card
    .replace(/<[^>]*>/g, " ")
    .replace(/\s+/g, " ")
    .replace(/&(#x27|gt|lt|quot);/g, (sign) => SIGNS[sign] ?? sign)
    .trim();
  // A card that opens is known by its button. The raw markup is searched, where a "<button" within
  // the agent's own text would be written with `&lt;` and so can't be mistaken for one.
  return { line, opens: card.includes("<button") };
}

/** As the agents themselves have reported it; `scripts/record-work.ts` asks them again. A dash can't be opened. */
const RECORDED: Record<string, string[]> = {
  opencode: [
    "Create tides.md +1",
    "Read tides.md",
    "Edit tides.md +1 -1",
    "Run command wc -w tides.md",
    "Run command ls nowhere",
    "- Running · Make the change",
    "Asked user",
    "Search midnight",
    "Search *.md",
    "Loading skill tides",
    "Count the lines",
  ],
  "claude-code": [
    "Create tides.md +1",
    "Read tides.md",
    "Edit tides.md +1 -1",
    "Run command wc -w tides.md",
    "Run command ls nowhere",
    "Asked user",
    "Run command grep -rn midnight .",
    "- Loading skill tides",
    "Count the lines",
    "> Run command wc -l tides.md",
  ],
  codex: [
    "Run command cat > 'tides.md' <<'END' High water at noon END",
    "Read tides.md",
    "Run command node -e 'const [, path, from, to] = process.argv; const fs = require(\"fs\"); fs.writeFileSync(path, fs.readFileSync(path, \"utf8\").replace(from, () => to))' 'tides.md' 'noon' 'midnight'",
    "Run command wc -w tides.md",
    "Run command ls nowhere",
    "Asked user",
    "Run command grep -rn midnight .",
    "Read SKILL.md",
    "Edit tides.md +1 -1",
  ],
  pi: [
    "Create tides.md +1",
    "Read tides.md",
    "Edit tides.md +1 -1",
    "Run command wc -w tides.md",
    "Run command ls nowhere",
    "Asked user",
    "Run command grep -rn midnight .",
    "Skill doc tides · table.md",
    "- Create task Count the lines",
    "- Start task 1",
    "- Delegating to General-purpose",
    "> Run command wc -l tides.md",
  ],
};

// The key is both the name of the test and the name of the recording, so another agent here needs
// a file with the same name in `recorded-work`.
test.each(Object.entries(RECORDED))("the work of %s reads like sentences", (agent, lines) => {
  const file = join(import.meta.dirname, "..", "agents", "recorded-work", `${agent}.json`);
  // The type is only claimed: `JSON.parse` gives back `any`, and a recording of another shape
  // shows itself first in what is done with it below.
  const messages: ConversationMessage[] = JSON.parse(readFileSync(file, "utf8"));
  // Goes through the tree depth first, a call before those made within it, and adds one "> " for
  // each level. The command of a sub-agent thus becomes "> Run command wc -l tides.md" right after
  // the lines above it. The dash for a card that can't be opened comes after these signs. Nodes
  // that aren't tool calls are left out together with whatever they hold.
  const read = (nodes: TranscriptNode[], inside = ""): string[] =>
    nodes.filter(isToolCallNode).flatMap((node) => {
      // The same reader as in the single cases, so both tests mean the same by a line and by a
      // card that opens.
      const { line, opens } = readCard(node);
      return [`${inside}${opens ? "" : "- "}${line}`, ...read(node.children, `${inside}> `)];
    });
  // The turns are joined into one list and compared whole, so a step that is missing, extra or in
  // another place fails as much as a wrong word.
  expect(groupIntoTurns(messages).flatMap(({ body }) => read(body))).toEqual(lines);
});
