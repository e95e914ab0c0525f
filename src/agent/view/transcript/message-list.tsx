import {
  createContext,
  type ReactNode,
  startTransition,
  useContext,
  useEffect,
  useMemo,
  useState,
} from "react";
import type { ConversationMessage } from "#service-api/messages.ts";
import { StickToBottomScroller } from "./stick-to-bottom-scroller.tsx";
import { nodeKey } from "./tool-call-tree.ts";
import { TurnView } from "./turn-view.tsx";
import { groupIntoTurns } from "./turns.ts";
import { ViewerBridge } from "./viewer-bridge.tsx";

interface MessageListProps {
  messages: readonly ConversationMessage[];
  isProcessing: boolean;
  /** The last turn was ended from outside. */
  stopped: boolean;
  /** The slash commands that the agent knows; without them every one counts. */
  commands?: readonly string[];
  emptyState?: ReactNode;
  /** Stands under the last entry. */
  tail?: ReactNode;
}

export function MessageList({
  messages,
  isProcessing,
  stopped,
  commands,
  emptyState,
  tail,
}: MessageListProps) {
  const turns = useMemo(() => groupIntoTurns(messages), [messages]);
  const unseen = useUnseenTurns(turns.length);
  const lastTurn = turns.at(-1);
  if (!lastTurn) return <div className="min-h-0 flex-1">{emptyState}</div>;
  const lastNode = lastTurn.body.at(-1) ?? lastTurn.lead;
  return (
    <StickToBottomScroller isProcessing={isProcessing}>
      <ViewerBridge commands={commands}>
        {turns.slice(unseen).map((turn, index) => {
          const isLastTurn = turn === lastTurn;
          const isActiveTurn = isLastTurn && isProcessing;
          return (
            // The room below a finished turn is that of the line that stands there while it runs.
            // biome-ignore lint/suspicious/noArrayIndexKey: the service gives a turn other ids than this page did; its place stays
            <div key={unseen + index} className={isActiveTurn ? "" : "pb-8"}>
              <TurnView
                turn={turn}
                isLastTurn={isLastTurn}
                isActiveTurn={isActiveTurn}
                processing={isActiveTurn}
                stopped={!isLastTurn || stopped}
                lastNodeKey={lastNode && nodeKey(lastNode)}
              />
            </div>
          );
        })}
      </ViewerBridge>
      {tail}
    </StickToBottomScroller>
  );
}

/** More than fit on a screen. */
const TURNS_AT_FIRST = 8;
export const TURNS_AT_ONCE = 20;

/** How many turns at the start are no longer drawn, since the reader is about to see another conversation. */
export const TurnsTakenOff = createContext(0);

/**
 * How many turns at the start aren't drawn. A reader begins at the end, so a long transcript opens with its last
 * turns and the others follow bit by bit, whenever the page has time.
 */
function useUnseenTurns(count: number): number {
  const [drawn, setDrawn] = useState(TURNS_AT_FIRST);
  useEffect(() => {
    if (drawn < count) startTransition(() => setDrawn(drawn + TURNS_AT_ONCE));
  }, [drawn, count]);
  return Math.max(useContext(TurnsTakenOff), count - drawn);
}
