import type { MouseEventHandler, ReactNode } from "react";

const OPENS_OUTSIDE = /^(https?|mailto):/i;

export const LINK_CLASS =
  "text-brand underline decoration-brand/35 underline-offset-3 hover:decoration-brand";

/**
 * A web link opens outside of the program. Any other address would resolve inside the app's own page and replace it, so
 * it stays text.
 */
export function ExternalLink({
  href,
  title,
  onClick,
  children,
}: {
  href?: string;
  title?: string;
  onClick?: MouseEventHandler;
  children?: ReactNode;
}) {
  if (!href || !OPENS_OUTSIDE.test(href)) return <span title={title ?? href}>{children}</span>;
  return (
    <a
      className={LINK_CLASS}
      href={href}
      title={title}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onClick}
    >
      {children}
    </a>
  );
}
