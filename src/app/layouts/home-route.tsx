import { useLocation, useNavigate } from "@tanstack/react-router";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { useAppStateStore } from "../stores/app-state.ts";
import { AppBody, AppMain, AppTopbar, AppWelcome } from "./app-shell.tsx";
import { BesideViewer } from "./beside-viewer.tsx";
import { composerOnScreen } from "./composer-on-screen.ts";
import { NewConversationComposer } from "./new-conversation-composer.tsx";

/** The start of a new conversation. */
export function HomeRoute() {
  const { t } = useTranslation("web");
  const selectedWorkspaceId = useAppStateStore((state) => state.selectedWorkspaceId);
  const setSelectedWorkspaceId = useAppStateStore((state) => state.setSelectedWorkspaceId);
  usePendingMention();
  return (
    <BesideViewer>
      <AppMain>
        <AppTopbar />
        <AppBody className="flex-col">
          <AppWelcome badge="BETA" title={t("welcome.title")} description={t("welcome.description")}>
            <NewConversationComposer
              inputRef={composerOnScreen}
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

/** What another page has sent into the prompt, once. */
function usePendingMention(): void {
  const navigate = useNavigate();
  const pendingMention = useLocation({ select: ({ state }) => state.pendingMention });
  useEffect(() => {
    if (!pendingMention) return;
    composerOnScreen.current?.insertContextInfo(pendingMention);
    void navigate({ to: "/", replace: true });
  }, [pendingMention, navigate]);
}
