import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { selectActiveViewerTarget, useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { toWorkspaceRelative } from "#file/workspace-path.ts";
import { appEntryTitleKey } from "#plugin-ui/look-ups.ts";
import type { ToolCallSummary } from "#plugin-ui/plugin-ui.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { useProcessingState } from "./processing-state.ts";

/** Lets plug-ins watch a turn, so that they can open what it brings beside the conversation. It draws nothing. */
export function PluginTurnObservers({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation();
  const { effectiveProcessing: isProcessing } = useProcessingState(conversationId);
  const [readCalls] = useState(rememberCallsOfTurn);
  const toolCalls = useMessageStore((state) => readCalls(state.getMessages(conversationId)));
  const workspaceRoot = useFileViewerStore((state) => state.workspaceRoot);
  useEffect(() => {
    if (!isProcessing) useFileViewerStore.getState().resetAutoOpenedPlugins();
  }, [isProcessing]);

  for (const { pluginId, useTurnObserver } of pluginUiRegistry.list("turnObserver")) {
    // biome-ignore lint/correctness/useHookAtTopLevel: the registry never changes, so each render calls the same hooks
    useTurnObserver({
      conversationId,
      isProcessing,
      toolCalls,
      toWorkspaceRelative: (path) => toWorkspaceRelative(path, workspaceRoot),
      turnOnce(run) {
        const { autoOpenedPlugins, markAutoOpenedPlugin } = useFileViewerStore.getState();
        if (autoOpenedPlugins.includes(pluginId)) return;
        markAutoOpenedPlugin(pluginId);
        run();
      },
      autoOpenApp(route) {
        const viewer = useFileViewerStore.getState();
        const title = t(appEntryTitleKey(route) ?? pluginId);
        if (!selectActiveViewerTarget(viewer)) viewer.openPluginApp(route, title, { remount: false });
      },
      autoOpenFile(path) {
        const viewer = useFileViewerStore.getState();
        if (!selectActiveViewerTarget(viewer)) viewer.openFile(path);
      },
    });
  }
  return null;
}

/** Those since the user's last message; the same list for as long as none of them has changed. */
function rememberCallsOfTurn(): (messages: readonly ConversationMessage[]) => ToolCallSummary[] {
  let known: ConversationMessage[] = [];
  let summaries: ToolCallSummary[] = [];
  return (messages) => {
    const begin = messages.findLastIndex(({ type }) => type === "user") + 1;
    const calls = messages.slice(begin).filter(({ type }) => type === "tool_call");
    if (calls.length === known.length && calls.every((call, index) => call === known[index]))
      return summaries;
    known = calls;
    summaries = calls.flatMap((call) => (call.type === "tool_call" ? [summaryOf(call.raw)] : []));
    return summaries;
  };
}

function summaryOf(raw: Record<string, unknown>): ToolCallSummary {
  const { toolName, title, kind, status, rawInput } = toToolCallView(raw);
  return { name: toolName ?? title ?? "", title, kind, status, rawInput };
}
