import { useTranslation } from "react-i18next";
import { pluginNamespace } from "./look-ups.ts";

/** What a plug-in is called and does, in its own words. */
export function usePluginWords(id: string): { name: string; description: string } {
  const { t } = useTranslation(pluginNamespace(id));
  return { name: t("name", { defaultValue: id }), description: t("desc", { defaultValue: "" }) };
}
