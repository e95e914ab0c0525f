/*
 * Draws one conversation under a title bar, with an optional info panel and the file viewer beside
 * it. The title bar follows the id in the route at once, while the transcript and the info panel
 * follow a second id that lags behind, so that a switch is spread over several renders. The viewer
 * store also decides whether the info panel has room beside the transcript. Comments on diff lines
 * travel through a context into the prompt's field, which is reached through the shared
 * composerOnScreen ref that the transcript's page is given.
 */
import { getRouteApi, useNavigate } from "@tanstack/react-router";
import { PanelRight, PanelRightOpen } from "lucide-react";
import { memo, startTransition, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useActiveConversation } from "#agent/queries/active-conversation.ts";
import { useMessageStore } from "#agent/stores/message-store.ts";
import { AgentConnectionIndicator } from "#agent/view/agent-connection-indicator.tsx";
import { ConversationPage } from "#agent/view/conversation-page.tsx";
import { PluginTurnObservers } from "#agent/view/plugin-turn-observers.tsx";
import { useHasPanelContent } from "#agent/view/side-panel/conversation-lists.ts";
import { WorkspaceSidePanel } from "#agent/view/side-panel/workspace-side-panel.tsx";
import { PresentationProvider } from "#agent/view/tool-calls/presentation.tsx";
import { TURNS_AT_ONCE, TurnsTakenOff } from "#agent/view/transcript/message-list.tsx";
import { selectViewerVisible, useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { type DiffLineComment, LineCommentContext } from "#rich-text/diff/line-comment.tsx";
import { pathName } from "#rich-text/path-name.ts";
import { useConversation } from "#service-client/queries/conversations.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { useWideWindow } from "#ui/narrow-window.ts";
import { NotFound } from "../routes/not-found.tsx";
import { useAppStateStore } from "../stores/app-state.ts";
import { AppBody, AppMain, AppTopbar } from "./app-shell.tsx";
import { BesideViewer } from "./beside-viewer.tsx";
import { composerOnScreen, putIntoPrompt } from "./composer-on-screen.ts";
import { useStartConversation } from "./start-conversation.ts";

/** One conversation with its title and what there is to know about it. */
export function ConversationRoute() {
  const { conversationId } = getRouteApi("/frame/conversation/$conversationId").useParams();
  const { t } = useTranslation("web");
  const { data: conversation } = useConversation(conversationId);
  const { hasInfo } = useConversationInfo(conversationId);
  const info = useSessionInfoPanel();
  useActiveConversation(conversationId);
  const drawn = useDrawnConversation(conversationId);
  return (
    <LineCommentContext value={putCommentIntoPrompt}>
      <BesideViewer>
        <AppMain>
          <AppTopbar
            className="border-b"
            title={conversation?.name}
            actions={
              <>
                <AgentConnectionIndicator agentId={conversation?.extra.backend} />
                {hasInfo && (
                  <IconButton
                    icon={PanelRight}
                    label={t(info.open ? "sessionInfo.collapse" : "sessionInfo.expand")}
                    pressed={info.open}
                    tooltipSide="bottom"
                    onClick={info.toggle}
                  />
                )}
                <ShowViewerButton />
              </>
            }
          />
          <AppBody>
            <PluginTurnObservers conversationId={conversationId} />
            <TurnsTakenOff value={drawn.turnsTakenOff}>
              <Talk key={drawn.id} conversationId={drawn.id} />
            </TurnsTakenOff>
            {info.open && <InfoPanel conversationId={drawn.id} floats={info.floats} />}
          </AppBody>
        </AppMain>
      </BesideViewer>
    </LineCommentContext>
  );
}

/**
 * How long a step may wait as a transition before the timer makes the same update an ordinary one.
 */
const LONGEST_TRANSITION_MS = 100;

/**
 * The conversation follows its title step by step. To take a long one from the screen is much work, to draw the next is
 * more, and the click that asks for both has some of its own: at once, they would hold the page for too long.
 */
function useDrawnConversation(conversationId: string): { id: string; turnsTakenOff: number } {
  const [drawn, setDrawn] = useState({ id: conversationId, turnsTakenOff: 0 });
  // Each run makes one step, and the new state starts the next run. If TURNS_AT_ONCE were 10,
  // leaving a conversation with 25 user messages would go through 10, 20 and 30 turns taken off,
  // and then switch the id with the count back at 0. A conversation without user messages in the
  // store is left at once.
  useEffect(() => {
    const isStaying = drawn.id === conversationId;
    // Coming back to the old conversation halfway through passes this check, as some turns are
    // still off; the next step then puts them all back in one go.
    if (isStaying && drawn.turnsTakenOff === 0) return;
    const turns = useMessageStore
      .getState()
      .getMessages(drawn.id)
      .filter(({ type }) => type === "user");
    const next =
      !isStaying && turns.length > drawn.turnsTakenOff
        ? { id: drawn.id, turnsTakenOff: drawn.turnsTakenOff + TURNS_AT_ONCE }
        : { id: conversationId, turnsTakenOff: 0 };
    // Both calls set the same object. If the transition is drawn first, the changed state reruns
    // the effect, and its cleanup stops the timer.
    startTransition(() => setDrawn(next));
    // An answer that grows in the old one would begin that anew again and again.
    const timer = setTimeout(() => setDrawn(next), LONGEST_TRANSITION_MS);
    return () => clearTimeout(timer);
  }, [conversationId, drawn]);
  return drawn;
}

/**
 * Thanks to memo, toggling the info panel or a new title in the route doesn't draw the transcript
 * again. The count of turns taken off still gets through, because it comes by context and not as a
 * prop. The key at the call site mounts a fresh one for another conversation.
 */
const Talk = memo(function Talk({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation("web");
  const navigate = useNavigate();
  const { data: conversation } = useConversation(conversationId);
  return (
    <PresentationProvider value={useStartConversation(conversation)}>
      <ConversationPage
        conversationId={conversationId}
        placeholder={t("composer.placeholder")}
        inputRef={composerOnScreen}
        onOpenPlugins={() => void navigate({ to: "/plugins" })}
        notFound={<NotFound />}
        onConfigureModel={() => void navigate({ to: "/setting/model" })}
      />
    </PresentationProvider>
  );
});

const InfoPanel = memo(function InfoPanel({
  conversationId,
  floats,
}: {
  conversationId: string;
  floats: boolean;
}) {
  // Asked again here, since the route's own check is for the new conversation while this panel may
  // still show the old one.
  const { hasInfo, projectFolder } = useConversationInfo(conversationId);
  if (!hasInfo) return null;
  return (
    <WorkspaceSidePanel
      conversationId={conversationId}
      cwd={projectFolder}
      className={
        floats
          ? "absolute top-14 right-2 z-1 h-2/3 rounded-xl bg-popover shadow-md transition-[translate] duration-150 starting:translate-x-full"
          : "border-l"
      }
    />
  );
});

function useConversationInfo(conversationId: string): { hasInfo: boolean; projectFolder?: string } {
  const { data: conversation } = useConversation(conversationId);
  // A workspace path without a workspaceId doesn't count as a project, and so gives the panel no
  // folder.
  const projectFolder = conversation?.extra.workspaceId ? conversation.extra.workspace : undefined;
  // The hook has to stay left of the ||. On the right it would be skipped whenever there is a
  // project folder, and React needs the same hooks on every render.
  return { hasInfo: useHasPanelContent(conversationId) || Boolean(projectFolder), projectFolder };
}

/**
 * Defined outside the component, so that the context keeps the same value from render to render.
 * Without a field on screen, putIntoPrompt drops the comment.
 */
function putCommentIntoPrompt({ path, line, comment }: DiffLineComment): void {
  putIntoPrompt((composer) => composer.insertLineComment({ path, name: pathName(path), line, comment }));
}

function ShowViewerButton() {
  const { t } = useTranslation("web");
  const isVisible = useFileViewerStore(selectViewerVisible);
  const toggleVisible = useFileViewerStore((state) => state.toggleVisible);
  // The button goes away while the viewer is visible, so the toggle can only open it from here.
  if (isVisible) return null;
  return (
    <IconButton
      icon={PanelRightOpen}
      label={t("viewerPane.show")}
      tooltipSide="bottom"
      onClick={toggleVisible}
    />
  );
}

/** Where there is room the panel stands beside the conversation; else it opens over it, and only when asked to. */
function useSessionInfoPanel() {
  const sessionInfoOpen = useAppStateStore((state) => state.sessionInfoOpen);
  const toggleSessionInfo = useAppStateStore((state) => state.toggleSessionInfo);
  // Kept apart from the stored choice: opening the viewer in a wide window hides a panel that
  // stood open, as this starts out false, and closing the viewer brings it back from the store.
  const [openOver, setOpenOver] = useState(false);
  const isViewerOpen = useFileViewerStore(selectViewerVisible);
  // useWideWindow is a hook too, so it stands first in the condition, where it can't be skipped.
  return useWideWindow() && !isViewerOpen
    ? { floats: false, open: sessionInfoOpen, toggle: toggleSessionInfo }
    : { floats: true, open: openOver, toggle: () => setOpenOver(!openOver) };
}
