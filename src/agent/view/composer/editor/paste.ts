import { $generateNodesFromDOM } from "@lexical/html";
import {
  $addUpdateTag,
  $getSelection,
  $isRangeSelection,
  $isTextNode,
  COMMAND_PRIORITY_LOW,
  type LexicalEditor,
  PASTE_COMMAND,
  PASTE_TAG,
  type RangeSelection,
} from "lexical";
import { holdsCopiedChips } from "./chip-nodes.tsx";

/** Pasted text comes without its look, and chips that were copied here stay chips. */
export function registerPaste(editor: LexicalEditor) {
  return editor.registerCommand(
    PASTE_COMMAND,
    (event) => {
      const data = "clipboardData" in event ? event.clipboardData : null;
      const selection = $getSelection();
      if (!data || !$isRangeSelection(selection)) return false;
      event.preventDefault();
      $addUpdateTag(PASTE_TAG);
      const html = data.getData("text/html");
      if (holdsCopiedChips(html)) $insertCopied(editor, selection, html);
      else $insertPlainText(selection, data.getData("text/plain"));
      return true;
    },
    COMMAND_PRIORITY_LOW,
  );
}

function $insertCopied(editor: LexicalEditor, selection: RangeSelection, html: string): void {
  const nodes = $generateNodesFromDOM(editor, new DOMParser().parseFromString(html, "text/html"));
  for (const node of nodes) if ($isTextNode(node)) node.setFormat(0).setStyle("");
  selection.insertNodes(nodes);
}

/** Lines that are laid out again with each letter in one of them. */
const BLOCK_LINES = 100;

/** In large pieces: one for each line would take seconds for a long log, and in a single one so would a letter. */
export function $insertPlainText(selection: RangeSelection, text: string): void {
  const lines = text.replaceAll("\r\n", "\n").split("\n");
  // A last line break inside a piece has no line of its own for the caret.
  const endsLine = lines.length > 1 && lines.at(-1) === "";
  if (endsLine) lines.pop();
  for (let start = 0; start < lines.length; start += BLOCK_LINES) {
    if (start > 0) selection.insertParagraph();
    selection.insertText(lines.slice(start, start + BLOCK_LINES).join("\n"));
  }
  if (endsLine) selection.insertLineBreak();
}
