import { FileText, Slash, X } from "lucide-react";
import type { ReactNode } from "react";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";

interface ChipProps {
  title?: string;
  /** In a field, where a chip can be chosen and taken out again. */
  selected?: boolean;
  onRemove?(): void;
}

/** A command that a prompt names, as a piece of its own in the text. */
export function SlashCommandChip({ name, ...chip }: ChipProps & { name: string }) {
  return (
    <Chip {...chip} sign={<Icon of={Slash} size={12} />} label={name} className="bg-brand/10 text-brand" />
  );
}

/** The same for a file or a note. */
export function MentionChip({ children, ...chip }: ChipProps & { children: string }) {
  return (
    <Chip
      {...chip}
      sign={<Icon of={FileText} size={12} />}
      label={children}
      className="bg-tint/8 text-foreground"
    />
  );
}

function Chip({
  sign,
  label,
  title,
  selected,
  onRemove,
  className,
}: ChipProps & { sign: ReactNode; label: string; className: string }) {
  return (
    <span
      title={title}
      className={classNames(
        "group/chip inline-flex max-w-60 items-center gap-1 rounded-[4px] px-1 align-bottom font-medium",
        selected && "ring ring-ring",
        className,
      )}
    >
      <span className="grid size-3 shrink-0 place-items-center *:[grid-area:1/1]">
        <span className={classNames("grid", onRemove && "group-hover/chip:invisible")}>{sign}</span>
        {onRemove && (
          <button
            type="button"
            tabIndex={-1}
            aria-label={`Remove ${label}`}
            className="invisible grid place-items-center rounded-[3px] hover:bg-tint/10 group-hover/chip:visible"
            // The caret stays where it is.
            onPointerDown={(event) => event.preventDefault()}
            onMouseDown={(event) => event.preventDefault()}
            onClick={onRemove}
          >
            <Icon of={X} size={12} />
          </button>
        )}
      </span>
      <TruncatedText>{label}</TruncatedText>
    </span>
  );
}
