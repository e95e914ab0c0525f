/*
 * Shows the time of the last update, or of the creation where there is no update, and draws
 * nothing when both are missing.
 */
import { useTranslation } from "react-i18next";
import type { Conversation } from "#service-api/conversations.ts";
import { formatEditedTime } from "#ui/edited-time.ts";

/** When the conversation was last at work. */
export function EditedTimeLabel({ record }: { record: Pick<Conversation, "updated_at" | "created_at"> }) {
  const { t } = useTranslation("agent");
  const time = record.updated_at || record.created_at;
  return time ? formatEditedTime(time, (key, values) => t(key, values ?? {})) : null;
}
