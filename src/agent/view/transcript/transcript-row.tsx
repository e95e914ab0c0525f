import { memo } from "react";
import type { ConversationMessage } from "#service-api/messages.ts";
import { readContextCompaction } from "#transcript/context-compaction.ts";
import { isMessageSettled } from "#transcript/message-readers.ts";
import { classNames } from "#ui/class-names.ts";
import { AssistantBubble, SystemBubble } from "./bubbles.tsx";
import { CompactionNotice } from "./compaction-notice.tsx";
import { ThinkingBlock } from "./thinking-block.tsx";
import { ToolCallCard } from "./tool-call-card.tsx";
import { isToolCallNode, type TranscriptNode } from "./tool-call-tree.ts";
import { hasResults, type TurnResults } from "./turn-results.tsx";
import { endedBadly } from "./turns.ts";
import { UserEntry } from "./user-entry.tsx";

interface TranscriptRowProps {
  node: TranscriptNode;
  /** The last entry of the whole transcript. */
  isLast?: boolean;
  /** The page may leave it out while it is off screen, and take it for 120 px high until it has been there. */
  isSkippable?: boolean;
  /** The turn is at work. */
  isProcessing?: boolean;
  stopped?: boolean;
  showStopHint?: boolean;
  results?: TurnResults;
}

/** One entry. It is drawn again only when it has changed itself, however fast the one below it grows. */
export const TranscriptRow = memo(
  function TranscriptRow(props: TranscriptRowProps) {
    const content = renderTranscriptNode(props);
    if (!content) return null;
    const isStep = isToolCallNode(props.node) || props.node.type === "thinking";
    return (
      <div
        data-step={isStep || undefined}
        className={classNames(
          // Room for focus rings: a row that the page may skip cuts off what stands out of it.
          "-mx-2 px-2",
          // The page only remembers the height of a row that it has drawn under this rule.
          "[contain-intrinsic-height:auto_120px]",
          props.isSkippable && "[content-visibility:auto]",
          isStep
            ? STEP_CLASSES
            : "py-2 first:pt-0 last:has-data-quiet-footer:-mb-6 not-last:[&_[data-quiet-footer]]:hidden",
        )}
      >
        {content}
      </div>
    );
  },
  (before, after) =>
    sameNode(before.node, after.node) &&
    before.isLast === after.isLast &&
    before.isSkippable === after.isSkippable &&
    before.isProcessing === after.isProcessing &&
    before.stopped === after.stopped &&
    before.showStopHint === after.showStopHint &&
    before.results === after.results,
);

/** Steps stand close, their icons joined by a hairline; an opened body carries the line on. */
const STEP_CLASSES = classNames(
  "relative",
  "before:absolute before:top-0 before:left-[15.5px] before:hidden before:h-1 before:w-px before:bg-input",
  "[[data-step]:not(:has([data-open]))+&]:before:block",
  "after:absolute after:bottom-0 after:left-[15.5px] after:hidden after:h-1 after:w-px after:bg-input",
  "[&:not(:has([data-open])):has(+[data-step])]:after:block",
);

function renderTranscriptNode({
  node,
  isLast = false,
  isProcessing = false,
  stopped = false,
  showStopHint = false,
  results,
}: TranscriptRowProps) {
  if (isToolCallNode(node)) {
    const compaction = readContextCompaction(node.message.raw);
    if (compaction) {
      return <CompactionNotice compaction={compaction} status={node.message.status} stopped={stopped} />;
    }
    const streaming = !isMessageSettled(node.message) && isLast && isProcessing && !stopped;
    return <ToolCallCard node={node} streaming={streaming} stopped={stopped} />;
  }
  return renderMessage(node, isLast && isProcessing, showStopHint, results);
}

function renderMessage(
  message: ConversationMessage,
  streaming: boolean,
  showStopHint: boolean,
  results?: TurnResults,
) {
  switch (message.type) {
    case "user":
      return <UserEntry message={message} />;
    case "thinking":
      return <ThinkingBlock text={message.content} streaming={streaming && message.status === "streaming"} />;
    case "assistant": {
      const shownStop = showStopHint && endedBadly(message);
      if (message.content.trim() === "" && !hasResults(results) && !shownStop) return null;
      return (
        <AssistantBubble
          message={message}
          streaming={streaming && message.status === "streaming"}
          showStopHint={showStopHint}
          results={results}
        />
      );
    }
    case "error":
      return <SystemBubble>{message.content}</SystemBubble>;
    default:
      return null;
  }
}

function sameNode(a: TranscriptNode, b: TranscriptNode): boolean {
  if (a === b) return true;
  if (!isToolCallNode(a) || !isToolCallNode(b)) return false;
  return (
    a.message === b.message &&
    a.children.length === b.children.length &&
    a.children.every((child, index) => sameNode(child, b.children[index] as TranscriptNode))
  );
}
