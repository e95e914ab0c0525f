/*
 * Gives the user two ways to hand files to one callback. A hidden input opens the system dialog;
 * the drop area renders that input beside its button, clicks it through a ref, and also takes
 * dropped files itself. Both ways end in `onFiles` with a plain array, and an empty choice never
 * reaches it.
 */
import { Upload } from "lucide-react";
import { type ReactNode, type RefObject, useRef, useState } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

interface Choice {
  /** Endings and types as in ".zip,.skill" */
  accept?: string;
  multiple?: boolean;
  onFiles: (files: File[]) => void;
}

/**
 * The system's file dialog for any button: `inputRef.current?.click()` opens it. It forgets its choice at once, so the
 * same file can be chosen again.
 */
export function FileChooser({
  inputRef,
  accept,
  multiple = false,
  onFiles,
}: Choice & { inputRef: RefObject<HTMLInputElement | null> }) {
  return (
    <input
      ref={inputRef}
      type="file"
      hidden
      accept={accept}
      multiple={multiple}
      onChange={(event) => {
        // Copied into an array first, because the reset on the next line empties the input's own
        // list.
        const files = [...(event.currentTarget.files ?? [])];
        event.currentTarget.value = "";
        if (files.length > 0) onFiles(files);
      }}
    />
  );
}

/** An area to drop files on, and a button that opens the file dialog */
export function FileDropArea({
  accept,
  multiple = false,
  onFiles,
  icon = Upload,
  title,
  description,
  disabled = false,
  className,
}: Choice & {
  icon?: IconSource;
  title: ReactNode;
  description?: ReactNode;
  disabled?: boolean;
  className?: string;
}) {
  const input = useRef<HTMLInputElement>(null);
  const [over, setOver] = useState(false);
  return (
    <>
      <FileChooser inputRef={input} accept={accept} multiple={multiple} onFiles={onFiles} />
      <button
        type="button"
        disabled={disabled}
        onClick={() => input.current?.click()}
        onDragOver={(event) => {
          // Browsers refuse a drop unless dragover is cancelled, so without this the drop handler
          // would never run.
          event.preventDefault();
          setOver(true);
        }}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => {
          event.preventDefault();
          // A drop sends no dragleave, so the highlight has to be cleared here as well.
          setOver(false);
          const files = [...event.dataTransfer.files];
          // Dropped files bypass the input, so its `multiple` has no effect on them and is applied
          // by hand: three files dropped with it off pass on only the first.
          if (!disabled && files.length > 0) onFiles(multiple ? files : files.slice(0, 1));
        }}
        className={classNames(
          "hover-fade flex w-full flex-col items-center rounded-lg border border-input border-dashed px-4 py-6 text-center",
          "enabled:hover:bg-tint/3 disabled:opacity-45",
          over && "border-ring bg-ring/6",
          className,
        )}
      >
        <Icon of={icon} size={20} className="mb-2 text-muted-foreground" />
        <span className="max-w-full truncate font-medium">{title}</span>
        {description && <span className="text-muted-foreground text-xs leading-[18px]">{description}</span>}
      </button>
    </>
  );
}
