import type { ComponentPropsWithRef, ReactNode } from "react";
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
 * A card that opens something while the switch, link or button on it does not. The whole face is one button that lies
 * under the other controls, so there are no buttons inside buttons.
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
  return (
    <Card
      className={classNames(
        "relative flex flex-col p-3 transition-shadow duration-100 has-[>button:hover]:shadow-[0_4px_12px_-4px_oklch(0.25_0.03_262/14%)] has-[>button:hover]:ring-input",
        // The text lets clicks through to the button below; only controls take their own.
        "[&>:not(button:first-child)]:pointer-events-none [&>:not(button:first-child)]:relative",
        "[&_:is(button,a,input,[role=switch]):not(:first-child)]:pointer-events-auto [&_[data-takes-clicks]]:pointer-events-auto",
        className,
      )}
    >
      <button type="button" aria-label={label} onClick={onClick} className="absolute inset-0 rounded-lg" />
      {children}
    </Card>
  );
}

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
