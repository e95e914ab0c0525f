/*
 * Turns status changes of conversations into notices for the user. Each such event is compared
 * with the last status seen for the same conversation, and only a change that needs attention
 * reaches `onNotify`, its texts already translated. The statuses live in a ref, so they last as
 * long as the calling component, and recording one renders nothing.
 */
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import type { DesktopNotification } from "#bridge/desktop.ts";
import type { ConversationStatus } from "#service-api/conversations.ts";
import { GLOBAL_EVENT_NAMES, type GlobalEvents } from "#service-api/events.ts";
import { useGlobalEvents } from "./global-events.ts";

type NoticeKind = DesktopNotification["kind"];

/** A conversation needs the user's attention. The texts are ready to be shown. */
export interface ConversationNotice {
  kind: NoticeKind;
  title: string;
  body: string;
  conversationId: string;
}

/**
 * Stems of translation keys: with `Title` appended, `notification.done` becomes
 * `notification.doneTitle`.
 */
const NOTICE_TEXTS: Readonly<Record<NoticeKind, string>> = {
  waiting_approval: "notification.waitingApproval",
  conversation_done: "notification.done",
  conversation_failed: "notification.failed",
};

/** Follows all conversations, so it stands once in a window. */
export function useConversationStatusNotifications({
  onNotify,
}: {
  onNotify: (notice: ConversationNotice) => void;
}): void {
  const { t } = useTranslation("agent");
  const lastStatus = useRef(new Map<string, ConversationStatus>());
  useGlobalEvents(({ name, payload }) => {
    if (name !== GLOBAL_EVENT_NAMES.conversationStatusChanged) return;
    const event = payload as GlobalEvents["conversation_status_changed"];
    const { conversationId, status } = event;
    const kind = conversationNoticeKind(lastStatus.current.get(conversationId), status);
    // Recorded even when no notice follows, since the next event is judged against it.
    lastStatus.current.set(conversationId, status);
    if (!kind) return;
    onNotify({
      kind,
      title: t(`${NOTICE_TEXTS[kind]}Title`),
      body: t(`${NOTICE_TEXTS[kind]}Body`, { query: event.userText || event.name || "" }),
      conversationId,
    });
  });
}

/**
 * Running to idle gives the done notice; waiting_approval to idle, or idle as the first status
 * seen, gives none.
 */
export function conversationNoticeKind(
  previous: ConversationStatus | undefined,
  next: ConversationStatus,
): NoticeKind | undefined {
  if (next === previous) return undefined;
  if (next === "waiting_approval") return "waiting_approval";
  if (next === "failed") return "conversation_failed";
  return next === "idle" && previous === "running" ? "conversation_done" : undefined;
}
