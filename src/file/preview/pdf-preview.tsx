/*
 * Asks `useStoredFile` about the file before any viewer is drawn, so one that is missing, empty or
 * over the limit ends in a message with a retry. Only an address that came out of that check
 * reaches the viewer, which is also handed a message for damaged files, without a retry.
 */
import { lazy, Suspense } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { useStoredFile } from "../stored-file.ts";
import { PreviewFrame, PreviewLoadError } from "./preview-frame.tsx";
import type { PreviewProps } from "./preview-props.ts";

/** The engine holds the whole file, and can't have more than some gigabytes of memory. */
const MAX_PDF_BYTES = 500 * 2 ** 20;

/**
 * The import starts when the viewer is first rendered, so a file that fails the check doesn't load
 * it.
 */
const PDFViewer = lazy(() => import("../pdf/pdf-viewer.tsx"));

export function PdfPreview({ path }: PreviewProps) {
  const { t } = useTranslation("file");
  const { assetPrefix } = useAppConfig();
  const { url, failure, retry } = useStoredFile(path, MAX_PDF_BYTES);
  const failed = (message: string, onRetry?: () => void) => (
    <PreviewFrame path={path}>
      <PreviewLoadError message={message} onRetry={onRetry} />
    </PreviewFrame>
  );
  // Has to come before the test of `url`, which is undefined after a failure too: the spinner
  // would turn for good.
  if (failure) return failed(failure, retry);
  const loading = <Spinner size={20} label={t("loading")} className="m-auto" />;
  if (!url) return loading;
  return (
    <Suspense fallback={loading}>
      <PDFViewer fileUrl={url} assetPrefix={assetPrefix} failure={failed(t("damaged"))} />
    </Suspense>
  );
}
