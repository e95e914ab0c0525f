import type { EditorState } from "lexical";
import { ArrowUp, Square } from "lucide-react";
import {
  type ReactNode,
  type Ref,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from "react";
import { useTranslation } from "react-i18next";
import type { SlashCommand } from "#service-api/conversations.ts";
import { classNames } from "#ui/class-names.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { useJustArrived } from "#ui/just-arrived.ts";
import { pageKeyIsFree, startsTyping } from "#ui/page-keys.ts";
import { useDraftStore } from "../../stores/draft-store.ts";
import { AddMenu } from "./add-menu.tsx";
import { AttachmentChips, useComposerAttachments } from "./attachments.tsx";
import { FileMentionMenu, type SearchFiles } from "./editor/file-mention-menu.tsx";
import { PromptEditor, type PromptEditorHandle } from "./editor/prompt-editor.tsx";
import { SlashCommandMenu } from "./editor/slash-command-menu.tsx";

/** How other parts of the window put something into the prompt. */
export type ConversationInputHandle = Pick<
  PromptEditorHandle,
  "focus" | "insertPrompt" | "insertFileMention" | "insertLineComment" | "insertContextInfo"
>;

export interface ConversationInputProps {
  ref?: Ref<ConversationInputHandle>;
  /** What is written and attached is kept there. Make the composer anew for another one. */
  draftId: string;
  /** The first letter is written. */
  onBegin?(): void;
  /** Gets the trimmed text. Whoever sends it takes the draft out of its store. */
  onSend(text: string): void;
  /** The same while the agent answers; without it the prompt stays in the field. */
  onQueueSend?(text: string): void;
  onCancel?(): void;
  disabled?: boolean;
  /** False while one may write but nobody is there to read. */
  canSend?: boolean;
  isStreaming?: boolean;
  isCancelling?: boolean;
  placeholder?: string;
  autoFocus?: boolean;
  /** What the agent can be told to do by name. */
  slashCommands?: readonly SlashCommand[];
  /** Turns on the menu of files to mention. */
  onSearchFiles?: SearchFiles;
  /** Leads to where plug-ins are installed. */
  onOpenPlugins?(): void;
  /** Before the button. */
  rightTools?: ReactNode;
  /** A strip under the card. */
  footerTools?: ReactNode;
  editorClassName?: string;
}

const NO_COMMANDS: readonly SlashCommand[] = [];

/** The card in which a prompt is written, sent, and its turn stopped. */
export function ConversationInput({
  ref,
  draftId,
  onBegin,
  onSend,
  onQueueSend,
  onCancel,
  disabled: isLocked = false,
  canSend = true,
  isStreaming = false,
  isCancelling = false,
  placeholder = "Type a message...",
  autoFocus,
  slashCommands = NO_COMMANDS,
  onSearchFiles,
  onOpenPlugins,
  rightTools,
  footerTools,
  editorClassName,
}: ConversationInputProps) {
  const editor = useRef<PromptEditorHandle>(null);
  useImperativeHandle(ref, () => editor.current as PromptEditorHandle, []);
  const [initial] = useState(() => useDraftStore.getState().getDraft(draftId));
  const keepText = useDraftText(draftId, initial.text, editor);
  const isBlank = useDraftStore((state) => state.getDraft(draftId).text.trim() === "");
  const { attachments, add, remove } = useComposerAttachments(draftId);
  const disabled = isLocked || attachments.some(({ status }) => status === "uploading");

  const card = useRef<HTMLDivElement>(null);
  useEffect(() => {
    /** Whoever has just chosen something in the card, or clicked beside it, goes on writing without looking for the field. */
    function catchLetter(event: KeyboardEvent) {
      const place = event.target as Node;
      const isNear = place === document.body || card.current?.contains(place);
      if (startsTyping(event) && isNear && pageKeyIsFree(event)) editor.current?.focus();
    }
    document.addEventListener("keydown", catchLetter);
    return () => document.removeEventListener("keydown", catchLetter);
  }, []);

  function attach(files: Iterable<File>) {
    add([...files]);
    editor.current?.focus();
  }

  function submitComposer() {
    const prompt = useDraftStore.getState().getDraft(draftId).text.trim();
    if (prompt === "" || disabled || !canSend || isCancelling) return;
    if (isStreaming) onQueueSend?.(prompt);
    else onSend(prompt);
    editor.current?.focus();
  }

  return (
    <div
      ref={card}
      className={classNames("rounded-3xl", footerTools && "bg-muted inset-ring inset-ring-border")}
    >
      <FileTarget
        disabled={disabled}
        onFiles={attach}
        className={classNames(
          "relative flex flex-col rounded-3xl bg-card shadow-[0_1px_2px_oklch(0.25_0.03_262/5%),0_8px_24px_-12px_oklch(0.25_0.03_262/14%)] ring ring-input dark:shadow-[0_8px_24px_-8px_oklch(0_0_0/40%)]",
          "transition-shadow duration-100 focus-within:ring-foreground/30",
        )}
      >
        <AttachmentChips attachments={attachments} onRemove={remove} />
        <PromptEditor
          ref={editor}
          initialText={initial.text}
          initialDocument={initial.document}
          placeholder={placeholder}
          disabled={disabled}
          autoFocus={autoFocus}
          className={classNames("min-h-16", disabled && "opacity-45", editorClassName)}
          onChange={(text, document) => {
            if (text && isBlank) onBegin?.();
            keepText(text, document);
          }}
          onEnterSubmit={submitComposer}
        >
          {slashCommands.length > 0 && <SlashCommandMenu commands={slashCommands} />}
          {onSearchFiles && <FileMentionMenu onSearchFiles={onSearchFiles} />}
        </PromptEditor>
        <div className="@container flex items-center gap-0.5 px-2 pb-2">
          <AddMenu
            disabled={disabled}
            commands={slashCommands}
            onOpenPlugins={onOpenPlugins}
            onAttachFiles={attach}
            onSlashCommands={() => editor.current?.insertSlashTrigger()}
            onInsertPrompt={(text) => editor.current?.insertPrompt(text)}
          />
          <span className="flex-1" />
          {rightTools}
          <SendButton
            isStreaming={isStreaming}
            isCancelling={isCancelling}
            disabled={disabled || !canSend || isBlank}
            onSend={submitComposer}
            onCancel={() => {
              onCancel?.();
              editor.current?.focus();
            }}
          />
        </div>
      </FileTarget>
      {footerTools && <div className="flex h-9 items-center gap-0.5 px-2">{footerTools}</div>}
    </div>
  );
}

/** Keeps what is written, and writes what else becomes of the draft: it was sent, or came back. */
function useDraftText(draftId: string, initialText: string, editor: RefObject<PromptEditorHandle | null>) {
  const written = useRef(initialText);
  useEffect(
    () =>
      useDraftStore.subscribe(({ getDraft }) => {
        const { text } = getDraft(draftId);
        if (text === written.current) return;
        written.current = text;
        if (text) editor.current?.setText(text);
        else editor.current?.clear();
      }),
    [draftId, editor],
  );
  return (text: string, document: EditorState) => {
    if (text === written.current) return;
    written.current = text;
    useDraftStore.getState().changeDraft(draftId, { text, document });
  };
}

function SendButton({
  isStreaming,
  isCancelling,
  disabled,
  onSend,
  onCancel,
}: {
  isStreaming: boolean;
  isCancelling: boolean;
  disabled: boolean;
  onSend(): void;
  onCancel(): void;
}) {
  const { t } = useTranslation("agent");
  const stops = isStreaming || isCancelling;
  // The second click on Stop must not send the half-written draft.
  const hasJustArrived = useJustArrived(stops);
  const look = "ml-1.5 rounded-[8px]";
  const filled =
    "bg-primary text-primary-foreground not-data-disabled:hover:bg-primary/88 not-data-disabled:hover:text-primary-foreground";
  if (stops) {
    return (
      <IconButton
        inert={hasJustArrived}
        icon={<Square className="size-2.5 fill-current" />}
        label={t("chat.stop")}
        busy={isCancelling}
        className={classNames(look, filled)}
        onClick={onCancel}
      />
    );
  }
  return (
    <IconButton
      inert={hasJustArrived}
      icon={ArrowUp}
      label={t("chat.send")}
      disabled={disabled}
      className={classNames(look, disabled ? "bg-tint/9 opacity-100" : filled)}
      onClick={onSend}
    />
  );
}

/** Takes files that are dropped on it or pasted into it. */
function FileTarget({
  disabled,
  onFiles,
  className,
  children,
}: {
  disabled: boolean;
  onFiles(files: Iterable<File>): void;
  className: string;
  children: ReactNode;
}) {
  const [isOver, setIsOver] = useState(false);

  /** Before the field sees it, which knows only text. */
  function take(event: SyntheticEvent, data: DataTransfer) {
    if (data.files.length === 0) return;
    event.preventDefault();
    event.stopPropagation();
    if (!disabled) onFiles(data.files);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu beside the field does the same
    <div
      className={classNames(className, isOver && "ring-2 ring-ring")}
      onPasteCapture={(event) => {
        const { clipboardData } = event;
        // Cells of a table come as a picture, too.
        const isText = clipboardData.getData("text/html") && clipboardData.getData("text/plain");
        if (!isText) take(event, clipboardData);
      }}
      onDragOverCapture={(event) => {
        if (!event.dataTransfer.types.includes("Files")) return;
        event.preventDefault();
        event.stopPropagation();
        setIsOver(!disabled);
      }}
      onDragLeave={() => setIsOver(false)}
      onDropCapture={(event) => {
        setIsOver(false);
        take(event, event.dataTransfer);
      }}
    >
      {children}
    </div>
  );
}
