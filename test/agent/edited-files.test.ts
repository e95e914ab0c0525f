/*
 * Checks how edits are summed up per file and from which line a diff is counted.
 */
import { expect, test } from "vitest";
import { deriveEditedFiles } from "#agent/view/transcript/edited-files.ts";
import type { ToolCallMessage } from "#service-api/messages.ts";
import { firstLineOf } from "#transcript/tool-calls/readers.ts";

const edit = (path: string, oldText: string | null, newText: string, status = "completed") =>
  ({
    type: "tool_call",
    raw: { kind: "edit", status, content: [{ type: "diff", path, oldText, newText }] },
  }) as unknown as ToolCallMessage;

test("an agent's own edits tell which files it has changed, the latest last", () => {
  const files = deriveEditedFiles([
    edit("/w/a.py", "one\n", "two\n"),
    edit("/w/b.py", null, "new\n"),
    edit("/w/a.py", "three\n", ""),
    edit("/w/c.py", "never", "happened", "failed"),
    edit("/w/notes.md", "a document", "is looked at"),
  ]);
  // `a.py` adds up two diffs: "one" and "three" removed, "two" added, so 1 and 2. Its second edit
  // moves it behind `b.py`, which had no old text and so no deletions. The failed edit and the
  // Markdown document don't count.
  expect(
    files.map(({ name, additions, deletions, diffs }) => [name, additions, deletions, diffs.length]),
  ).toEqual([
    ["b.py", 1, 0, 1],
    ["a.py", 1, 2, 2],
  ]);
});

test.each([
  ["an agent that tells the place", { locations: [{ path: "/w/a.py", line: 7 }] }, 7],
  ["a piece of a file from who knows where", { rawInput: { edits: [{ oldText: 'say "hi"' }] } }, null],
  ["a whole file", { rawInput: { path: "/w/a.py" } }, 1],
])("lines are counted from where they stand: %s", (_, call, firstLine) => {
  // The diff is the same in each row; only the call differs. A given line wins, a mere fragment
  // has no known place, and a whole file starts at 1.
  expect(firstLineOf({ type: "diff", path: "/w/a.py", oldText: 'say "hi"', newText: "" }, call)).toBe(
    firstLine,
  );
});
