/*
 * Draws a file as a small card with its name, a detail line and a picture of its state. The face
 * is built once and then put into a button or a plain box, depending on whether the card can be
 * opened. The card keeps no state of its own: upload progress, opening and removal all come from
 * the caller.
 */
import { CircleAlert, X } from "lucide-react";
import { Card, IconTile } from "./card.tsx";
import { classNames } from "./class-names.ts";
import type { IconSource } from "./icon.tsx";
import { IconButton } from "./icon-button.tsx";
import { Spinner } from "./spinner.tsx";
import { TruncatedText } from "./truncated-text.tsx";

/** A file that goes along with a message */
export function AttachmentCard({
  name,
  detail,
  icon,
  previewUrl,
  state = "idle",
  onOpen,
  onRemove,
  removeLabel,
  className,
}: {
  name: string;
  /** Its type, for example */
  detail?: string;
  icon: IconSource;
  /**
   * Shown in place of the icon, but not while uploading or after an error.
   */
  previewUrl?: string;
  /**
   * "idle" and "done" look alike here; they differ only in the `data-state` of the card.
   */
  state?: "idle" | "uploading" | "error" | "done";
  onOpen?: () => void;
  onRemove?: () => void;
  /**
   * Needed along with `onRemove`: without this name for the icon button, no remove button appears.
   */
  removeLabel?: string;
  className?: string;
}) {
  const text = (
    <span className="min-w-0 flex-1 text-left">
      <TruncatedText className="block font-medium leading-4">{name}</TruncatedText>
      {detail && <span className="block truncate text-muted-foreground text-xs">{detail}</span>}
    </span>
  );
  const face = (
    <>
      {state === "uploading" ? (
        <span className="grid size-8 shrink-0 place-items-center rounded-[8px] bg-tint/5">
          <Spinner />
        </span>
      ) : (
        <IconTile
          src={state === "error" ? undefined : previewUrl}
          icon={state === "error" ? CircleAlert : icon}
          className={state === "error" ? "text-destructive" : "[&>img]:object-cover"}
        />
      )}
      {text}
    </>
  );
  // The remove button stands beside the opening one, not inside it, since buttons must not be
  // nested. It is transparent until the card is hovered or the button gets keyboard focus.
  return (
    <Card
      data-state={state}
      className={classNames("group/attachment relative flex w-44 items-center rounded-lg", className)}
    >
      {onOpen ? (
        <button
          type="button"
          onClick={onOpen}
          className="hover-fade flex min-w-0 flex-1 items-center gap-2 rounded-lg py-1.5 pr-3 pl-1.5 hover:bg-tint/4"
        >
          {face}
        </button>
      ) : (
        <div className="flex min-w-0 flex-1 items-center gap-2 py-1.5 pr-3 pl-1.5">{face}</div>
      )}
      {onRemove && removeLabel && (
        <IconButton
          icon={X}
          size="2xs"
          iconSize={12}
          label={removeLabel}
          tooltip={false}
          onClick={onRemove}
          className="-top-1.5 -right-1.5 absolute rounded-full bg-popover opacity-0 shadow-md focus-visible:opacity-100 group-hover/attachment:opacity-100 not-data-disabled:hover:bg-accent"
        />
      )}
    </Card>
  );
}
