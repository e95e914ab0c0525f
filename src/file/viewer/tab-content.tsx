import type { ReactNode } from "react";
import { Markdown } from "#rich-text/markdown/markdown.tsx";
import { useAppConfig } from "#service-client/app-config.tsx";
import type { FileSystemProvider } from "#service-client/file-system.ts";
import { FilePreview } from "../preview/file-preview.tsx";
import { toWorkspaceRelative } from "../workspace-path.ts";
import { BrowserTab } from "./browser-tab.tsx";
import { FileDiffPanel } from "./file-diff-panel.tsx";
import type { FileViewerTab } from "./file-viewer-store.ts";
import { CommitTab, GitDiffTab } from "./git-tabs.tsx";
import type { FileViewerTarget } from "./viewer-target.ts";

/** What tabs show of the rooms above this one. */
export interface TabServices {
  fileSystemProvider: FileSystemProvider | null;
  workspaceRoot: string | null;
  /** What a running tool call has written of a file so far; null while it hasn't told yet. */
  useStreamingFileText(toolCallId: string | undefined): string | null | undefined;
  renderSubAgents(): ReactNode;
  renderPluginApp(page: { route: string }): ReactNode;
}

export function TabContent({ tab: { id, target }, ...services }: TabServices & { tab: FileViewerTab }) {
  switch (target.kind) {
    case "file":
      return services.fileSystemProvider && <FileTab target={target} {...services} />;
    case "diff":
      return (
        <div className="min-h-0 flex-1 overflow-y-auto">
          <FileDiffPanel files={target.files} selectedPath={target.selectedPath} />
        </div>
      );
    case "content":
      return <ContentTab text={target.text} />;
    case "web":
      return <BrowserTab id={id} target={target} />;
    case "commit":
      return <CommitTab {...target} />;
    case "gitDiff":
      return <GitDiffTab {...target} />;
    case "subAgent":
      return services.renderSubAgents();
    case "pluginUri":
      return services.renderPluginApp({ route: target.url });
  }
}

/** A file that is being written grows before the reader's eyes, and is read from the disk once it is done. */
function FileTab({
  target,
  workspaceRoot,
  useStreamingFileText,
}: TabServices & { target: FileViewerTarget & { kind: "file" } }) {
  const written = useStreamingFileText(target.streamingToolCallId);
  return <FilePreview path={toWorkspaceRelative(target.path, workspaceRoot)} text={written} />;
}

function ContentTab({ text }: { text: string }) {
  const { assetPrefix } = useAppConfig();
  return (
    <div className="min-h-0 flex-1 overflow-auto px-6 py-4">
      <Markdown text={text} incremental remoteDistBaseUrl={assetPrefix} />
    </div>
  );
}
