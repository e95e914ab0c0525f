import { useTranslation } from "react-i18next";
import { wasRefused } from "#transcript/harness-meta.ts";
import { isMessageSettled } from "#transcript/message-readers.ts";
import type { ToolCallView } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { ToolCallLabel } from "../tool-calls/labels.tsx";
import { resolveToolPresenter, SUB_AGENT_ICON, type ToolPresenter } from "../tool-calls/presenters.tsx";
import { AssistantBubble } from "./bubbles.tsx";
import { CollapsibleBlock } from "./collapsible-block.tsx";
import { ThinkingBlock } from "./thinking-block.tsx";
import { isToolCallNode, nodeKey, type ToolCallNode, type TranscriptNode } from "./tool-call-tree.ts";

export function ToolCallCard({
  node,
  streaming,
  stopped = false,
}: {
  node: ToolCallNode;
  streaming: boolean;
  /** Its turn has ended: what isn't settled by now never will be. */
  stopped?: boolean;
}) {
  const { t } = useTranslation("agent");
  const told = toToolCallView(node.message.raw);
  const unsettled = told.status !== "completed" && told.status !== "failed";
  const isRefused = told.status !== "completed" && wasRefused(node.message.raw);
  const status = isRefused ? "refused" : unsettled && stopped ? "failed" : told.status;
  const view: ToolCallView = { ...told, streaming, status };
  const presenter = cardPresenter(view, node, streaming);
  const body = presenter.body?.(view);
  return (
    <CollapsibleBlock
      icon={presenter.Icon}
      label={
        <>
          <presenter.Label view={view} />
          {isRefused && <span className="shrink-0 pl-2 text-xs">{t("chat.refused")}</span>}
        </>
      }
      streaming={streaming}
      isCollapsed
      collapsible={body !== null && body !== undefined}
      variant={view.status === "failed" ? "destructive" : "default"}
    >
      {body}
    </CollapsibleBlock>
  );
}

function cardPresenter(view: ToolCallView, node: ToolCallNode, streaming: boolean): ToolPresenter {
  const answer = resolveToolPresenter(view);
  if (!("subAgent" in answer) && (answer.presenter.ownsCard || node.children.length === 0)) {
    return answer.presenter;
  }
  return {
    Icon: SUB_AGENT_ICON,
    Label: SubAgentLabel,
    body: () =>
      node.children.length > 0 ? <SubCallFold subCalls={node.children} streaming={streaming} /> : null,
  };
}

function SubAgentLabel({ view }: { view: ToolCallView }) {
  return <ToolCallLabel verb={view.title} />;
}

/** A sub-agent's work, inside the card of the call that started it. */
export function SubCallFold({ subCalls, streaming }: { subCalls: TranscriptNode[]; streaming: boolean }) {
  return (
    <div className="flex flex-col gap-1">
      {subCalls.map((node) => (
        <SubCall key={nodeKey(node)} node={node} streaming={streaming && node === subCalls.at(-1)} />
      ))}
    </div>
  );
}

function SubCall({ node, streaming }: { node: TranscriptNode; streaming: boolean }) {
  if (isToolCallNode(node)) {
    return <ToolCallCard node={node} streaming={streaming && !isMessageSettled(node.message)} />;
  }
  if (node.type === "thinking") return <ThinkingBlock text={node.content} streaming={false} />;
  if (node.type !== "assistant" || node.content.trim() === "") return null;
  return <AssistantBubble message={node} streaming={streaming && node.status === "streaming"} />;
}
