import type { TFunction } from "i18next";
import { memo, type ReactNode, useEffect, useMemo, useState } from "react";
import { useTranslation } from "react-i18next";
import type { AssistantMessage, ConversationMessage } from "#service-api/messages.ts";
import { Fold } from "#ui/disclosure.tsx";
import { isVisualToolCall } from "../tool-calls/plugin-presenters.tsx";
import { FoldSection } from "./fold-section.tsx";
import { formatElapsed } from "./format-time.ts";
import { MessageFooter } from "./message-footer.tsx";
import { flattenNodes, isToolCallNode, messageOf, nodeKey, type TranscriptNode } from "./tool-call-tree.ts";
import { TranscriptRow } from "./transcript-row.tsx";
import { deriveTurnResults, TurnResultCards, type TurnResults } from "./turn-results.tsx";
import { finalAnswerIndex, stopHintKey, type Turn } from "./turns.ts";

interface TurnViewProps {
  turn: Turn;
  /** The agent still works on it. */
  isActiveTurn: boolean;
  isLastTurn: boolean;
  processing: boolean;
  stopped: boolean;
  lastNodeKey?: string;
}

/** More would take longer to draw once again than a reader sees them. */
const STEPS_SEEN_FOLDING = 20;

/** While a turn runs all its steps show; after it the answer stands open and the steps behind one line. */
export const TurnView = memo(function TurnView({
  turn,
  isActiveTurn,
  processing,
  stopped,
  lastNodeKey,
}: TurnViewProps) {
  const { t } = useTranslation("agent");
  // The steps of a turn that has just ended are still open, and seen to fold: the answer below moves and doesn't jump.
  const isShort = turn.body.length <= STEPS_SEEN_FOLDING;
  const [collapsed, setCollapsed] = useState(!isActiveTurn || !isShort);
  useEffect(() => setCollapsed(!isActiveTurn || !isShort), [isActiveTurn, isShort]);
  const results = useMemo(
    () => (isActiveTurn ? undefined : deriveTurnResults(flattenNodes(turn.body))),
    [turn.body, isActiveTurn],
  );
  const answerIndex = isActiveTurn ? -1 : finalAnswerIndex(turn.body);
  const answer = turn.body[answerIndex] as AssistantMessage | undefined;
  const hintKey = stopHintKey(turn.body);
  const isCutOff = answer !== undefined && nodeKey(answer) === hintKey;
  const endsWithSteps = !isCutOff && answerIndex >= 0 && answerIndex < turn.body.length - 1;

  const row = (node: TranscriptNode, folded = false) => {
    const id = nodeKey(node);
    const isLast = !folded && id === lastNodeKey;
    return (
      <TranscriptRow
        key={turn.body.indexOf(node)}
        node={node}
        isLast={isLast}
        isSkippable={!isLast && !(folded && isShort) && !isVisual(node)}
        isProcessing={!folded && processing}
        stopped={stopped}
        showStopHint={id === hintKey}
        results={node === answer && !endsWithSteps ? results : undefined}
      />
    );
  };

  // One flat list, so that the answer's row outlives the folding: what is being read must not be drawn anew.
  const rows: ReactNode[] = turn.lead ? [row(turn.lead)] : [];
  if (!answer || turn.body.length === 1) {
    rows.push(...turn.body.map((node) => row(node)));
    return rows;
  }
  const before = turn.body.slice(0, answerIndex);
  const after = turn.body.slice(answerIndex + 1);
  // What came after the last words may belie them, a refused command for instance. An answer that was cut off says so.
  const folded = isCutOff ? [...before, ...after] : before;
  // What a plug-in has drawn for the user stays in sight.
  const visual = folded.findLastIndex(isVisual);
  const [steps, shown, rest] = [
    folded.slice(0, visual < 0 ? undefined : visual),
    folded[visual],
    visual < 0 ? [] : folded.slice(visual + 1),
  ];
  if (steps.length + rest.length > 0) {
    rows.push(
      <FoldSection
        key="fold"
        label={[t("chat.foldDetails"), elapsedText(turn, t)].filter(Boolean).join(" · ")}
        collapsed={collapsed}
        onToggle={() => setCollapsed(!collapsed)}
      >
        {steps.map((node) => row(node, true))}
      </FoldSection>,
    );
  }
  if (shown) rows.push(row(shown));
  if (rest.length > 0) {
    rows.push(
      <Fold key="fold-rest" collapsed={collapsed}>
        {rest.map((node) => row(node, true))}
      </Fold>,
    );
  }
  rows.push(row(answer));
  if (endsWithSteps) {
    rows.push(...after.map((node) => row(node)));
    const endedAt = messageOf(turn.body.at(-1) ?? answer).createdAt;
    rows.push(<TurnEnd key="end" answer={answer} endedAt={endedAt} results={results} />);
  }
  return rows;
}, sameTurnView);

function isVisual(node: TranscriptNode): boolean {
  return isToolCallNode(node) && isVisualToolCall(node.message);
}

/** Where a turn ends with steps, what closes it stands below them and not at its last words. */
function TurnEnd({
  answer,
  endedAt,
  results,
}: {
  answer: AssistantMessage;
  endedAt: number;
  results?: TurnResults;
}) {
  return (
    <div className="group/message last:has-data-quiet-footer:-mb-6">
      {results && <TurnResultCards {...results} />}
      <MessageFooter message={{ ...answer, createdAt: endedAt }} stopped={false} />
    </div>
  );
}

function elapsedText(turn: Turn, t: TFunction<"agent">): string {
  const messages = turn.body.map(messageOf);
  const start = turn.lead ?? messages[0];
  const duration = formatElapsed((messages.at(-1)?.createdAt ?? 0) - (start?.createdAt ?? 0));
  return duration && t("chat.taskElapsed", { duration });
}

/** The tree is built anew with each change; what counts is whether its entries are still the same ones. */
function sameTurnView(before: TurnViewProps, after: TurnViewProps): boolean {
  return (
    before.isActiveTurn === after.isActiveTurn &&
    before.isLastTurn === after.isLastTurn &&
    before.processing === after.processing &&
    before.stopped === after.stopped &&
    (!after.isLastTurn || before.lastNodeKey === after.lastNodeKey) &&
    before.turn.lead === after.turn.lead &&
    sameMessages(flattenNodes(before.turn.body), flattenNodes(after.turn.body))
  );
}

function sameMessages(before: ConversationMessage[], after: ConversationMessage[]): boolean {
  return before.length === after.length && before.every((message, index) => message === after[index]);
}
