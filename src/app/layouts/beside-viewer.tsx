import { useParams } from "@tanstack/react-router";
import { lazy, type ReactNode, Suspense, useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import {
  selectActiveViewerTarget,
  selectViewerVisible,
  useFileViewerStore,
} from "#file/viewer/file-viewer-store.ts";
import { fileViewerTabTitle } from "#file/viewer/tab-look.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import { useNarrowWindow } from "#ui/narrow-window.ts";
import { ResizableSplit } from "#ui/resizable-split.tsx";
import { Sheet } from "#ui/sheet.tsx";
import { useWorkspaceOnScreen } from "./workspace-on-screen.ts";

const ViewerPane = lazy(async () => ({ default: (await import("./viewer-pane.tsx")).ViewerPane }));

/** A page with the viewer at its right, or over it where there is no room. */
export function BesideViewer({ children }: { children: ReactNode }) {
  const { conversationId } = useParams({ strict: false });
  // What another page has left open is no matter of this one, not even for its first frame.
  const isVisible = useFileViewerStore(
    (state) => selectViewerVisible(state) && state.activeConversationId === (conversationId ?? null),
  );
  const { root, files, isKnown } = useWorkspaceOnScreen();
  const isNarrow = useNarrowWindow();
  const { t } = useTranslation("agent");
  const title = useFileViewerStore((state) => {
    const target = selectActiveViewerTarget(state);
    return target ? fileViewerTabTitle(target, t) : t("file.listLabel");
  });

  useEffect(() => {
    const { setActiveConversation, setWorkspaceRoot } = useFileViewerStore.getState();
    setActiveConversation(conversationId ?? null);
    // All that names a file is drawn anew with another folder, and the next conversation is often of the same one.
    if (isKnown) setWorkspaceRoot(root);
  }, [conversationId, root, isKnown]);

  const viewer = useIsViewerAlive(isVisible) && (
    <Suspense>
      <ViewerPane conversationId={conversationId} root={root} files={files} />
    </Suspense>
  );
  if (isNarrow)
    return (
      <>
        {children}
        <Sheet
          side="bottom"
          title={title}
          hideTitle
          hideClose
          keepMounted
          open={isVisible}
          onOpenChange={() => useFileViewerStore.getState().close()}
          className="h-[92vh]"
        >
          {viewer}
        </Sheet>
      </>
    );
  return (
    <ResizableSplit
      storageKey={STORAGE_KEYS.viewerLayout}
      main={<div className="flex h-full">{children}</div>}
      side={viewer}
      mainShare={{ default: 68, min: 40 }}
      sideShare={{ default: 32, min: 24, max: 60 }}
      sideVisible={isVisible}
    />
  );
}

/** Once looked at, the viewer lives on out of sight for as long as it has tabs: pages in them keep their state. */
function useIsViewerAlive(isVisible: boolean): boolean {
  const hasTabs = useFileViewerStore((state) => state.tabs.length > 0);
  const [wasLookedAt, setWasLookedAt] = useState(isVisible);
  if (isVisible && !wasLookedAt) setWasLookedAt(true);
  return isVisible || (wasLookedAt && hasTabs);
}
