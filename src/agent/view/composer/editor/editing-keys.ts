import {
  $getSelection,
  $isNodeSelection,
  COMMAND_PRIORITY_CRITICAL,
  COMMAND_PRIORITY_HIGH,
  KEY_DOWN_COMMAND,
  KEY_ENTER_COMMAND,
  type LexicalEditor,
  mergeRegister,
} from "lexical";
import { submitsPrompt } from "./submits-prompt.ts";

/** Menus over the field hear Enter before it does. */
export function registerSubmitOnEnter(editor: LexicalEditor, submit: () => void) {
  return mergeRegister(
    editor.registerCommand(
      KEY_DOWN_COMMAND,
      // An input method's own Enter chooses nothing in menus, sends nothing and breaks no line.
      (event) => event.key === "Enter" && !event.shiftKey && !submitsPrompt(event),
      COMMAND_PRIORITY_CRITICAL,
    ),
    editor.registerCommand(
      KEY_ENTER_COMMAND,
      (event) => {
        if (!event || event.shiftKey) return false;
        event.preventDefault();
        submit();
        return true;
      },
      COMMAND_PRIORITY_HIGH,
    ),
  );
}

const MODIFIERS = new Set(["Shift", "Control", "Alt", "Meta"]);

/** To each key, a chip that is chosen as a whole is selected text: letters replace it, arrows leave it, and it can be copied. */
export function registerChipKeys(editor: LexicalEditor) {
  return editor.registerCommand(
    KEY_DOWN_COMMAND,
    (event) => {
      const selection = $getSelection();
      if (!$isNodeSelection(selection) || MODIFIERS.has(event.key)) return false;
      const [chip] = selection.getNodes();
      const place = chip?.getIndexWithinParent() ?? 0;
      chip?.getParent()?.select(place, place + 1);
      // The editor would still see no text to copy.
      return (event.ctrlKey || event.metaKey) && /^[cx]$/i.test(event.key);
    },
    COMMAND_PRIORITY_CRITICAL,
  );
}
