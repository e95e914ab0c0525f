/*
 * Keeps a line with a spinner under the transcript while the agent or one of its sub-agents is
 * active. The runtime store gives the notice and the number of active sub-agents, the message
 * store the last message. `useSilence` watches that message on a timer of its own. Running
 * sub-agents and a notice can stand side by side; the silence text comes only when neither is
 * there.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useFileViewerStore } from "#file/viewer/file-viewer-store.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import type { HarnessNotice } from "#transcript/harness-notice.ts";
import { isMessageSettled } from "#transcript/message-readers.ts";
import { isSubAgentActive } from "#transcript/sub-agent-fleet.ts";
import { Button } from "#ui/button.tsx";
import { classNames } from "#ui/class-names.ts";
import { Spinner } from "#ui/spinner.tsx";
import { awaitsUser, useMessageStore } from "../../stores/message-store.ts";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";
import { formatElapsed } from "./format-time.ts";

/** Says that the agent is at work, and why when it makes the user wait. */
export function SubAgentsRunningLine({
  conversationId,
  isProcessing,
}: {
  conversationId: string;
  isProcessing: boolean;
}) {
  const { t } = useTranslation("agent");
  const notice = useAcpRuntimeStore((state) => state.getRuntime(conversationId).notice);
  const running = useAcpRuntimeStore(
    (state) => state.subAgentFleetByConversation[conversationId]?.filter(isSubAgentActive).length ?? 0,
  );
  // The dot behind growing text says the same, and a question says that nothing goes on.
  const isTold = useMessageStore((state) => {
    // Only the last message matters: an answer still streaming with some text, or one that waits
    // for the user.
    const last = state.getMessages(conversationId).at(-1);
    const textGrows = last?.type === "assistant" && last.status === "streaming" && last.content !== "";
    return textGrows || (last !== undefined && awaitsUser(last));
  });
  const silence = useSilence(conversationId);
  // Sub-agents can outlast the turn, so the line stays for them after processing ends. The hooks
  // stand above this return because they must run on every render.
  if (!isProcessing && running === 0) return null;
  return (
    <div
      className={classNames(
        "flex h-8 items-center gap-2.5 text-muted-foreground text-xs",
        isTold && running === 0 && !notice && !silence && "opacity-0",
      )}
    >
      <span className="grid w-4 place-items-center">
        <Spinner label={t("common.loading")} />
      </span>
      {running > 0 && (
        <Button
          variant="link"
          className="font-normal text-muted-foreground text-xs hover:text-foreground"
          onClick={() => useFileViewerStore.getState().openSubAgentFleet()}
        >
          {t("chat.subAgentsRunning", { count: running })}
        </Button>
      )}
      {notice && <NoticeText notice={notice} />}
      {silence > 0 && running === 0 && !notice && (
        <span className="tabular-nums">{t("chat.silenceNotice", { duration: formatElapsed(silence) })}</span>
      )}
    </div>
  );
}

const SILENCE_SHOWN_FROM_MS = 15_000;

/**
 * For how long nothing has come; 0 while that is as usual. Most agents don't tell that they try again and again because
 * their model doesn't answer.
 */
function useSilence(conversationId: string): number {
  const [silence, setSilence] = useState(0);
  useEffect(() => {
    // Silence brings no store change to react to, so the clock asks once a second and reads the
    // store directly.
    const timer = setInterval(() => {
      const last = useMessageStore.getState().getMessages(conversationId).at(-1);
      // No message, an unfinished tool call or a message without `updatedAt` counts as no silence.
      const passed = last && !isAtWork(last) && "updatedAt" in last ? Date.now() - last.updatedAt : 0;
      // At 14,900 ms this stays 0, which causes no new render; at 15,200 ms it is passed on and
      // reads "15s".
      setSilence(passed < SILENCE_SHOWN_FROM_MS ? 0 : passed);
    }, 1000);
    return () => clearInterval(timer);
  }, [conversationId]);
  return silence;
}

/** A step that takes its time says so itself. */
function isAtWork(message: ConversationMessage): boolean {
  // A settled call no longer counts as work, so waiting after it is silence again.
  return message.type === "tool_call" && !isMessageSettled(message);
}

function NoticeText({ notice }: { notice: HarnessNotice }) {
  const { t } = useTranslation("agent");
  const { kind, attempt, maxAttempts } = notice;
  if (kind === "compacting") return <span>{t("chat.compactingNotice")}</span>;
  if (kind === "signingIn") return <span>{t("chat.signInNotice")}</span>;
  // Every other kind is told as a retry; the count needs both numbers, and a 0 counts as missing.
  return (
    <span>
      {attempt && maxAttempts
        ? t("chat.retryingNoticeCount", { attempt, maxAttempts })
        : t("chat.retryingNotice")}
    </span>
  );
}
