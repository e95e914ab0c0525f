import { LexicalComposer } from "@lexical/react/LexicalComposer";
import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import { ContentEditable } from "@lexical/react/LexicalContentEditable";
import { LexicalErrorBoundary } from "@lexical/react/LexicalErrorBoundary";
import { PlainTextPlugin } from "@lexical/react/LexicalPlainTextPlugin";
import {
  $createTextNode,
  $getNodeByKey,
  $getRoot,
  $getSelection,
  $isRangeSelection,
  $nodesOfType,
  $onUpdate,
  $setSelection,
  BLUR_COMMAND,
  COMMAND_PRIORITY_LOW,
  type EditorState,
  type LexicalEditor,
  mergeRegister,
  type RangeSelection,
} from "lexical";
import {
  type ReactNode,
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from "react";
import { classNames } from "#ui/class-names.ts";
import {
  AtFileNode,
  type ContextInfo,
  ContextInfoNode,
  type MentionFile,
  SlashCommandNode,
} from "./chip-nodes.tsx";
import { registerChipKeys, registerSubmitOnEnter } from "./editing-keys.ts";
import { $insertPlainText, registerPaste } from "./paste.ts";
import {
  $appendToPrompt,
  $insertAtCaret,
  $readPrompt,
  $replacePrompt,
  type LineComment,
  lineCommentNodes,
  parsePromptText,
} from "./prompt-document.ts";
import { registerWordHistory } from "./word-history.ts";

/** What others can do to a prompt that is being written. */
export interface PromptEditorHandle {
  /** Empties the field for good: undo doesn't bring back what was sent. */
  clear(): void;
  /** As it is, without chips, and without moving the focus. */
  setText(text: string): void;
  /** Answers the whole text, or nothing when the caret stands elsewhere. */
  insertTextAtSelection(text: string): string;
  insertFileMention(file: MentionFile): void;
  /** Once for each id. */
  insertContextInfo(info: ContextInfo): void;
  /** In place of what is written; undo brings that back. */
  insertPrompt(text: string): void;
  insertSlashTrigger(): void;
  insertLineComment(comment: LineComment): void;
  /** Moves the focus before it returns, with the caret where it was. */
  focus(): void;
  blur(): void;
}

export interface PromptEditorProps {
  ref?: Ref<PromptEditorHandle>;
  /** Read once. */
  initialText?: string;
  /** The same with its chips, where that is known. */
  initialDocument?: EditorState;
  placeholder: string;
  disabled?: boolean;
  autoFocus?: boolean;
  className?: string;
  onChange(text: string, document: EditorState): void;
  onEnterSubmit?(): void;
  /** Menus that belong to the field. */
  children?: ReactNode;
}

/** The field for a prompt: text with chips in it, which leaves it as plain text. */
export function PromptEditor({
  initialText = "",
  initialDocument,
  disabled = false,
  ...surface
}: PromptEditorProps) {
  return (
    <LexicalComposer
      initialConfig={{
        namespace: "VantrelEditor",
        nodes: [SlashCommandNode, AtFileNode, ContextInfoNode],
        editable: !disabled,
        // Without its caret, which would take the focus.
        editorState: initialDocument?.clone(null) ?? (() => $showText(initialText)),
        onError(error) {
          console.error(error);
          throw error;
        },
      }}
    >
      <Surface disabled={disabled} {...surface} />
    </LexicalComposer>
  );
}

function Surface({
  ref,
  placeholder,
  disabled = false,
  autoFocus = false,
  className,
  onChange,
  onEnterSubmit,
  children,
}: PromptEditorProps) {
  const [editor] = useLexicalComposerContext();
  const history = useRef<ReturnType<typeof registerWordHistory>>(null);
  const lastCaret = useLastCaret(editor);
  const tellChange = useEffectEvent(onChange);
  const submit = useEffectEvent(() => onEnterSubmit?.());

  useLayoutEffect(() => {
    history.current = registerWordHistory(editor);
    return mergeRegister(
      history.current.stop,
      registerChipKeys(editor),
      registerPaste(editor),
      editor.registerUpdateListener(({ editorState, dirtyElements, dirtyLeaves }) => {
        if (dirtyElements.size + dirtyLeaves.size > 0) tellChange(editorState.read($readPrompt), editorState);
      }),
    );
  }, [editor]);
  const submits = onEnterSubmit !== undefined;
  useLayoutEffect(
    () => (submits ? registerSubmitOnEnter(editor, () => submit()) : undefined),
    [editor, submits],
  );
  useLayoutEffect(() => editor.setEditable(!disabled), [editor, disabled]);

  function focus() {
    const field = editor.getRootElement();
    if (!field || document.activeElement === field) return;
    field.focus({ preventScroll: true });
    change(() => $restoreCaret(lastCaret.current));
  }

  /** Before it returns, so that a key press that is under way finds the caret. */
  function change(edit: () => void) {
    editor.update(edit, { discrete: true });
  }

  function insert(edit: () => void) {
    change(edit);
    editor.getRootElement()?.focus();
  }

  useImperativeHandle(ref, () => ({
    clear: () =>
      change(() => {
        $showText("");
        $onUpdate(() => history.current?.forget());
      }),
    setText: (text) => change(() => $showText(text)),
    insertTextAtSelection(text) {
      let whole = "";
      change(() => {
        const selection = $getSelection();
        if (!$isRangeSelection(selection)) return;
        $insertPlainText(selection, text);
        whole = $readPrompt();
      });
      return whole;
    },
    insertFileMention: (file) => insert(() => $insertAtCaret([new AtFileNode(file), $createTextNode(" ")])),
    insertContextInfo: (info) =>
      insert(() => {
        const isThere = $nodesOfType(ContextInfoNode).some((node) => node.__fields.id === info.id);
        if (!isThere) $insertAtCaret([new ContextInfoNode(info), $createTextNode(" ")]);
      }),
    insertPrompt: (text) => insert(() => $replacePrompt(parsePromptText(text))),
    insertSlashTrigger() {
      focus();
      // Within a word it would open no menu.
      change(() => $insertAtCaret([$createTextNode($isCaretAtWord() ? " /" : "/")]));
    },
    insertLineComment: (comment) => insert(() => $appendToPrompt(lineCommentNodes(comment))),
    focus,
    blur: () => editor.getRootElement()?.blur(),
  }));

  // biome-ignore lint/correctness/useExhaustiveDependencies: only the first drawing takes the focus
  useEffect(() => {
    if (autoFocus && !disabled) focus();
  }, []);

  return (
    <>
      {children}
      <div className={classNames("relative flex flex-col text-base", className)}>
        <PlainTextPlugin
          ErrorBoundary={LexicalErrorBoundary}
          contentEditable={
            <ContentEditable
              aria-label={placeholder}
              aria-placeholder={placeholder}
              aria-multiline
              aria-disabled={disabled || undefined}
              dir="auto"
              className="max-h-[40vh] flex-1 overflow-y-auto px-4 pt-3.5 pb-1.5 outline-none [overflow-wrap:anywhere]"
              placeholder={
                <p
                  aria-hidden
                  className="pointer-events-none absolute inset-x-4 top-3.5 truncate text-muted-foreground"
                >
                  {placeholder}
                </p>
              }
            />
          }
        />
      </div>
    </>
  );
}

function $showText(text: string): void {
  const hasCaret = $getSelection() !== null;
  const end = $replacePrompt([]);
  if (text) $insertPlainText(end, text);
  if (!hasCaret) $setSelection(null);
}

/**
 * The field lets go of its selection with the focus, so that no chip stays chosen and what others put in goes to the end. Who
 * comes back to write goes on where they were.
 */
function useLastCaret(editor: LexicalEditor) {
  const lastCaret = useRef<RangeSelection>(null);
  useLayoutEffect(
    () =>
      editor.registerCommand(
        BLUR_COMMAND,
        () => {
          // Another program's window took over: this field still has the focus within its own.
          if (document.activeElement === editor.getRootElement()) return false;
          const selection = $getSelection();
          lastCaret.current = $isRangeSelection(selection) ? selection.clone() : null;
          $setSelection(null);
          return false;
        },
        COMMAND_PRIORITY_LOW,
      ),
    [editor],
  );
  return lastCaret;
}

function $restoreCaret(caret: RangeSelection | null): void {
  const isThere = caret && $getNodeByKey(caret.anchor.key) && $getNodeByKey(caret.focus.key);
  if (isThere) $setSelection(caret.clone());
  else $getRoot().selectEnd();
}

function $isCaretAtWord(): boolean {
  const selection = $getSelection();
  if (!$isRangeSelection(selection)) return false;
  const { type, offset } = selection.anchor;
  return type === "text" && /\S/.test(selection.anchor.getNode().getTextContent()[offset - 1] ?? "");
}
