/** What the reader of a conversation sees of a watched command. */

import i18next from "i18next";
import { type ComponentType, createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { initReactI18next } from "react-i18next";
import { expect, test } from "vitest";
import { tables } from "#app/translations/tables.ts";
import { MonitorCallBody, MonitorListBody } from "#plugins/monitor/screens/bodies.tsx";
import { monitorUi } from "#plugins/monitor/screens/index.tsx";
import type { ToolCallView } from "#transcript/tool-calls/readers.ts";

// The tables have to be loaded before a component is drawn, because the expected words are the
// English ones. React escapes text by itself, so escaping here as well would do it twice.
await i18next.use(initReactI18next).init({
  lng: "en",
  resources: { en: tables.en },
  interpolation: { escapeValue: false },
});

const RUNNING = { state: "running", polls: 2, elapsed_seconds: 300 };

/**
 * Puts the answer into a view as the text content of a finished call, renders that to static
 * markup and reduces it to its words. Fields in `call` replace the defaults of the view, `more`
 * adds further props.
 */
function draw<More extends object>(
  Part: ComponentType<{ view: ToolCallView } & More>,
  answer: unknown,
  call: Partial<ToolCallView> = {},
  more = {} as More,
) {
  const text = typeof answer === "string" ? answer : JSON.stringify(answer);
  // An absent answer leaves the view without content, as for a call that has not answered yet.
  const content = answer ? [{ type: "content" as const, content: { type: "text", text } }] : undefined;
  const view = { kind: "other", toolCallId: "1", status: "completed", content, ...call };
  const markup = renderToStaticMarkup(createElement(Part, { ...more, view }));
  // Each tag becomes a space, so that words of neighbouring elements do not run together. Entities
  // are left as they are, which is why a quotation mark is expected as &quot; below.
  const words = markup.replace(/<[^>]*>/g, " ").replace(/\s+/g, " ");
  // The dots have no text and are counted by their size class. Without a dot the match is null and
  // the count undefined, not 0.
  return { words: words.trim(), dots: markup.match(/size-\[5px\]/g)?.length };
}

// The dots stop at 30, with an ellipsis in front for 45 polls, and there is one even for 0 polls.
// Silence is told from 60 seconds on and rounded, so 5400 seconds, or 1.5 hours, read as 2h; new
// output takes its place. A count of dropped lines stands in for the remark on truncation. An
// answer whose polls are a string is not taken for a monitor and is shown raw.
test.each([
  [{ ...RUNNING, polls: 45 }, 30, "… still running 45 polls / 300s"],
  [{ ...RUNNING, polls: 0 }, 1, "still running 0 polls / 300s"],
  [{ ...RUNNING, silent_seconds: 59 }, 2, "still running 2 polls / 300s"],
  [{ ...RUNNING, silent_seconds: 60 }, 2, "still running 2 polls / 300s quiet 1m"],
  [{ ...RUNNING, silent_seconds: 5400 }, 2, "still running 2 polls / 300s quiet 2h"],
  [{ ...RUNNING, silent_seconds: 90, output_changed: true }, 2, "still running 2 polls / 300s new output"],
  [
    {
      ...RUNNING,
      state: "failed",
      silent_seconds: 90,
      matched: "FAILED",
      dropped_lines: 12,
      output_truncated: true,
    },
    2,
    "failed 2 polls / 300s FAILED 12 lines dropped",
  ],
  [
    { ...RUNNING, state: "done", output_truncated: true, command: "make", last_output: "", new_output: "OK" },
    2,
    "done 2 polls / 300s output truncated $ make OK",
  ],
  [
    { ...RUNNING, polls: "2" },
    undefined,
    "Terminal {&quot;state&quot;:&quot;running&quot;,&quot;polls&quot;:&quot;2&quot;,&quot;elapsed_seconds&quot;:300}",
  ],
])("%j", (result, dots, words) => {
  expect(draw(MonitorCallBody, result)).toEqual({ words, dots });
});

test.each([
  ["completed", { ...RUNNING, monitor_id: "7" }, "Monitor #7 started"],
  ["completed", undefined, "Monitor started"],
  ["refused", undefined, "Starting background monitor…"],
  ["failed", "too many running monitors", "Starting background monitor…"],
])("a start that was %s is labelled as what it is", (status, answer, words) => {
  const entry = monitorUi.toolUi?.presenters?.find(({ tool }) => tool === "monitor_start");
  // Fails with a plain reason if the presenter is missing, and lets the compiler know below that
  // there is a label.
  if (!entry?.Label) throw new Error("It has no label.");
  expect(draw(entry.Label, answer, { status }, { entry }).words).toBe(words);
});

test("while nothing is known yet, one sees the command and how often it will run", () => {
  const call = { status: "in_progress", streaming: true, rawInput: { command: "make", interval_seconds: 5 } };
  expect(draw(MonitorCallBody, undefined, call).words).toBe("$ make Running… polling every 5s (cap 50s)");
});

test("a list tells each command with its state, or that there is none", () => {
  // The second entry has neither an id nor a command and leaves no trace in the list. A list of
  // nothing but such entries counts as empty, while text that is no list at all is shown as it
  // came.
  const monitors = [{ ...RUNNING, monitor_id: "3", command: "make" }, { state: "paused" }];
  expect(draw(MonitorListBody, { monitors }).words).toBe("#3 make still running 2 polls / 300s");
  expect(draw(MonitorListBody, { monitors: [{ state: "done" }] }).words).toBe(
    "No monitors in this conversation",
  );
  expect(draw(MonitorListBody, "broken").words).toBe("Terminal broken");
});
