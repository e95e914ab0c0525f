import { type ComponentPropsWithRef, type ReactNode, useRef } from "react";
import { classNames } from "./class-names.ts";
import { Icon, type IconSource } from "./icon.tsx";

/** A surface with a hairline around it. Inside are rows and hairlines, never another card. */
export function Card({ className, ...rest }: ComponentPropsWithRef<"div">) {
  return (
    <div
      {...rest}
      className={classNames("rounded-lg bg-card text-card-foreground ring ring-border", className)}
    />
  );
}

/**
 * A card that opens something while the switch, link or button on it does not. A button as large as the card lies under
 * its content, so there are no buttons inside buttons.
 */
export function ClickableCard({
  label,
  onClick,
  className,
  children,
}: {
  /** Name of the button: mostly the card's title */
  label: string;
  onClick: () => void;
  className?: string;
  children: ReactNode;
}) {
  const face = useRef<HTMLButtonElement>(null);
  return (
    // The keyboard presses the button; this also catches clicks on the text above it.
    <Card
      onClick={(event) => {
        const control = (event.target as Element).closest(CONTROLS);
        if (control === null || control === face.current) onClick();
      }}
      className={classNames(
        "relative p-3 transition-shadow duration-100 *:relative",
        "hover:ring-input hover:[&:not(:has(button:not(:first-child):hover))]:shadow-[0_4px_12px_-4px_oklch(0.25_0.03_262/14%)]",
        className,
      )}
    >
      <button ref={face} type="button" aria-label={label} className="absolute! inset-0 rounded-lg" />
      {children}
    </Card>
  );
}

const CONTROLS = "button, a, input, select, textarea, label, [role='switch'], [role='menuitem']";

/** The square at the head of a card or dialog: an image scaled to fit, or an icon */
export function IconTile({
  src,
  alt = "",
  icon,
  size = "md",
  className,
}: {
  src?: string;
  alt?: string;
  icon: IconSource;
  /** 32 px on cards, 40 px at the head of a dialog */
  size?: "md" | "lg";
  className?: string;
}) {
  return (
    <span
      className={classNames(
        "grid shrink-0 place-items-center overflow-hidden bg-tint/5",
        size === "md" ? "size-8 rounded-[8px]" : "size-10 rounded-lg",
        className,
      )}
    >
      {src ? (
        <img src={src} alt={alt} className="size-full object-contain" />
      ) : (
        <Icon of={icon} size={size === "md" ? 16 : 20} />
      )}
    </span>
  );
}
