import { useLexicalComposerContext } from "@lexical/react/LexicalComposerContext";
import {
  $createTextNode,
  $getSelection,
  $isRangeSelection,
  $isTextNode,
  COMMAND_PRIORITY_CRITICAL,
  KEY_DOWN_COMMAND,
  type LexicalNode,
  type RangeSelection,
} from "lexical";
import {
  type ReactNode,
  useEffect,
  useEffectEvent,
  useId,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from "react";
import { classNames } from "#ui/class-names.ts";
import { menuPanel, menuRow } from "#ui/menu.tsx";
import { submitsPrompt } from "./submits-prompt.ts";

interface TypeaheadMenuProps<Option> {
  label: string;
  title: string;
  emptyText: string;
  /** Those that fit what is written after the trigger. */
  options: readonly Option[];
  keyOf(option: Option): string;
  /** Takes the place of what was typed. */
  toChip(option: Option): LexicalNode;
  /** Draws one. */
  children(option: Option): ReactNode;
}

/**
 * What is written between the trigger and the caret; undefined where no word begins with it. The answer is there before the next
 * key: otherwise a quick Enter would send a half-written name.
 */
export function useQuery(trigger: string): string | undefined {
  const [editor] = useLexicalComposerContext();
  return useSyncExternalStore(
    (onChange) => editor.registerUpdateListener(onChange),
    () => editor.getEditorState().read(() => $findQuery(trigger)?.query),
  );
}

/** A list over the prompt's card from which a chip is chosen, without leaving the field. Escape closes it for this word. */
export function TypeaheadMenu<Option>({
  trigger,
  ...menu
}: TypeaheadMenuProps<Option> & { trigger: string }) {
  const query = useQuery(trigger);
  const [isClosed, setIsClosed] = useState(false);
  if (query === undefined && isClosed) setIsClosed(false);
  if (query === undefined || isClosed) return null;
  return <List {...menu} key={query} trigger={trigger} onClose={() => setIsClosed(true)} />;
}

function List<Option>({
  trigger,
  label,
  title,
  emptyText,
  options,
  keyOf,
  toChip,
  children,
  onClose,
}: TypeaheadMenuProps<Option> & { trigger: string; onClose(): void }) {
  const [editor] = useLexicalComposerContext();
  const id = useId();
  const [highlighted, setHighlighted] = useState(0);

  function choose(option: Option) {
    editor.update(() => {
      const found = $findQuery(trigger);
      found?.selection.anchor.set(found.selection.anchor.key, found.start, "text");
      found?.selection.insertNodes([toChip(option), $createTextNode(" ")]);
    });
  }

  function highlight(index: number) {
    setHighlighted(index);
    document.getElementById(`${id}-${index}`)?.scrollIntoView({ block: "nearest" });
  }

  const hearKey = useEffectEvent((event: KeyboardEvent): boolean => {
    const current = options[highlighted];
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (event.key === "Escape") onClose();
    else if (step && current) highlight((highlighted + step + options.length) % options.length);
    else if (current && (submitsPrompt(event) || (event.key === "Tab" && !event.shiftKey))) choose(current);
    else return false;
    event.preventDefault();
    return true;
  });
  useLayoutEffect(
    () => editor.registerCommand(KEY_DOWN_COMMAND, (event) => hearKey(event), COMMAND_PRIORITY_CRITICAL),
    [editor],
  );

  // The focus stays in the field, which tells where in the list its writer is.
  useEffect(() => {
    const field = editor.getRootElement();
    field?.setAttribute("aria-controls", id);
    field?.setAttribute("aria-activedescendant", `${id}-${highlighted}`);
    return () => {
      field?.removeAttribute("aria-controls");
      field?.removeAttribute("aria-activedescendant");
    };
  }, [editor, id, highlighted]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whoever clicks here goes on writing
    <div
      className={classNames(
        menuPanel,
        "absolute inset-x-0 bottom-full z-10 mb-2 max-h-[min(18rem,40vh)] max-w-none",
      )}
      onMouseDown={(event) => event.preventDefault()}
    >
      <p className="px-2 pt-1.5 pb-1 font-medium text-muted-foreground text-xs">{title}</p>
      {options.length === 0 && <p className="px-2 pb-1.5 text-muted-foreground">{emptyText}</p>}
      <div id={id} role="listbox" aria-label={label}>
        {options.map((option, index) => (
          // biome-ignore lint/a11y/useKeyWithClickEvents: the field hears the keys
          // biome-ignore lint/a11y/useFocusableInteractive: the field keeps the focus
          <div
            key={keyOf(option)}
            id={`${id}-${index}`}
            role="option"
            aria-selected={index === highlighted}
            data-highlighted={index === highlighted || undefined}
            className={menuRow}
            onPointerMove={() => setHighlighted(index)}
            onClick={() => choose(option)}
          >
            {children(option)}
          </div>
        ))}
      </div>
    </div>
  );
}

/** Longer words are no names. */
const LONGEST_QUERY = 80;

interface FoundQuery {
  query: string;
  /** Where the trigger stands in the caret's piece of text. */
  start: number;
  selection: RangeSelection;
}

function $findQuery(trigger: string): FoundQuery | undefined {
  const selection = $getSelection();
  if (!$isRangeSelection(selection) || !selection.isCollapsed()) return;
  const node = selection.anchor.getNode();
  if (!$isTextNode(node)) return;
  const { offset } = selection.anchor;
  const word = node
    .getTextContent()
    .slice(Math.max(0, offset - LONGEST_QUERY), offset)
    .split(/[\s(]/)
    .at(-1);
  if (!word?.startsWith(trigger) || word.includes(trigger, 1)) return;
  return { query: word.slice(trigger.length), start: offset - word.length, selection };
}
