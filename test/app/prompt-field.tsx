/** A page with nothing but the field for a prompt, and what tests ask of it. */
import { createRef } from "react";
import { createRoot } from "react-dom/client";
import { PromptEditor, type PromptEditorHandle } from "#agent/view/composer/editor/prompt-editor.tsx";
import { SlashCommandMenu } from "#agent/view/composer/editor/slash-command-menu.tsx";

const field = createRef<PromptEditorHandle>();
const state = { field, text: "", sent: [] as string[] };
export type PromptFieldPage = typeof state;
Object.assign(globalThis, { state });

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
        state.sent.push(state.text);
        field.current?.clear();
      }}
    >
      <SlashCommandMenu
        commands={["review", "compact", "pdf:preview"].map((name) => ({ name, description: `Does ${name}` }))}
      />
    </PromptEditor>
    <button type="button">Elsewhere</button>
  </>,
);
