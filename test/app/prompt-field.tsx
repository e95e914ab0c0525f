/** A page with nothing but the field for a prompt, and what tests ask of it. */
import { createRef } from "react";
import { createRoot } from "react-dom/client";
import type { MentionFile } from "#agent/view/composer/editor/chip-nodes.tsx";
import { FileMentionMenu } from "#agent/view/composer/editor/file-mention-menu.tsx";
import { PromptEditor, type PromptEditorHandle } from "#agent/view/composer/editor/prompt-editor.tsx";
import { SlashCommandMenu } from "#agent/view/composer/editor/slash-command-menu.tsx";

const field = createRef<PromptEditorHandle>();
/**
 * The page and its tests share this one object. `text` holds what the field last reported, `sent`
 * the submitted prompts in order, and `answerLate` does nothing until a search for "g" replaces
 * it.
 */
const state = { field, text: "", sent: [] as string[], answerLate() {} };
export type PromptFieldPage = typeof state;
// Made global so that code evaluated in the page can reach it by name.
Object.assign(globalThis, { state });

/** The first answer comes after the second. */
function searchFiles(query: string): Promise<MentionFile[]> {
  const file = { id: query, name: `${query}.md`, path: `docs/guide/${query}.md` };
  if (query === "fail") return Promise.reject(new Error("No disk"));
  return new Promise((resolve) => {
    // The promise for "g" stays open until `answerLate` is called, while other queries resolve at
    // once. Typing "gu" thus gets the answer for "gu" before the one for "g".
    if (query === "g") state.answerLate = () => resolve([file]);
    else resolve([file]);
  });
}

createRoot(document.body.appendChild(document.createElement("main"))).render(
  <>
    <PromptEditor
      ref={field}
      autoFocus
      placeholder="Prompt"
      onChange={(text) => {
        state.text = text;
      }}
      onEnterSubmit={() => {
        // Records the text before the field is cleared, because clearing may report a new one.
        state.sent.push(state.text);
        field.current?.clear();
      }}
    >
      <SlashCommandMenu
        commands={["review", "compact", "pdf:preview"].map((name) => ({ name, description: `Does ${name}` }))}
      />
      <FileMentionMenu onSearchFiles={searchFiles} />
    </PromptEditor>
    <button type="button">Elsewhere</button>
  </>,
);
