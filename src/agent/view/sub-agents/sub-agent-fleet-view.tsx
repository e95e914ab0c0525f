/*
 * Shows either the list of a conversation's sub-agents or the work of the selected one. Two
 * sources are joined by tool call id: the fleet from the runtime store gives status and type,
 * while the tree built from the messages gives the prompt, the nested calls and the time of the
 * last update. The selection lives in the file viewer's store, where a row sets it and the back
 * button clears it. A selection whose call is not in the tree falls back to the list.
 */
import { ArrowLeft, Bot, CircleAlert, CircleCheck, type LucideIcon } from "lucide-react";
import { useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import type { SubAgentFleetItem } from "#service-api/conversations.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { parentToolUseIdOf } from "#transcript/message-readers.ts";
import { isSubAgentActive } from "#transcript/sub-agent-fleet.ts";
import { pickString } from "#transcript/tool-calls/readers.ts";
import { SectionHeader } from "#ui/collapsible-section.tsx";
import { formatEditedTime } from "#ui/edited-time.ts";
import { EmptyState } from "#ui/empty-state.tsx";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { rememberPicked, useGlance } from "../../stores/glance.ts";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";
import { useSubAgentFleet } from "../side-panel/conversation-lists.ts";
import { UserBubble } from "../transcript/bubbles.tsx";
import { SubCallFold } from "../transcript/tool-call-card.tsx";
import {
  buildToolCallTree,
  isToolCallNode,
  type ToolCallNode,
  type TranscriptNode,
} from "../transcript/tool-call-tree.ts";

/** The sub-agents of the conversation on screen, or what one of them has been told and has done. */
export function SubAgentFleetView() {
  const { t } = useTranslation("agent");
  const conversationId = useAcpRuntimeStore((state) => state.activeConversationId) ?? "";
  const fleet = useSubAgentFleet(conversationId);
  // Made once per mounted component, so that useGlance gets the same reader on each render. The
  // tree below is rebuilt only when the picked array is a new one.
  const [readWork] = useState(() => rememberPicked(workOfSubAgents));
  const messages = useGlance(conversationId, readWork);
  const tree = useMemo(() => buildToolCallTree(messages), [messages]);
  const selectedId = useFileViewerStore((state) => state.subAgentSelectedToolCallId);
  // Looks through nested calls too, so a sub-agent started by another sub-agent can be selected as
  // well.
  const node = selectedId ? findCall(tree, selectedId) : undefined;
  // Comes before the check for an empty fleet: a call found in the tree can be shown even if the
  // fleet has no item for it.
  if (node) return <SubAgentDetail node={node} item={fleet.find((item) => item.toolCallId === selectedId)} />;
  if (fleet.length === 0) return <EmptyState icon={Bot} title={t("file.subAgentEmpty")} className="m-auto" />;

  // The two filters are exact opposites, so each sub-agent stands in exactly one section. A
  // section without items still shows its header, with a line that says so.
  const active = fleet.filter(isSubAgentActive);
  const done = fleet.filter((item) => !isSubAgentActive(item));
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-3 py-2.5">
      {[
        { items: active, title: "file.subAgentSectionActive", none: "file.subAgentSectionActiveEmpty" },
        { items: done, title: "file.subAgentSectionDone", none: "file.subAgentSectionDoneEmpty" },
      ].map(({ items, title, none }) => (
        <section key={title} className="not-first:mt-3">
          <SectionHeader label={t(title, { count: items.length })} />
          {items.length === 0 && <p className="px-2 py-1 text-muted-foreground">{t(none)}</p>}
          {items.map((item) => (
            <SubAgentRow
              key={item.id}
              item={item}
              endedAt={item.toolCallId && findCall(tree, item.toolCallId)?.message.updatedAt}
            />
          ))}
        </section>
      ))}
    </div>
  );
}

/** With the calls that started them, and without what the agent itself says. */
function workOfSubAgents(messages: readonly ConversationMessage[]): ConversationMessage[] {
  // Tool calls of the agent itself stay in, since the call that starts a sub-agent is one of them
  // and becomes the node that its work hangs from. Other messages need a parent call to be kept.
  return messages.filter((message) => message.type === "tool_call" || parentToolUseIdOf(message));
}

/**
 * Searches depth first and returns the first match, or undefined once all branches are exhausted.
 * A node that matches is returned with its children, which the detail view then draws.
 */
function findCall(nodes: readonly TranscriptNode[], toolCallId: string): ToolCallNode | undefined {
  for (const node of nodes) {
    // Nodes that are no tool calls have neither the id nor the children that are read below.
    if (!isToolCallNode(node)) continue;
    const found = node.message.toolCallId === toolCallId ? node : findCall(node.children, toolCallId);
    if (found) return found;
  }
  return undefined;
}

/**
 * Holds only the endings that differ from the usual one; a status without an entry gets the check
 * mark.
 */
const ENDS: Partial<Record<SubAgentFleetItem["status"], LucideIcon>> = { failed: CircleAlert };

/**
 * The type of endedAt admits "" because the caller joins with &&, which passes an empty id
 * through. Like undefined, it is falsy, so no time is drawn.
 */
function SubAgentRow({ item, endedAt }: { item: SubAgentFleetItem; endedAt?: number | "" }) {
  const { t } = useTranslation("agent");
  const isActive = isSubAgentActive(item);
  // Selection goes by the id of the starting call, so without one the row is disabled. Activity
  // and time are shown only after the sub-agent has ended.
  const { toolCallId, status, activity } = item;
  return (
    <button
      type="button"
      disabled={!toolCallId}
      onClick={() => useFileViewerStore.getState().selectSubAgent(toolCallId ?? null)}
      className="hover-fade -outline-offset-2 flex w-full items-start gap-2 rounded-sm px-2 py-1 text-left enabled:hover:bg-tint/5"
    >
      <span className="grid h-5 w-4 shrink-0 place-items-center" title={t(`file.subAgentStatus.${status}`)}>
        {isActive ? (
          <Spinner className="text-success" />
        ) : (
          <Icon
            of={ENDS[status] ?? CircleCheck}
            className={status === "failed" ? "text-destructive" : "text-success"}
          />
        )}
      </span>
      <span className="min-w-0 flex-1">
        <span className="block truncate">{nameOf(item) ?? t("file.subAgentUnnamed")}</span>
        {!isActive && activity && (
          <span className="block truncate text-muted-foreground text-xs">{activity}</span>
        )}
      </span>
      {!isActive && endedAt && (
        <span className="shrink-0 text-muted-foreground text-xs leading-5">
          {formatEditedTime(endedAt, (key, values) => t(key, values ?? {}))}
        </span>
      )}
    </button>
  );
}

/**
 * Raises only the first letter: "explore" becomes "Explore". Without an item or a type it gives
 * undefined, and the callers put the text for an unnamed sub-agent instead.
 */
function nameOf(item: SubAgentFleetItem | undefined): string | undefined {
  return item?.type && item.type.charAt(0).toUpperCase() + item.type.slice(1);
}

function SubAgentDetail({ node, item }: { node: ToolCallNode; item?: SubAgentFleetItem }) {
  const { t } = useTranslation("agent");
  // Without a fleet item there is no status to go by, so the sub-agent counts as running: its
  // calls are drawn as streaming and unfolded, and the spinner shows beneath them.
  const isActive = !item || isSubAgentActive(item);
  const prompt = pickString(node.message.raw.rawInput, ["prompt"]);
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-9 shrink-0 items-center gap-1.5 border-b px-2.5">
        <IconButton
          icon={ArrowLeft}
          size="xs"
          label={t("file.subAgentBack")}
          onClick={() => useFileViewerStore.getState().selectSubAgent(null)}
        />
        <h2 className="truncate font-medium">{nameOf(item) ?? t("file.subAgentUnnamed")}</h2>
      </header>
      <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto p-4">
        {prompt && <UserBubble>{prompt}</UserBubble>}
        <SubCallFold subCalls={node.children} streaming={isActive} foldProcess={!isActive} />
        {isActive && (
          <p className="flex items-center gap-2 text-muted-foreground text-xs">
            <Spinner />
            {t("file.subAgentLoading")}
          </p>
        )}
      </div>
    </div>
  );
}
