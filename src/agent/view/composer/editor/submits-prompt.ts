/** What an input method's own Enter carries as its key code. */
const COMPOSING_KEY_CODE = 229;

/**
 * Enter sends, with Shift it breaks the line. While an input method composes a word, Enter belongs to it; some report
 * that only by the key code, because their composition ends with this very key.
 */
export function submitsPrompt(
  event: Pick<KeyboardEvent, "key" | "shiftKey" | "isComposing" | "keyCode">,
): boolean {
  return (
    event.key === "Enter" && !event.shiftKey && !event.isComposing && event.keyCode !== COMPOSING_KEY_CODE
  );
}
