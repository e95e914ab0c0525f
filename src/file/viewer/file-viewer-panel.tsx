import { FileDiff, Globe, Maximize2, Minimize2, PanelRightClose } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { DiffCard } from "#rich-text/diff/diff-card.tsx";
import { Markdown } from "#rich-text/markdown/markdown.tsx";
import { pathName } from "#rich-text/path-name.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import type { FileSystemProvider } from "#service-client/file-system.ts";
import { classNames } from "#ui/class-names.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { type StripTab, TabStrip } from "#ui/tab-strip.tsx";
import { fileIconFor } from "../file-kinds.ts";
import { FileSystemScope } from "../file-system.ts";
import { FilePreview } from "../preview/file-preview.tsx";
import { toWorkspaceRelative } from "../workspace-path.ts";
import { BrowserTab } from "./browser-tab.tsx";
import { type FileViewerTab, useFileViewerStore } from "./file-viewer-store.ts";
import type { FileViewerTarget } from "./viewer-target.ts";

export interface FileViewerPanelProps {
  fileSystemProvider: FileSystemProvider | null;
  workspaceRoot: string | null;
  /** What a running tool call has written of a file so far. */
  useStreamingFileText(toolCallId: string | undefined): string | undefined;
}

/** Files, pages and changes beside the conversation, each in a tab. */
export function FileViewerPanel(props: FileViewerPanelProps) {
  const { t } = useTranslation("agent");
  const { renderWebPage } = useAppConfig();
  const { tabs, activeTabId, setActiveTab, closeTab, close, openWebPage } = useFileViewerStore();
  const [isFullscreen, setFullscreen] = useState(false);
  const active = tabs.find(({ id }) => id === activeTabId) ?? tabs[0];
  return (
    <aside
      aria-label={t("file.listLabel")}
      className={classNames(
        "flex min-h-0 flex-col overflow-hidden rounded-xl bg-background shadow-sm ring ring-border",
        isFullscreen ? "fixed inset-2 z-40" : "my-2 mr-2 h-[calc(100%-1rem)]",
      )}
    >
      <div className="flex h-12 shrink-0 items-center gap-1 border-b px-2.5">
        <TabStrip
          className="flex-1"
          aria-label={t("file.listLabel")}
          tabs={tabs.map(({ id, target }) => describe(id, target, t("file.browserBlankTitle")))}
          activeId={active?.id ?? null}
          onSelect={setActiveTab}
          onClose={closeTab}
          closeLabel={t("file.closeTab")}
          end={
            renderWebPage && (
              <IconButton
                icon={Globe}
                size="xs"
                label={t("file.newTabBrowser")}
                tooltipSide="bottom"
                onClick={() => openWebPage("")}
              />
            )
          }
        />
        <IconButton
          icon={isFullscreen ? Minimize2 : Maximize2}
          size="xs"
          label={t(isFullscreen ? "file.exitFullscreen" : "file.fullscreen")}
          pressed={isFullscreen}
          tooltipSide="bottom"
          onClick={() => setFullscreen(!isFullscreen)}
        />
        <IconButton
          icon={PanelRightClose}
          size="xs"
          label={t("file.collapsePane")}
          tooltipSide="bottom"
          onClick={close}
        />
      </div>
      <FileSystemScope value={props.fileSystemProvider}>
        {active ? (
          <TabContent key={active.id} tab={active} {...props} />
        ) : (
          <EmptyState title={t("git.empty")} className="m-auto" />
        )}
      </FileSystemScope>
    </aside>
  );
}

function TabContent({
  tab: { id, target },
  fileSystemProvider,
  workspaceRoot,
  useStreamingFileText,
}: FileViewerPanelProps & { tab: FileViewerTab }) {
  const written = useStreamingFileText(target.kind === "file" ? target.streamingToolCallId : undefined);
  switch (target.kind) {
    case "file":
      return (
        fileSystemProvider && (
          <FilePreview path={toWorkspaceRelative(target.path, workspaceRoot)} text={written} />
        )
      );
    case "diff":
      return (
        <div className="flex min-h-0 flex-1 flex-col gap-3 overflow-auto p-3">
          {target.files.flatMap(({ path, diffs }) =>
            diffs.map((diff, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a file's changes have no other name
              <DiffCard key={`${path}:${index}`} path={path} {...diff} />
            )),
          )}
        </div>
      );
    case "content":
      return (
        <div className="min-h-0 flex-1 overflow-auto px-6 py-4">
          <Markdown text={target.text} incremental />
        </div>
      );
    case "web":
      return <BrowserTab id={id} target={target} />;
    default:
      return null;
  }
}

function describe(id: string, target: FileViewerTarget, blank: string): StripTab {
  switch (target.kind) {
    case "file":
      return { id, title: pathName(target.path), icon: fileIconFor(target.path) };
    case "diff":
      return { id, title: pathName(target.selectedPath), icon: FileDiff };
    case "web":
      return { id, title: target.title || target.url || blank, icon: Globe };
    default:
      return { id, title: "title" in target ? target.title : "" };
  }
}
