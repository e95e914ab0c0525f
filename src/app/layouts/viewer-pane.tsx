/*
 * Fills the general file viewer with what its tabs need from the rest of the program: streaming
 * file text, the sub-agents' view and embedded plug-in pages. The viewer receives these as props
 * and render functions. The list of plug-ins that a new tab can offer is worked out from the
 * registry and from the tabs now open in the viewer's store, and choosing one writes back to that
 * same store.
 */
import { useNavigate } from "@tanstack/react-router";
import { AppWindow } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStreamingFileText } from "#agent/view/streaming-file-text.ts";
import { SubAgentFleetView } from "#agent/view/sub-agents/sub-agent-fleet-view.tsx";
import { ViewerBridge } from "#agent/view/transcript/viewer-bridge.tsx";
import { FileViewerPanel } from "#file/viewer/file-viewer-panel.tsx";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import type { NewTabSource } from "#file/viewer/new-tab.tsx";
import { pluginAppRoute, pluginIdFromAppRoute } from "#plugin-ui/look-ups.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { FileSystemProvider } from "#service-client/file-system.ts";
import { EmbeddedPluginApp } from "../plugin-apps/embedded-plugin-app.tsx";
import { putIntoPrompt } from "./composer-on-screen.ts";

/** The viewer with all that its tabs can show. It is loaded when somebody first looks at it. */
export function ViewerPane({
  conversationId,
  root,
  files,
}: {
  conversationId?: string;
  root: string | null;
  files: FileSystemProvider | null;
}) {
  const navigate = useNavigate();
  return (
    <FileViewerPanel
      fileSystemProvider={files}
      workspaceRoot={root}
      useStreamingFileText={useStreamingFileText}
      renderSubAgents={() => (
        <ViewerBridge>
          <SubAgentFleetView />
        </ViewerBridge>
      )}
      renderPluginApp={({ route }) => (
        <EmbeddedPluginApp
          route={route}
          conversationId={conversationId}
          onOpenPlugins={() => void navigate({ to: "/plugins" })}
          onAddToConversation={(item) => putIntoPrompt((composer) => composer.insertContextInfo(item))}
        />
      )}
      newTabSources={usePluginAppSources()}
    />
  );
}

/** A plug-in has one tab at most. */
function usePluginAppSources(): NewTabSource[] {
  const { t } = useTranslation("agent");
  const tabs = useFileViewerStore((state) => state.tabs);
  // One element for each tab: the plug-in's id for a plug-in tab, false for other kinds. A file
  // tab beside one of plug-in "p1" gives [false, "p1"], and false never equals an id in the
  // look-up below.
  const openPlugins = tabs.map(
    ({ target }) => target.kind === "pluginUri" && pluginIdFromAppRoute(target.url),
  );
  // An entry that doesn't define showAddInPanel is left out, just like one whose function returns
  // false. The check runs again on each render.
  return pluginUiRegistry
    .list("appEntry")
    .filter(({ showAddInPanel }) => showAddInPanel?.())
    .map(({ pluginId, id, titleKey, icon }) => ({
      id: `${pluginId}/${id}`,
      label: t(titleKey),
      icon: icon ?? AppWindow,
      disabledReason: openPlugins.includes(pluginId) ? t("file.newTabAlreadyOpen") : undefined,
      // The route is built from the plug-in's id, which is what the look-up above reads back from
      // an open tab to disable this source.
      onSelect: () => useFileViewerStore.getState().openPluginApp(pluginAppRoute(pluginId, id), t(titleKey)),
    }));
}
