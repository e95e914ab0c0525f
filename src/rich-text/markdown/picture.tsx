import { Image, ImageOff } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { Icon } from "#ui/icon.tsx";

export interface PictureProps {
  src: string;
  alt: string;
  title?: string;
  className?: string;
  /** The program serves it itself, from the user's own files */
  isOwn?: boolean;
}

/** Addresses at which the user has looked, so that scrolling back to a picture doesn't ask him again. */
const lookedAt = new Set<string>();

/**
 * Whoever serves a picture learns its address, and an agent that was taken in by something it has read can write what it
 * knows into one. So a picture from elsewhere is loaded only for a user who asks for it.
 */
export function Picture({ src, alt, title, className, isOwn = false }: PictureProps) {
  const { t } = useTranslation("markdown");
  const host = isOwn ? undefined : foreignHost(src);
  const [isWanted, setIsWanted] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  if (hasFailed) return <MissingPicture src={src} alt={alt} />;
  if (host === undefined || isWanted || lookedAt.has(src)) {
    return (
      <img
        className={className}
        src={src}
        title={title}
        alt={alt}
        loading="lazy"
        referrerPolicy="no-referrer"
        onError={() => setHasFailed(true)}
      />
    );
  }
  return (
    <Button
      size="xs"
      icon={Image}
      tooltip={src}
      className="max-w-full align-middle"
      onClick={(event) => {
        // It may stand inside a link.
        event.preventDefault();
        lookedAt.add(src);
        setIsWanted(true);
      }}
    >
      <span className="truncate">{[t("showPicture", { host }), alt].filter(Boolean).join(" · ")}</span>
    </Button>
  );
}

export function MissingPicture({ src, alt }: Pick<PictureProps, "src" | "alt">) {
  return (
    <span className="text-muted-foreground" title={src}>
      <Icon of={ImageOff} size={14} className="mr-1.5 inline-block align-[-0.1em]" />
      {alt || src}
    </span>
  );
}

const HERE = "http://page.invalid";

/** Undefined for a picture that lies in the text itself or beside the page. */
function foreignHost(src: string): string | undefined {
  const url = URL.parse(src, HERE);
  return !url || url.protocol === "data:" || url.origin === HERE ? undefined : url.host;
}
