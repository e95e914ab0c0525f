/*
 * Wires the file viewer's store to the presentation context, through which the components below
 * open files, diffs, web pages and sub-agents.
 */
import { type ReactNode, useMemo } from "react";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { isWorkspacePath } from "#file/workspace-path.ts";
import { useLineComment } from "#rich-text/diff/line-comment.tsx";
import { type Presentation, PresentationProvider } from "../tool-calls/presentation.tsx";
import { ChatMarkdown } from "./chat-markdown.tsx";

/** What tool calls and answers name opens in the viewer beside them. */
export function ViewerBridge({
  commands,
  children,
}: {
  /** The slash commands that the agent knows. */
  commands?: readonly string[];
  children: ReactNode;
}) {
  const workspaceRoot = useFileViewerStore((state) => state.workspaceRoot);
  const onLineComment = useLineComment();
  const value = useMemo((): Presentation => {
    // Read without subscribing, so changes in the viewer don't rebuild the context value. The
    // workspace root is subscribed to above because the answer of canOpenFile depends on it.
    const viewer = useFileViewerStore.getState();
    // The line comment handler and the commands are left out entirely when unset, not passed as
    // undefined.
    return {
      renderMarkdown: (text) => <ChatMarkdown text={text} size="compact" />,
      // The second argument may be missing; its toolCallId reaches the viewer as
      // streamingToolCallId.
      openFile: (path, { toolCallId } = {}) => viewer.openFile(path, { streamingToolCallId: toolCallId }),
      canOpenFile: (path) => isWorkspacePath(path, workspaceRoot),
      openDiff: viewer.openDiff,
      openWebPage: viewer.openWebPage,
      openPluginUri: viewer.openPluginUri,
      openSubAgent: viewer.openSubAgentFleet,
      ...(onLineComment && { onLineComment }),
      ...(commands && { commands }),
    };
  }, [workspaceRoot, onLineComment, commands]);
  return <PresentationProvider value={value}>{children}</PresentationProvider>;
}
