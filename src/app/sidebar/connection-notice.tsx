/*
 * Shows a waiting line in the sidebar while the service connection is lost, combining two stores
 * so that the same news isn't given twice.
 */
import { useTranslation } from "react-i18next";
import { useAcpRuntimeStore } from "#agent/stores/runtime-store.ts";
import { useServiceConnectionStore } from "#agent/stores/service-connection-store.ts";
import { Spinner } from "#ui/spinner.tsx";

/** Says that the service is away, unless the conversation on screen says so already. */
export function ConnectionNotice() {
  const { t } = useTranslation("agent");
  const isLost = useServiceConnectionStore((state) => state.isLost);
  // Only the active conversation counts; with none open, nothing has been said and the notice may
  // show.
  const isSaid = useAcpRuntimeStore(
    ({ activeConversationId: id, connectionByConversation }) =>
      id !== undefined && connectionByConversation[id] === "reconnecting",
  );
  // Stays mounted while empty, since screen readers announce changes inside a status region that
  // already exists.
  return (
    <p role="status" className="flex items-center gap-2 px-2 text-muted-foreground text-xs">
      {isLost && !isSaid && (
        <>
          <span className="grid size-4 place-items-center">
            <Spinner size={12} />
          </span>
          <span className="py-1.5">{t("chat.reconnecting")}</span>
        </>
      )}
    </p>
  );
}
