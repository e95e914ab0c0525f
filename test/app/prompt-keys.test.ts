/*
 * Checks which key events send a prompt: a plain Enter does, while one with Shift or one that
 * belongs to an input method does not.
 */
import { expect, test } from "vitest";
import { submitsPrompt } from "#agent/view/composer/editor/submits-prompt.ts";

const ENTER = { key: "Enter", shiftKey: false, isComposing: false, keyCode: 13 };

test.each([
  ["Enter", {}, true],
  ["Shift+Enter", { shiftKey: true }, false],
  ["Enter that picks a word of an input method", { isComposing: true, keyCode: 229 }, false],
  ["Enter that ends a composition, told only by its code", { keyCode: 229 }, false],
  ["another key", { key: "a", keyCode: 65 }, false],
])("%s", (_, event, sends) => {
  // A case names just what differs from a plain Enter.
  expect(submitsPrompt({ ...ENTER, ...event })).toBe(sends);
});
