import { CornerDownRight, ListEnd, Trash2 } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { PendingQueueItem } from "#service-api/conversations.ts";
import { Button } from "#ui/button.tsx";
import { Icon } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { useJustArrived } from "#ui/just-arrived.ts";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { usePendingQueueStore } from "../../stores/pending-queue-store.ts";
import { usePendingQueue } from "./use-pending-queue.ts";

const NOTHING_WAITS: PendingQueueItem[] = [];

/** What the agent will be told when its turn is over, with ways to tell it now or not at all. */
export function PendingMessageDock({
  conversationId,
  returnFocus,
}: {
  conversationId: string;
  /** Called before a row goes with the button that was pressed. */
  returnFocus(): void;
}) {
  const { t } = useTranslation("agent");
  const items = usePendingQueueStore((state) => state.itemsByConversation[conversationId] ?? NOTHING_WAITS);
  const steeringIds = usePendingQueueStore((state) => state.steeringIds);
  const { steer, withdraw } = usePendingQueue(conversationId);
  // Each row that comes or goes moves the others: the second click of a hand would hit another message.
  const hasJustMoved = useJustArrived(items.map(({ id }) => id).join());
  if (items.length === 0) return null;
  return (
    <ul
      aria-label={t("chat.pendingDock.summary", { count: items.length })}
      inert={hasJustMoved}
      className="mx-3 max-h-40 overflow-y-auto rounded-t-xl border border-b-0 bg-muted py-1"
    >
      {items.map(({ id, text }) => (
        <li key={id} className="flex min-h-8 items-center gap-2 pr-1.5 pl-3">
          <Icon of={ListEnd} size={14} className="text-muted-foreground" />
          <TruncatedText className="min-w-0 flex-1">{text}</TruncatedText>
          <Button
            variant="ghost"
            size="xs"
            icon={CornerDownRight}
            busy={steeringIds[id]}
            onClick={() => {
              returnFocus();
              void steer(id);
            }}
          >
            {t("chat.pendingDock.steer")}
          </Button>
          <IconButton
            icon={Trash2}
            size="xs"
            label={t("chat.pendingDock.delete")}
            disabled={steeringIds[id]}
            onClick={() => {
              returnFocus();
              void withdraw(id);
            }}
          />
        </li>
      ))}
    </ul>
  );
}
