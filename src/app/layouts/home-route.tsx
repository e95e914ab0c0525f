/*
 * Draws the page on which a conversation is begun: a greeting with the composer below it and the
 * viewer beside it. The chosen project lives in the app's store, so it outlasts this page. Another
 * page can hand over a prompt or a mention in the location's state; an effect puts it into the
 * composer through the shared ref and then clears that state.
 */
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
  usePromptOfOtherPage();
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
function usePromptOfOtherPage(): void {
  const navigate = useNavigate();
  const pendingMention = useLocation({ select: ({ state }) => state.pendingMention });
  const welcomePrompt = useLocation({ select: ({ state }) => state.welcomePrompt });
  useEffect(() => {
    // Also ends the run that follows the navigation below, when the state is gone.
    if (!pendingMention && !welcomePrompt) return;
    if (welcomePrompt) composerOnScreen.current?.insertPrompt(welcomePrompt);
    if (pendingMention) composerOnScreen.current?.insertContextInfo(pendingMention);
    // Replaces the history entry by one without the state, so that going back or reloading doesn't
    // insert the same text again.
    void navigate({ to: "/", replace: true });
  }, [pendingMention, welcomePrompt, navigate]);
}
