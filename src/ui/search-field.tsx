/*
 * Wraps `TextInput` with a search icon and a clear button that is there only while there is text.
 * The caller owns the text; clearing, by button or by Escape, just reports an empty string.
 */
import { Search, X } from "lucide-react";
import { useRef } from "react";
import { IconButton } from "./icon-button.tsx";
import { useKitTexts } from "./kit-texts.tsx";
import { TextInput, type TextInputProps } from "./text-input.tsx";

/** A text to search for, with a button that clears it. Escape clears it too, before it closes anything around it. */
export function SearchField({
  value,
  onValueChange,
  clearLabel,
  ref,
  ...rest
}: Omit<TextInputProps, "value" | "onValueChange" | "icon" | "end" | "ref"> & {
  value: string;
  onValueChange: (value: string) => void;
  /** Otherwise the kit's word for "Clear" */
  clearLabel?: string;
  ref?: React.Ref<HTMLInputElement>;
}) {
  const texts = useKitTexts();
  const input = useRef<HTMLInputElement>(null);
  return (
    <TextInput
      aria-label={rest.placeholder}
      {...rest}
      ref={(element) => {
        // The element is needed here for focusing and perhaps by the caller as well, so it goes to
        // both refs.
        input.current = element;
        if (typeof ref === "function") ref(element);
        else if (ref) ref.current = element;
      }}
      icon={Search}
      value={value}
      onValueChange={onValueChange}
      onKeyDown={(event) => {
        rest.onKeyDown?.(event);
        // With an empty field Escape passes on and can close what is around it. During composition
        // the key belongs to the input method.
        if (event.key !== "Escape" || !value || event.nativeEvent.isComposing) return;
        event.preventDefault();
        event.stopPropagation();
        onValueChange("");
      }}
      end={
        value && (
          <IconButton
            icon={X}
            size="2xs"
            label={clearLabel ?? texts.clear}
            tooltip={false}
            onClick={() => {
              onValueChange("");
              // The button vanishes with the text, so the focus has to move back to the field.
              input.current?.focus();
            }}
          />
        )
      }
    />
  );
}
