/*
 * Draws the message that a task has sent as a muted box with a clock and a lead-in, keeping the
 * line breaks of the prompt and turning content of any type into a string.
 */
import { Clock } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Icon } from "#ui/icon.tsx";

/** The prompt of a task: nobody has just written it. */
export function CronFiredMessage({ content }: { content: unknown }) {
  const { t } = useTranslation("plugin-cron");
  return (
    <div className="flex gap-2.5 rounded-lg bg-muted px-3.5 py-2.5 text-base">
      <Icon of={Clock} className="mt-[3px] text-muted-foreground" />
      <p className="min-w-0 select-text whitespace-pre-wrap wrap-anywhere">
        <span className="text-muted-foreground">{t("delivery.fired")}</span>
        {String(content)}
      </p>
    </div>
  );
}
