import { useRef, useState } from "react";
import { TextInput, type TextInputProps } from "./text-input.tsx";

/**
 * A field that saves when it is left or on Enter; Escape takes the stored text back. While it is being edited, a new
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
  // Escape leaves the field in the same moment, before the cleared draft is drawn.
  const givenUp = useRef(false);
  return (
    <TextInput
      {...rest}
      value={draft ?? value}
      onValueChange={setDraft}
      onFocus={(event) => {
        givenUp.current = false;
        rest.onFocus?.(event);
      }}
      onBlur={(event) => {
        if (draft !== null && draft !== value && !givenUp.current) onSave(draft);
        setDraft(null);
        rest.onBlur?.(event);
      }}
      onKeyDown={(event) => {
        rest.onKeyDown?.(event);
        if (event.nativeEvent.isComposing) return;
        if (event.key === "Escape" && draft !== null) {
          event.stopPropagation();
          givenUp.current = true;
        }
        if (event.key === "Enter" || (event.key === "Escape" && draft !== null)) {
          event.preventDefault();
          event.currentTarget.blur();
        }
      }}
    />
  );
}
