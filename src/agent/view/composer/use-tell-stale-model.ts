import { useTranslation } from "react-i18next";
import type { StaleModel } from "#service-api/models.ts";
import { toast } from "#ui/toast.tsx";

/**
 * For prompts that are meant for a model that has gone. They aren't sent: the agent would take another model, and another
 * provider would read what the user has kept for this one.
 */
export function useTellStaleModel(): (gone: StaleModel) => void {
  const { t } = useTranslation("agent");
  return ({ model, reasonKey }) => {
    const name = model.split("/").at(-1);
    toast.error(t("pluginModels.staleModel", { name, reason: t(reasonKey) }));
  };
}
