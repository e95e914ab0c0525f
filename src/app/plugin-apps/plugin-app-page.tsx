/*
 * Draws a plug-in's page at the window's own address and gives it what it may need from the frame:
 * a top bar, a prompt for a new conversation, the setup dialog and ways to other pages. The entry
 * comes from the route's parameters, and an unknown one gets a message in its place. When the page
 * adds an item to a conversation, the page itself moves into the viewer and the window goes to the
 * start page with the item in the navigation state.
 */
import { getRouteApi, useNavigate, useRouter } from "@tanstack/react-router";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import type { PluginAppProps } from "#plugin-ui/plugin-ui.ts";
import { NO_PROJECT_ID } from "#service-api/conversations.ts";
import { PluginSetupDialog } from "../capabilities/plugin-setup-dialog.tsx";
import { AppBody, AppMain, AppTopbar } from "../layouts/app-shell.tsx";
import { NewConversationComposer } from "../layouts/new-conversation-composer.tsx";
import { UnknownPluginApp } from "./embedded-plugin-app.tsx";
import { findPluginApp } from "./find-plugin-app.ts";

/** One page of a plug-in, over the whole window. */
export function PluginAppPage() {
  const { pluginId, _splat } = getRouteApi("/frame/apps/$pluginId/$").useParams();
  const { entry, subPath } = findPluginApp(pluginId, _splat);
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { history } = useRouter();
  const conversationId = useFileViewerStore((state) => state.activeConversationId) ?? undefined;
  const [isSettingUp, setIsSettingUp] = useState(false);
  // An unknown entry has no title key, so the plug-in's id stands in.
  const title = entry ? t(entry.titleKey) : pluginId;

  /** The page goes on in the viewer, beside the prompt that the item stands in. */
  const addToConversation: PluginAppProps["onAddToConversation"] = (item) => {
    const viewer = useFileViewerStore.getState();
    // The tabs of the conversation before go now, or they would take this one along.
    viewer.setActiveConversation(null);
    // Has to come before the navigation, because it reads the address of this page, with the place
    // the user has reached in it, from the window's history. An empty label falls back to the
    // page's title.
    viewer.openPluginApp(history.location.href, item.label || title);
    // The item travels in the history state rather than in the address, so the address stays a
    // plain "/".
    void navigate({ to: "/", state: { pendingMention: item } });
  };

  // The entry decides about two of its props: with a Title of its own the bar gets no plain title,
  // and without newConversationInput no prompt is made.
  return (
    <AppMain>
      <AppBody>
        {entry ? (
          <entry.Component
            subPath={subPath}
            conversationId={conversationId}
            onOpenSetup={() => setIsSettingUp(true)}
            onOpenPlugins={() => void navigate({ to: "/plugins" })}
            onAddToConversation={addToConversation}
            topbar={
              <AppTopbar className="border-b" title={entry.Title ? undefined : title}>
                {entry.Title && <entry.Title title={title} />}
              </AppTopbar>
            }
            newConversationInput={
              entry.newConversationInput && <AppComposer {...entry.newConversationInput} />
            }
          />
        ) : (
          <UnknownPluginApp />
        )}
      </AppBody>
      <PluginSetupDialog
        pluginId={isSettingUp ? pluginId : undefined}
        onClose={() => setIsSettingUp(false)}
      />
    </AppMain>
  );
}

/** Begins a conversation from a plug-in's page. */
function AppComposer({ placeholderKey }: { placeholderKey: string }) {
  const { t } = useTranslation("web");
  // Starts without a project, and the choice lives only as long as this composer is mounted.
  const [workspaceId, setWorkspaceId] = useState(NO_PROJECT_ID);
  return (
    <NewConversationComposer
      placeholder={t(placeholderKey)}
      selectedWorkspaceId={workspaceId}
      onSelectWorkspace={setWorkspaceId}
      // What was begun for the welcome page has no business here.
      draftId={placeholderKey}
      extra={{ cronTz: Intl.DateTimeFormat().resolvedOptions().timeZone }}
    />
  );
}
