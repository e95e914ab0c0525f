import { useTranslation } from "react-i18next";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { toast } from "#ui/toast.tsx";

/** For an option that the agent didn't take; the menus go on showing what holds. */
export function useTellRefusal(): (error: unknown) => void {
  const { t } = useTranslation("agent");
  return (error) => toast.error(t("chat.optionRefused"), { description: getErrorMessage(error) });
}
