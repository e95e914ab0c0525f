/*
 * Draws a block of code in a bordered card whose header shows the language and a copy button.
 * CodeCard fills the frame with a CodeView, while CodeFrame takes any content and can be used
 * alone.
 */
import { Check, Copy } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { Button } from "#ui/button.tsx";
import { type CodeSize, CodeView } from "./code-view.tsx";
import { useHighlightNotify } from "./highlight-settings.tsx";
import { useCopy } from "./use-copy.ts";

/**
 * In milliseconds; handed to useCopy as the time for which the success is shown.
 */
const COPIED_SHOWN_MS = 1500;

interface CodeCardProps {
  language: string;
  code: string;
  size?: CodeSize;
  /** The code is still being written. */
  textGrowing?: boolean;
  /** Stand in the header in place of the copy button. */
  actions?: ReactNode;
}

export function CodeCard({ language, code, size = "default", textGrowing, actions }: CodeCardProps) {
  return (
    <CodeFrame language={language} code={code} actions={actions}>
      <CodeView language={language} code={code} size={size} textGrowing={textGrowing} />
    </CodeFrame>
  );
}

/**
 * The code given here serves only the copy button; what is seen comes from the children. A caller
 * that brings its own actions can therefore leave it out.
 */
export function CodeFrame({
  language,
  code = "",
  actions,
  children,
}: {
  language: string;
  code?: string;
  /**
   * Only null or undefined brings the copy button back; false leaves that place empty.
   */
  actions?: ReactNode;
  children: ReactNode;
}) {
  return (
    <div className="overflow-hidden rounded-lg border bg-code" dir="ltr">
      <div className="flex h-8 items-center border-b pr-1 pl-3 text-muted-foreground text-xs">
        {/* Not as a text, which would be copied along with an answer. */}
        <span
          data-language={language || "txt"}
          className="min-w-0 flex-1 truncate before:content-[attr(data-language)]"
        />
        {actions ?? <CodeActionLink code={code} />}
      </div>
      <div className="max-h-80 min-h-10 overflow-auto py-2">{children}</div>
    </div>
  );
}

function CodeActionLink({ code }: { code: string }) {
  const { t } = useTranslation("markdown");
  const notify = useHighlightNotify();
  // The button shows the outcome through copied, and the notices come on top: without a success or
  // error handler, the optional calls do nothing.
  const { copied, copy } = useCopy(code, {
    shownMs: COPIED_SHOWN_MS,
    onSuccess: () => notify.success?.(t("copySuccess")),
    onFailure: () => notify.error?.(t("copyFailed")),
  });
  return (
    <Button
      variant="ghost"
      size="xs"
      icon={copied ? Check : Copy}
      className="font-normal text-muted-foreground not-data-disabled:hover:text-foreground"
      onClick={copy}
    >
      {copied ? t("copySuccess") : t("copyCode")}
    </Button>
  );
}
