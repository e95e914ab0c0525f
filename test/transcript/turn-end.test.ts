/*
 * Checks how a turn is closed over a plain list of messages, whether it is interrupted, fails, or
 * finishes with a stop reason. The fixtures stamp their messages with turn "T" and time 1, while
 * the context's clock stands at 9, so a message made at the close can be told from one that was
 * there before. Results are compared by position, because a new answer has to stand at the right
 * place.
 */
import { expect, test } from "vitest";
import type { ConversationMessage } from "#service-api/messages.ts";
import { turnOutcome } from "#transcript/message-readers.ts";
import { failTurn, finishTurn, interruptTurn } from "#transcript/turn-end.ts";

const times = { turnId: "T", createdAt: 1, updatedAt: 1 };
const user: ConversationMessage = { id: "u", type: "user", content: "Go", status: "sent", ...times };
/**
 * `more` is spread last, so a case can override the status or add a parent.
 */
const answer = (id: string, more = {}): ConversationMessage => ({
  id,
  type: "assistant",
  content: "Text",
  status: "streaming",
  ...times,
  ...more,
});
/**
 * The status stands at the top and again in `raw`, so a test can see that both change together.
 */
const call = (id: string, status: string, kind?: string): ConversationMessage => ({
  id,
  type: "tool_call",
  toolCallId: id,
  status,
  ...(kind && { kind }),
  raw: { status },
  ...times,
});
const context = { turnId: "T", now: () => 9 };

test("an early end settles what was open and shows on the turn's own answer", () => {
  const list = [
    user,
    answer("a"),
    answer("nested", { parentToolUseId: "x" }),
    call("x", "in_progress"),
    call("y", "completed"),
    call("p", "in_progress", "plan"),
  ];
  // The open call x fails, but the open plan p counts as completed. The partial match checks just
  // the status of the nested answer.
  expect(interruptTurn(list, context)).toMatchObject([
    user,
    { id: "a", status: "completed", stopReason: "user_cancel", isFinal: true },
    { id: "nested", status: "completed" },
    { id: "x", status: "failed", raw: { status: "failed" } },
    list[4],
    { id: "p", status: "completed" },
  ]);
});

test("a turn without an answer gets one of its own, again and again", () => {
  const earlier = answer("a", { status: "completed" });
  const once = interruptTurn([user, earlier, { ...user, id: "u2" }], context);
  const twice = interruptTurn([...once, { ...user, id: "u3" }], context);
  expect(twice.map(({ id }) => id)).toEqual([
    "u",
    "a",
    "u2",
    "assistant-interrupted",
    "u3",
    "assistant-interrupted-1",
  ]);
  // An answer from before the latest user message is handed on as the same object, not a copy.
  expect(twice[1]).toBe(earlier);
  // Here the last turn has its answer already, so another interrupt adds nothing.
  expect(interruptTurn(twice, context)).toHaveLength(twice.length);

  const failed = failTurn(
    [user],
    { error: "No key", errorKind: "model_auth_failed", stopReason: "" },
    context,
  );
  expect(failed[1]).toEqual({
    id: "assistant-failed-9",
    type: "assistant",
    content: "",
    status: "completed",
    isFinal: true,
    error: "No key",
    errorKind: "model_auth_failed",
    turnId: "T",
    createdAt: 9,
    updatedAt: 9,
  });
});

test.each([
  ["end_turn", "completed", "in_progress"],
  ["cancelled", "interrupted", "failed"],
  ["max_tokens", "failed", "failed"],
] as const)("a turn that answers %s counts as %s", (stopReason, outcome, openCall) => {
  // Just end_turn leaves the open call x as it was; the other two reasons settle it as failed.
  const [, last, tool] = finishTurn([user, answer("a"), call("x", "in_progress")], stopReason, context);
  expect(last).toMatchObject({ isFinal: true });
  expect(turnOutcome(last as never)).toBe(outcome);
  expect(tool).toMatchObject({ status: openCall });
});
