/*
 * Draws a tool call as a collapsible card, and a sub-agent's work as a list of entries.
 * ToolCallCard turns the raw message into a view, settles the status to show, and takes icon,
 * label and body from the presenter that cardPresenter picks. The parts recurse: a card with
 * nested entries may hold a SubCallFold, whose rows are SubCalls, and a SubCall that is a tool
 * call is a ToolCallCard again. The streaming flag is handed down along that path and is narrowed
 * to the last entry at each level.
 */
import { type ReactNode, useState } from "react";
import { useTranslation } from "react-i18next";
import { wasRefused } from "#transcript/harness-meta.ts";
import { isMessageSettled } from "#transcript/message-readers.ts";
import { contentText, pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { contentEntriesBody } from "../tool-calls/bodies.tsx";
import { ToolCallLabel } from "../tool-calls/labels.tsx";
import { resolveToolPresenter, SUB_AGENT_ICON, type ToolPresenter } from "../tool-calls/presenters.tsx";
import { AssistantBubble } from "./bubbles.tsx";
import { ChatMarkdown } from "./chat-markdown.tsx";
import { CollapsibleBlock } from "./collapsible-block.tsx";
import { FoldSection } from "./fold-section.tsx";
import { formatElapsed } from "./format-time.ts";
import { ThinkingBlock } from "./thinking-block.tsx";
import {
  isToolCallNode,
  messageOf,
  nodeKey,
  type ToolCallNode,
  type TranscriptNode,
} from "./tool-call-tree.ts";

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
  // A completed call is not shown as refused, whatever its raw data says.
  const isRefused = told.status !== "completed" && wasRefused(node.message.raw);
  // Refusal comes first, then the end of the turn, then what the call itself reports. A call that
  // is neither completed nor failed turns to "failed" once stopped is true, and keeps its own
  // status before that.
  const status = isRefused ? "refused" : unsettled && stopped ? "failed" : told.status;
  // Presenters, labels and bodies get this corrected status, so they agree with the card's colour.
  const view: ToolCallView = { ...told, streaming, status };
  const presenter = cardPresenter(view, node, streaming);
  // Null or undefined here leaves a card that can't be opened.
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
      isCollapsed={!presenter.stayOpen}
      collapsible={body !== null && body !== undefined}
      variant={view.status === "failed" ? "destructive" : "default"}
    >
      {body}
    </CollapsibleBlock>
  );
}

function cardPresenter(view: ToolCallView, node: ToolCallNode, streaming: boolean): ToolPresenter {
  const answer = resolveToolPresenter(view);
  // The resolved presenter stands if it isn't marked as a sub-agent and either owns its card or
  // has no nested entries to show. An ordinary call with two children therefore gets the sub-agent
  // card below, while one whose presenter sets ownsCard keeps its own.
  if (!("subAgent" in answer) && (answer.presenter.ownsCard || node.children.length === 0)) {
    return answer.presenter;
  }
  return {
    Icon: SUB_AGENT_ICON,
    Label: SubAgentLabel,
    // Nested entries take precedence; the report in the call's content is used when there are
    // none.
    body: () =>
      node.children.length > 0 ? (
        <SubCallFold subCalls={node.children} streaming={streaming} />
      ) : (
        subAgentReport(view)
      ),
  };
}

function SubAgentLabel({ view }: { view: ToolCallView }) {
  return <ToolCallLabel verb={pickString(view.rawInput, ["description"]) ?? view.title} />;
}

/** What a sub-agent has answered whose steps its agent keeps to itself. */
function subAgentReport(view: ToolCallView): ReactNode {
  const told = contentText(view.content);
  // Without text, or after a failure, the content entries are shown as they are and not read as a
  // report.
  if (!told || view.status === "failed") return contentEntriesBody(view);
  // The match is greedy: it runs from the first opening task_result tag to the last closing one.
  // Text without such a pair is shown whole.
  const text = /<task_result>([\s\S]*)<\/task_result>/.exec(told)?.[1] ?? told;
  return <ChatMarkdown text={text.trim()} size="compact" />;
}

/** A sub-agent's work, inside the card of the call that started it or in a tab of its own. */
export function SubCallFold({
  subCalls,
  streaming,
  foldProcess = false,
}: {
  subCalls: TranscriptNode[];
  streaming: boolean;
  /** Puts the steps before the last answer behind one line. */
  foldProcess?: boolean;
}) {
  const { t } = useTranslation("agent");
  const [collapsed, setCollapsed] = useState(true);
  const row = (node: TranscriptNode) => (
    <SubCall key={nodeKey(node)} node={node} streaming={streaming && node === subCalls.at(-1)} />
  );
  // With -1 the lookup below finds no answer, which leads to the plain list.
  const answerIndex = foldProcess ? subAnswerIndex(subCalls) : -1;
  const [first, answer] = [subCalls[0], subCalls[answerIndex]];
  // Index 0 also gives the plain list, as nothing stands before the answer to fold. With five
  // entries and the answer at 3, entries 0 to 2 fold and 3 and 4 stay in sight.
  if (answerIndex <= 0 || !first || !answer) {
    return <div className="flex flex-col gap-1">{subCalls.map(row)}</div>;
  }
  // Runs from the creation of the first entry to that of the answer, so steps after the answer
  // don't count.
  const duration = formatElapsed(messageOf(answer).createdAt - messageOf(first).createdAt);
  return (
    <div className="flex flex-col gap-1">
      <FoldSection
        label={[t("chat.foldDetails"), duration && t("chat.taskElapsed", { duration })]
          .filter(Boolean)
          .join(" · ")}
        collapsed={collapsed}
        onToggle={() => setCollapsed(!collapsed)}
      >
        {subCalls.slice(0, answerIndex).map(row)}
      </FoldSection>
      {subCalls.slice(answerIndex).map(row)}
    </div>
  );
}

/** The last words, unless they are still being written. */
function subAnswerIndex(subCalls: TranscriptNode[]): number {
  const index = subCalls.findLastIndex(
    (node) => !isToolCallNode(node) && node.type === "assistant" && node.content.trim() !== "",
  );
  const answer = subCalls[index];
  // A last answer still streaming gives -1 even if an earlier one is complete, so nothing folds
  // yet. Without any answer the index is -1 already.
  return answer && !isToolCallNode(answer) && "status" in answer && answer.status === "streaming"
    ? -1
    : index;
}

function SubCall({ node, streaming }: { node: TranscriptNode; streaming: boolean }) {
  if (isToolCallNode(node)) {
    return <ToolCallCard node={node} streaming={streaming && !isMessageSettled(node.message)} />;
  }
  if (node.type === "thinking") return <ThinkingBlock text={node.content} streaming={false} />;
  // Other kinds of message, such as a user's, and blank answers leave no row in a sub-agent's
  // list.
  if (node.type !== "assistant" || node.content.trim() === "") return null;
  return <AssistantBubble message={node} streaming={streaming && node.status === "streaming"} />;
}
