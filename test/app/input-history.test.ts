/*
 * Checks the composer's input history: the steps through it, their ends and its limit.
 */
import { expect, test } from "vitest";
import {
  createInputHistory,
  pushInputHistory,
  seedInputHistory,
  stepInputHistory,
} from "#agent/view/composer/editor/input-history.ts";

test("the arrow keys go through what was entered, and back to what stood there", () => {
  let history = ["a", "b", "b"].reduce(pushInputHistory, createInputHistory());
  // Repeated "b" is kept once. The third step back finds nothing older, and the fifth overall
  // restores the draft "x".
  const seen = ([-1, -1, -1, 1, 1, 1] as const).map((direction) => {
    const step = stepInputHistory(history, direction, "x");
    history = step.history;
    return [step.text, step.handled];
  });
  expect(seen).toEqual([
    ["b", true],
    ["a", true],
    [undefined, true],
    ["b", true],
    ["x", true],
    [undefined, false],
  ]);
  const many = Array.from({ length: 60 }, (_, number) => `${number}`);
  // Older entries go in front, cut to fifty in all.
  expect(seedInputHistory(history, many).entries).toEqual([...many.slice(-48), "a", "b"]);
});
