/*
 * Names the origin of a specialist: the plug-in that brought it, or a translated label for a local
 * one.
 */
import { useTranslation } from "react-i18next";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import type { Specialist } from "#service-api/specialists.ts";

/** Who it comes from. */
export function useSpecialistSource({ pluginId }: Specialist): string {
  const { t } = useTranslation("agent");
  // Runs without a plug-in as well, since a hook can't be called conditionally; the name is then
  // left unused.
  const { name } = usePluginWords(pluginId ?? "");
  return pluginId ? name : t("specialistPage.sourceLocal");
}
