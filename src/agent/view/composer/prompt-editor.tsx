/*
 * Draws a controlled textarea: the text lives with the caller, each change goes up through
 * onChange, and a key press that submitsPrompt accepts goes up through onEnterSubmit. Through the
 * ref the caller gets only focus(), not the element.
 */
import { type Ref, useImperativeHandle, useRef } from "react";
import { submitsPrompt } from "./submits-prompt.ts";

export interface PromptEditorHandle {
  focus(): void;
}

interface PromptEditorProps {
  ref?: Ref<PromptEditorHandle>;
  text: string;
  placeholder: string;
  disabled?: boolean;
  autoFocus?: boolean;
  className?: string;
  onChange(text: string): void;
  onEnterSubmit(): void;
}

/** The field for a prompt: grows with its text, up to two fifths of the window. */
export function PromptEditor({
  ref,
  text,
  placeholder,
  disabled,
  autoFocus,
  className = "",
  onChange,
  onEnterSubmit,
}: PromptEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // The field is looked up at the time of the call, so a handle that outlives the textarea does
  // nothing.
  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus(),
  }));
  return (
    <textarea
      ref={field}
      value={text}
      placeholder={placeholder}
      aria-label={placeholder}
      disabled={disabled}
      // biome-ignore lint/a11y/noAutofocus: a new conversation begins with typing
      autoFocus={autoFocus}
      rows={1}
      dir="auto"
      className={`field-sizing-content max-h-[40vh] w-full resize-none bg-transparent px-4 pt-3.5 pb-1.5 text-base outline-none [overflow-wrap:anywhere] ${className}`}
      onChange={(event) => onChange(event.target.value)}
      onKeyDown={(event) => {
        if (!submitsPrompt(event.nativeEvent)) return;
        // Without this, the Enter that submits would also put a line break into the text.
        event.preventDefault();
        onEnterSubmit();
      }}
    />
  );
}
