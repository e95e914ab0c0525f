/*
 * Draws a button that copies its text through useCopy, shows the copied state by icon and label,
 * and turns success or failure into a translated notice.
 */
import { Check, Copy } from "lucide-react";
import { useTranslation } from "react-i18next";
import { IconButton } from "#ui/icon-button.tsx";
import { useHighlightNotify } from "./highlight-settings.tsx";
import { useCopy } from "./use-copy.ts";

const COPIED_SHOWN_MS = 2000;

/** Copies a whole text, for instance an answer. */
export function CopyButton({ text, label }: { text: string; label?: string }) {
  const { t } = useTranslation("agent");
  const notify = useHighlightNotify();
  const { copied, copy } = useCopy(text, {
    shownMs: COPIED_SHOWN_MS,
    // Without a notifier from a provider this is an empty object, so the optional call does
    // nothing.
    onSuccess: () => notify.success?.(t("common.copySuccess")),
    onFailure: () => notify.error?.(t("common.copyFailed")),
  });
  return (
    <IconButton
      icon={copied ? Check : Copy}
      label={copied ? t("common.copied") : (label ?? t("chat.copy"))}
      size="xs"
      onClick={copy}
    />
  );
}
