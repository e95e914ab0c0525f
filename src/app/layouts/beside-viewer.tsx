import { useParams } from "@tanstack/react-router";
import { lazy, type ReactNode, Suspense, useEffect } from "react";
import { useTranslation } from "react-i18next";
import { useStreamingFileText } from "#agent/view/streaming-file-text.ts";
import { selectViewerVisible, useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { STORAGE_KEYS } from "#service-client/storage-keys.ts";
import { useNarrowWindow } from "#ui/narrow-window.ts";
import { ResizableSplit } from "#ui/resizable-split.tsx";
import { Sheet } from "#ui/sheet.tsx";
import { useWorkspaceOnScreen } from "./workspace-on-screen.ts";

const FileViewerPanel = lazy(async () => ({
  default: (await import("#file/viewer/file-viewer-panel.tsx")).FileViewerPanel,
}));

/** A page with the viewer at its right, or over it where there is no room. */
export function BesideViewer({ children }: { children: ReactNode }) {
  const { conversationId } = useParams({ strict: false });
  const isVisible = useFileViewerStore(selectViewerVisible);
  const { root, files } = useWorkspaceOnScreen();
  const isNarrow = useNarrowWindow();
  const { t } = useTranslation("agent");

  useEffect(() => {
    const { setActiveConversation, setWorkspaceRoot } = useFileViewerStore.getState();
    setActiveConversation(conversationId ?? null);
    setWorkspaceRoot(root);
  }, [conversationId, root]);

  const viewer = isVisible && (
    <Suspense>
      <FileViewerPanel
        fileSystemProvider={files}
        workspaceRoot={root}
        useStreamingFileText={useStreamingFileText}
      />
    </Suspense>
  );
  if (isNarrow)
    return (
      <>
        {children}
        <Sheet
          side="bottom"
          title={t("file.listLabel")}
          hideTitle
          hideClose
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
