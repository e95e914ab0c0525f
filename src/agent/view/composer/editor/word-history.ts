import { createEmptyHistoryState, registerHistory } from "@lexical/history";
import {
  $addUpdateTag,
  $getRoot,
  $getSelection,
  $isRangeSelection,
  HISTORIC_TAG,
  HISTORY_MERGE_TAG,
  HISTORY_PUSH_TAG,
  type LexicalEditor,
  mergeRegister,
  TextNode,
} from "lexical";

/** One step takes back one word, however slowly it was typed. */
export function registerWordHistory(editor: LexicalEditor) {
  const history = createEmptyHistoryState();

  /** Nothing that was written until now can be brought back: it was sent. */
  function forget() {
    history.undoStack = [];
    history.redoStack = [];
    // Without a state to return to, the first change could not be taken back.
    history.current = { editor, editorState: editor.getEditorState() };
  }
  forget();

  const stop = mergeRegister(
    registerHistory(editor, history, Number.POSITIVE_INFINITY),
    editor.registerNodeTransform(TextNode, (node) => {
      if (beginsWord(node)) $addUpdateTag(HISTORY_PUSH_TAG);
    }),
    editor.registerUpdateListener(({ tags, editorState }) => {
      // A state from before the first click has no caret, and without one nobody can go on writing.
      if (tags.has(HISTORIC_TAG) && !editorState.read($getSelection))
        editor.update(() => $getRoot().selectEnd(), { tag: HISTORY_MERGE_TAG });
    }),
  );
  return { forget, stop };
}

/** Whether the caret stands right behind the first letter of a word. */
function beginsWord(node: TextNode): boolean {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || selection.anchor.key !== node.getKey()) return false;
  const { offset } = selection.anchor;
  return /^\s?\S$/.test(node.getTextContent().slice(Math.max(0, offset - 2), offset));
}
