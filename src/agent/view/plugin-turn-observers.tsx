/*
 * Runs the turn observers of the registered plug-ins for one conversation. The tool calls since
 * the last prompt are picked from the message store, summarised, and passed to each observer along
 * with the processing state and a few functions that open things in the file viewer. Which
 * plug-ins have already acted in a turn is kept in the viewer's store and cleared once no turn is
 * going on.
 */
import { useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { selectActiveViewerTarget, useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import { toWorkspaceRelative } from "#file/workspace-path.ts";
import { appEntryTitleKey } from "#plugin-ui/look-ups.ts";
import type { ToolCallSummary } from "#plugin-ui/plugin-ui.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { ConversationMessage, ToolCallMessage } from "#service-api/messages.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { rememberPicked } from "../stores/glance.ts";
import { useMessageStore } from "../stores/message-store.ts";
import { useProcessingState } from "./processing-state.ts";

/** Lets plug-ins watch a turn, so that they can open what it brings beside the conversation. It draws nothing. */
export function PluginTurnObservers({ conversationId }: { conversationId: string }) {
  const { t } = useTranslation();
  const { effectiveProcessing: isProcessing } = useProcessingState(conversationId);
  // Made once per mount: a wrapper created anew at each render would have nothing to remember from
  // the last one.
  const [readCalls] = useState(() => rememberPicked(callsSincePrompt));
  const calls = useMessageStore((state) => readCalls(state.getMessages(conversationId)));
  // Observers get the same array until the calls change, so they can use it as an effect's
  // dependency.
  const toolCalls = useMemo(() => calls.map(summaryOf), [calls]);
  const workspaceRoot = useFileViewerStore((state) => state.workspaceRoot);
  useEffect(() => {
    // Runs when a turn ends, and on mounting while idle, so that `turnOnce` lets each plug-in act
    // again in the next turn.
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
        // Read at the time of the call, as the marks may have changed since the last render.
        const { autoOpenedPlugins, markAutoOpenedPlugin } = useFileViewerStore.getState();
        if (autoOpenedPlugins.includes(pluginId)) return;
        // Marked before running, so that a `run` that throws or calls `turnOnce` again isn't
        // repeated within the turn.
        markAutoOpenedPlugin(pluginId);
        run();
      },
      autoOpenApp(route) {
        const viewer = useFileViewerStore.getState();
        const title = t(appEntryTitleKey(route) ?? pluginId);
        // Opens nothing while the viewer has an active target, so a plug-in doesn't take away what
        // the user is looking at.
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

function callsSincePrompt(messages: readonly ConversationMessage[]): ToolCallMessage[] {
  // Without a user message the index is -1, so `begin` is 0 and all messages count. For user,
  // tool_call, user, tool_call the last prompt is at 2, so `begin` is 3 and only the last call
  // remains.
  const begin = messages.findLastIndex(({ type }) => type === "user") + 1;
  return messages.slice(begin).filter((message) => message.type === "tool_call");
}

function summaryOf({ raw }: ToolCallMessage): ToolCallSummary {
  const { toolName, title, kind, status, rawInput } = toToolCallView(raw);
  // The name falls back to the title and then to an empty string, so it is never missing.
  return { name: toolName ?? title ?? "", title, kind, status, rawInput };
}
