import { useTranslation } from "react-i18next";
import type { SkippedSkill } from "#service-api/plugins.ts";
import { toast } from "#ui/toast.tsx";

/** Names the skills of a plug-in that were left out, since the user has others of the same name. */
export function useTellSkipped(): (skipped: SkippedSkill[]) => void {
  const { t } = useTranslation("harness-presentation");
  return (skipped) => {
    if (skipped.length > 0)
      toast.info(`${t("plugin.detail.skippedTitle")} ${skipped.map(({ name }) => name).join(", ")}`);
  };
}
