import { useTranslation } from "react-i18next";
import type { HarnessNotice } from "#transcript/harness-notice.ts";
import { isSubAgentActive } from "#transcript/sub-agent-fleet.ts";
import { classNames } from "#ui/class-names.ts";
import { Spinner } from "#ui/spinner.tsx";
import { awaitsUser, useMessageStore } from "../../stores/message-store.ts";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";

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
    const last = state.getMessages(conversationId).at(-1);
    const textGrows = last?.type === "assistant" && last.status === "streaming" && last.content !== "";
    return textGrows || (last !== undefined && awaitsUser(last));
  });
  if (!isProcessing && running === 0) return null;
  return (
    <div
      className={classNames(
        "flex h-8 items-center gap-2.5 text-muted-foreground text-xs",
        isTold && running === 0 && !notice && "opacity-0",
      )}
    >
      <span className="grid w-4 place-items-center">
        <Spinner label={t("common.loading")} />
      </span>
      {running > 0 && <span>{t("chat.subAgentsRunning", { count: running })}</span>}
      {notice && <NoticeText notice={notice} />}
    </div>
  );
}

function NoticeText({ notice }: { notice: HarnessNotice }) {
  const { t } = useTranslation("agent");
  const { kind, attempt, maxAttempts } = notice;
  if (kind === "compacting") return <span>{t("chat.compactingNotice")}</span>;
  return (
    <span>
      {attempt && maxAttempts
        ? t("chat.retryingNoticeCount", { attempt, maxAttempts })
        : t("chat.retryingNotice")}
    </span>
  );
}
