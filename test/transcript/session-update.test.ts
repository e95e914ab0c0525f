/*
 * Checks how the reports of a running session become the list of messages in a conversation. The
 * builders below make short reports, and `dialects` pairs runs of them with the list that they
 * must give. Each run is folded twice, once through `applySessionUpdate`, which returns a new
 * state, and once through `foldSessionUpdate`, which changes an array in place, and both must
 * agree. The last test starts from a conversation that already holds a message.
 */
import { expect, test } from "vitest";
import type { ConversationMessage } from "#service-api/messages.ts";
import { createMessageState } from "#transcript/message-state.ts";
import { applySessionUpdate, foldSessionUpdate } from "#transcript/session-update.ts";

type Update = Record<string, unknown>;

const text = (text: string) => ({ type: "text", text });
/**
 * `more` is spread last, so it can add a `messageId` or a `_meta`. Without a `messageId` the id is
 * made from the turn: "assistant-T", and "assistant-T-1" for the words after a tool call.
 */
const says = (said: string, more: Update = {}): Update => ({
  sessionUpdate: "agent_message_chunk",
  content: text(said),
  ...more,
});
/**
 * A thought's id ends in "-thinking", which keeps thought and answer apart when the agent gives
 * both the id "m".
 */
const thinks = (thought: string, more: Update = {}): Update => ({
  sessionUpdate: "agent_thought_chunk",
  content: text(thought),
  ...more,
});
const call = (toolCallId: string, more: Update = {}): Update => ({
  sessionUpdate: "tool_call",
  toolCallId,
  ...more,
});
/**
 * May come before the `tool_call` that it belongs to; both build one message. A null or empty
 * title leaves the earlier "Run" in place, whereas new `content` replaces the old instead of being
 * added to it.
 */
const callUpdate = (toolCallId: string, more: Update): Update => ({
  sessionUpdate: "tool_call_update",
  toolCallId,
  ...more,
});
/**
 * Nothing in this shape tells whether `data` is the whole output so far or just the next piece.
 * "ab" then "abcd", and "ab" then "cd", must both end as "abcd".
 */
const output = (data: string) => ({ _meta: { terminal_output: { data } } });

/**
 * Each entry holds a name, the reports in order and the messages expected. A new plan replaces the
 * one before under the same id; its entries without content are dropped, an unknown status such as
 * "done" becomes "pending" and an unknown priority becomes "medium". Words with a
 * `parentToolUseId` form messages of their own, so a sub-agent's text never runs into the agent's,
 * even when neither is named.
 */
const dialects: [string, { updates: unknown[]; list: object[] }][] = [
  [
    "an agent that names its messages and gives thought and answer one id",
    {
      updates: [
        thinks("Let me ", { messageId: "m" }),
        says("Hello", { messageId: "m" }),
        thinks("see", { messageId: "m" }),
        says(" you", { messageId: "m" }),
      ],
      list: [
        { id: "m-thinking", type: "thinking", content: "Let me see", turnId: "T" },
        { id: "m", type: "assistant", content: "Hello you", status: "streaming" },
      ],
    },
  ],
  [
    "an agent that names nothing: a tool call ends a message, a plan doesn't",
    {
      updates: [
        thinks("a"),
        thinks("b"),
        says("one"),
        { sessionUpdate: "plan", entries: [{ content: "first" }] },
        says(" more"),
        call("c1"),
        says("two"),
        thinks("c"),
      ],
      list: [
        { id: "thinking-T-thinking", content: "ab" },
        { id: "assistant-T", content: "one more" },
        { id: "tool-call-plan-T", kind: "plan" },
        { id: "tool-call-c1" },
        { id: "assistant-T-1", content: "two" },
        { id: "thinking-T-1-thinking", content: "c" },
      ],
    },
  ],
  [
    "a tool call reported piece by piece, beginning with an update",
    {
      updates: [
        callUpdate("c1", { title: "Run", kind: "execute", rawInput: { command: "ls" } }),
        call("c1", { title: "", status: "in_progress", content: [text("old")] }),
        callUpdate("c1", { status: "completed", title: null, rawInput: null, content: [text("new")] }),
      ],
      list: [
        {
          id: "tool-call-c1",
          title: "Run",
          kind: "execute",
          status: "completed",
          raw: { toolCallId: "c1", title: "Run", rawInput: { command: "ls" }, content: [text("new")] },
        },
      ],
    },
  ],
  [
    "terminal output told as a whole each time, and told in pieces",
    {
      updates: [
        call("whole", output("ab")),
        callUpdate("whole", output("abcd")),
        call("pieces", output("ab")),
        callUpdate("pieces", output("cd")),
        callUpdate("pieces", { status: "completed", _meta: { other: 1 } }),
      ],
      list: [
        { toolCallId: "whole", raw: { _meta: { terminal_output: { data: "abcd" } } } },
        { toolCallId: "pieces", raw: { _meta: { terminal_output: { data: "abcd" }, other: 1 } } },
      ],
    },
  ],
  [
    "a sub-agent's words between those of the agent itself",
    {
      updates: [
        call("task"),
        says("inner", { messageId: "s", _meta: { claudeCode: { parentToolUseId: "task" } } }),
        callUpdate("inner-call", { _meta: { piAcp: { parentToolUseId: "task" } } }),
        says("outer", { messageId: "m" }),
        says("unnamed inner", { _meta: { claudeCode: { parentToolUseId: "task" } } }),
        says("unnamed outer"),
      ],
      list: [
        { toolCallId: "task" },
        { id: "s", parentToolUseId: "task" },
        { toolCallId: "inner-call", parentToolUseId: "task" },
        { id: "m", content: "outer" },
        { content: "unnamed inner", parentToolUseId: "task" },
        { content: "unnamed outer" },
      ],
    },
  ],
  [
    "a plan told again, with entries that don't keep to the rules",
    {
      updates: [
        { sessionUpdate: "plan", entries: [{ content: "gone" }] },
        {
          sessionUpdate: "plan",
          entries: [
            { content: "" },
            { content: "a", status: "done", priority: "high" },
            { content: "b", status: "completed", priority: "urgent" },
          ],
        },
      ],
      list: [
        {
          toolCallId: "plan-T",
          title: "plan",
          status: "in_progress",
          raw: {
            rawInput: {
              todos: [
                { content: "a", status: "pending", priority: "high" },
                { content: "b", status: "completed", priority: "medium" },
              ],
            },
          },
        },
      ],
    },
  ],
  [
    "reports that don't concern the transcript, and broken ones",
    {
      updates: [
        { sessionUpdate: "usage_update", used: 1 },
        { sessionUpdate: "tool_call" },
        {},
        null,
        "text",
        [says("x")],
      ],
      list: [],
    },
  ],
];

test.each(dialects)("%s", (_name, { updates, list }) => {
  // Each call of `now` gives the next number, so the two ways of folding get equal times only if
  // they ask for the time equally often.
  let time = 0;
  const context = { turnId: "T", now: () => ++time };
  let state = createMessageState();
  for (const update of updates) {
    // `state` is kept by reference beside a deep copy; if the update changed the old state in
    // place, the two would differ.
    const before = { state, copy: structuredClone(state) };
    const result = applySessionUpdate(state, update, context);
    expect(before.state).toEqual(before.copy);
    // The same object has to come back exactly when nothing changed, so comparing references is
    // enough to notice a change. Ignored reports such as `null` or `usage_update` take this path.
    expect(result.state === state).toBe(result.changed.length === 0);
    state = result.state;
  }
  // Only the fields named in `list` are compared, but the number and order of messages must match.
  expect(state.messages).toMatchObject(list);

  // The clock starts again, or the second run would get later times and fail the comparison below.
  time = 0;
  const stored: ConversationMessage[] = [];
  for (const update of updates) foldSessionUpdate(stored, update, context);
  // The trip through JSON shows that the folded messages survive being written out and read back.
  expect(JSON.parse(JSON.stringify(stored))).toEqual(state.messages);
});

test("a completed answer that goes on is open again, and a call that was put away comes back whole", () => {
  // Turn "S" differs from the "T" of the context, which shows whether a message keeps the turn it
  // began in.
  const times = { turnId: "S", createdAt: 1, updatedAt: 1 };
  const messages: ConversationMessage[] = [
    { id: "m", type: "assistant", content: "Done.", status: "completed", ...times },
  ];
  // Left out of `messages` on purpose: `hydrate` is the only way to reach it.
  const stored: ConversationMessage = {
    id: "tool-call-old",
    type: "tool_call",
    toolCallId: "old",
    title: "Build",
    raw: { rawInput: { command: "make" } },
    ...times,
  };
  const context = {
    turnId: "T",
    now: () => 5,
    // Asked with the message's id, "tool-call-old", not with the bare `toolCallId` "old".
    hydrate: (id: string) => (id === stored.id ? stored : undefined),
  };
  foldSessionUpdate(messages, says(" Really.", { messageId: "m" }), context);
  // Brings nothing but a status, so the title and the command expected below can come only from
  // the stored call. It joins the list after "m" and stays in turn "S".
  foldSessionUpdate(messages, callUpdate("old", { status: "completed" }), context);
  expect(messages).toMatchObject([
    { content: "Done. Really.", status: "streaming", createdAt: 1, updatedAt: 5 },
    {
      title: "Build",
      status: "completed",
      turnId: "S",
      raw: { rawInput: { command: "make" }, status: "completed" },
    },
  ]);
});
