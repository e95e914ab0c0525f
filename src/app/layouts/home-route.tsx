import { useTranslation } from "react-i18next";
import { useAppStateStore } from "../stores/app-state.ts";
import { AppBody, AppMain, AppTopbar, AppWelcome } from "./app-shell.tsx";
import { BesideViewer } from "./beside-viewer.tsx";
import { NewConversationComposer } from "./new-conversation-composer.tsx";

/** The start of a new conversation. */
export function HomeRoute() {
  const { t } = useTranslation("web");
  const selectedWorkspaceId = useAppStateStore((state) => state.selectedWorkspaceId);
  const setSelectedWorkspaceId = useAppStateStore((state) => state.setSelectedWorkspaceId);
  return (
    <BesideViewer>
      <AppMain>
        <AppTopbar />
        <AppBody className="flex-col">
          <AppWelcome badge="BETA" title={t("welcome.title")} description={t("welcome.description")}>
            <NewConversationComposer
              autoFocus
              placeholder={t("composer.placeholder")}
              selectedWorkspaceId={selectedWorkspaceId}
              onSelectWorkspace={setSelectedWorkspaceId}
            />
          </AppWelcome>
        </AppBody>
      </AppMain>
    </BesideViewer>
  );
}
