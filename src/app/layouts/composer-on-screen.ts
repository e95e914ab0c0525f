import { createRef } from "react";
import type { ConversationInputHandle } from "#agent/view/composer/conversation-input.tsx";

/** The prompt's field of the page on screen. Whatever stands beside the page puts things into it here. */
export const composerOnScreen = createRef<ConversationInputHandle>();

export function putIntoPrompt(insert: (composer: ConversationInputHandle) => void): void {
  const composer = composerOnScreen.current;
  if (!composer) return;
  insert(composer);
  // The menu or button that led here first takes the focus back.
  requestAnimationFrame(() => composer.focus());
}
