import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { useEffectiveModels } from "#service-client/queries/models.ts";
import { toast } from "#ui/toast.tsx";

/** Says on every page that the settings file can't be read, for as long as that is so. */
export function useDamagedSettingsNotice(): void {
  const { t } = useTranslation("web");
  const { damagedFile: file } = useEffectiveModels().state;
  useEffect(() => {
    if (!file) return;
    const description = t("setup.damagedSettingsHint", { file });
    const id = toast.warning(t("setup.damagedSettings"), { description, durationMs: 0 });
    return () => toast.close(id);
  }, [file, t]);
}
