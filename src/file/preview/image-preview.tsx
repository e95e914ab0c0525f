/*
 * Shows a stored picture, or an error in its place: one with a retry when the file can't be had,
 * and one without when the browser can't draw what came.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { pathName } from "#rich-text/path-name.ts";
import { useStoredFile } from "../stored-file.ts";
import { PreviewFrame, PreviewLoadError } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";

/**
 * 200 MiB, or 209,715,200 bytes. Pictures inside Markdown files keep to the same limit.
 */
export const MAX_IMAGE_BYTES = 200 * 2 ** 20;

export function ImagePreview({ path }: PreviewProps) {
  const { t } = useTranslation("file");
  const { url, failure, retry } = useStoredFile(path, MAX_IMAGE_BYTES);
  // The URL is kept rather than a flag, so that a new URL gets its own try without anything being
  // reset.
  const [damagedUrl, setDamagedUrl] = useState<string>();
  return (
    <PreviewFrame path={path}>
      {failure ? (
        <PreviewLoadError message={failure} onRetry={retry} />
      ) : url && url === damagedUrl ? (
        <PreviewLoadError message={t("damaged")} />
      ) : (
        <div className="flex flex-1 overflow-auto p-4">
          {url && (
            <img
              src={url}
              alt={pathName(path)}
              onError={() => setDamagedUrl(url)}
              // Plots are often drawn in black on nothing.
              className="m-auto max-w-full bg-paper"
            />
          )}
        </div>
      )}
    </PreviewFrame>
  );
}
