import { ArrowUp, Square } from "lucide-react";
import { type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from "react";
import { useTranslation } from "react-i18next";
import { classNames } from "#ui/class-names.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { useJustArrived } from "#ui/just-arrived.ts";
import { pageKeyIsFree, startsTyping } from "#ui/page-keys.ts";
import { PromptEditor, type PromptEditorHandle } from "./editor/prompt-editor.tsx";

/** How other parts of the window put something into the prompt. */
export type ConversationInputHandle = Pick<
  PromptEditorHandle,
  | "clear"
  | "setText"
  | "focus"
  | "insertPrompt"
  | "insertFileMention"
  | "insertLineComment"
  | "insertContextInfo"
>;

export interface ConversationInputProps {
  ref?: Ref<ConversationInputHandle>;
  /** The unsent text to begin with. */
  value?: string;
  onValueChange?(text: string): void;
  /** Gets the trimmed text. The answer false leaves it in the field. */
  onSend(text: string): unknown;
  /** Gets what is written while the agent answers; without it that stays in the field. The answer false brings it back. */
  onQueueSend?(text: string): Promise<boolean>;
  onCancel?(): void;
  disabled?: boolean;
  /** False while one may write but nobody is there to read. */
  canSend?: boolean;
  isStreaming?: boolean;
  isCancelling?: boolean;
  placeholder?: string;
  autoFocus?: boolean;
  /** Stand in the toolbar, at its start and before the button. */
  leftTools?: ReactNode;
  rightTools?: ReactNode;
  /** A strip under the card. */
  footerTools?: ReactNode;
  editorClassName?: string;
}

/** The card in which a prompt is written, sent, and its turn stopped. */
export function ConversationInput({
  ref,
  value = "",
  onValueChange,
  onSend,
  onQueueSend,
  onCancel,
  disabled = false,
  canSend = true,
  isStreaming = false,
  isCancelling = false,
  placeholder = "Type a message...",
  autoFocus,
  leftTools,
  rightTools,
  footerTools,
  editorClassName,
}: ConversationInputProps) {
  const editor = useRef<PromptEditorHandle>(null);
  const text = useRef(value);
  // The card is drawn anew for the first letter, not for each.
  const [isBlank, setIsBlank] = useState(value.trim() === "");

  function keepText(next: string) {
    if (next === text.current) return;
    text.current = next;
    setIsBlank(next.trim() === "");
    onValueChange?.(next);
  }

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

  useImperativeHandle(ref, () => editor.current as PromptEditorHandle);

  function submitComposer() {
    const prompt = text.current.trim();
    if (prompt === "" || disabled || !canSend || isCancelling) return;
    if (isStreaming) void queue(prompt);
    else if (onSend(prompt) !== false) editor.current?.clear();
    editor.current?.focus();
  }

  async function queue(prompt: string) {
    if (!onQueueSend) return;
    editor.current?.clear();
    if (await onQueueSend(prompt)) return;
    // In front of what was written meanwhile.
    editor.current?.setText([prompt, text.current].filter(Boolean).join("\n"));
  }

  return (
    <div
      ref={card}
      className={classNames("rounded-3xl", footerTools && "bg-muted inset-ring inset-ring-border")}
    >
      <div
        className={classNames(
          "flex flex-col rounded-3xl bg-card shadow-[0_1px_2px_oklch(0.25_0.03_262/5%),0_8px_24px_-12px_oklch(0.25_0.03_262/14%)] ring ring-input dark:shadow-[0_8px_24px_-8px_oklch(0_0_0/40%)]",
          "transition-shadow duration-100 focus-within:ring-foreground/30",
        )}
      >
        <PromptEditor
          ref={editor}
          initialText={value}
          placeholder={placeholder}
          disabled={disabled}
          autoFocus={autoFocus}
          className={classNames("min-h-16", disabled && "opacity-45", editorClassName)}
          onChange={keepText}
          onEnterSubmit={submitComposer}
        />
        <div className="@container flex items-center gap-0.5 px-2 pb-2">
          {leftTools}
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
      </div>
      {footerTools && <div className="flex h-9 items-center gap-0.5 px-2">{footerTools}</div>}
    </div>
  );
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
