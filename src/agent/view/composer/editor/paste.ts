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

/** As one piece: a piece for each line would take seconds for a long log. */
export function $insertPlainText(selection: RangeSelection, text: string): void {
  const lines = text.replaceAll("\r\n", "\n");
  // A last line break inside a piece has no line of its own for the caret.
  const endsLine = lines.endsWith("\n");
  selection.insertText(endsLine ? lines.slice(0, -1) : lines);
  if (endsLine) selection.insertLineBreak();
}
