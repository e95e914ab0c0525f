import { useRef, useState } from "react";
import { TextInput, type TextInputProps } from "./text-input.tsx";

/**
 * A field that saves on Enter and when it is left; Escape takes the stored text back. While it is being edited, a new
 * `value` from outside waits, so nothing vanishes under the user's hands.
 */
export function DraftInput({
  value,
  onSave,
  ...rest
}: Omit<TextInputProps, "value" | "defaultValue" | "onValueChange"> & {
  value: string;
  /** Called only when the text has changed */
  onSave: (value: string) => void;
}) {
  const [draft, setDraft] = useState<string | null>(null);
  const saved = useRef(value);

  function save() {
    if (draft === null || draft === saved.current) return;
    saved.current = draft;
    onSave(draft);
  }

  return (
    <TextInput
      {...rest}
      value={draft ?? value}
      onValueChange={setDraft}
      onFocus={(event) => {
        saved.current = value;
        rest.onFocus?.(event);
      }}
      onBlur={(event) => {
        save();
        setDraft(null);
        rest.onBlur?.(event);
      }}
      onKeyDown={(event) => {
        rest.onKeyDown?.(event);
        if (event.nativeEvent.isComposing) return;
        if (event.key === "Enter") save();
        if (event.key === "Escape" && draft !== null) {
          event.preventDefault();
          event.stopPropagation();
          setDraft(null);
        }
      }}
    />
  );
}
