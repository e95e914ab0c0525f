/*
 * Draws what stands under an answer: why it ended early, and a copy button with the time.
 * `MessageFooter` picks the parts from the message's text and `stopped`, then spreads the message
 * into `StopReasonLine`. That one settles on a single reason first and adds the more detailed
 * words below it only where they say something new.
 */
import { CircleAlert, CircleStop } from "lucide-react";
import { useTranslation } from "react-i18next";
import { CopyButton } from "#rich-text/code/copy-button.tsx";
import type { AssistantMessage } from "#service-api/messages.ts";
import { failureText } from "#service-client/client/failure-text.ts";
import { classNames } from "#ui/class-names.ts";
import { Icon } from "#ui/icon.tsx";
import { formatMessageTime } from "./format-time.ts";
import { providerWords } from "./provider-words.ts";

export function MessageFooter({ message, stopped }: { message: AssistantMessage; stopped: boolean }) {
  // Blank text counts as none: there is nothing to copy, and without a stop the footer is left
  // out.
  const hasText = message.content.trim() !== "";
  if (!hasText && !stopped) return null;
  return (
    <div
      // Shows only under the pointer, and then in the room between two turns.
      data-quiet-footer={stopped ? undefined : ""}
      className={classNames(
        "flex min-h-6 items-start gap-2 text-muted-foreground text-xs",
        stopped && hasText && "mt-2",
      )}
    >
      {stopped && <StopReasonLine {...message} />}
      {hasText && (
        <span className="hover-fade ml-auto flex h-6 shrink-0 select-none items-center gap-1.5 tabular-nums opacity-0 focus-within:opacity-100 group-hover/message:opacity-100">
          <CopyButton text={message.content} />
          {formatMessageTime(message.createdAt)}
        </span>
      )}
    </div>
  );
}

/** Why an answer ended early, with the provider's own words where they say more than we do. */
export function StopReasonLine({
  content,
  stopReason,
  error = "",
  errorKind,
  errorCode: code,
  errorValues: values,
}: Pick<AssistantMessage, "content" | "stopReason" | "error" | "errorKind" | "errorCode" | "errorValues">) {
  const { t } = useTranslation("agent");
  // An error with a code gets its text from the code and its values; otherwise the raw error is
  // freed of the record around it.
  const words = code ? failureText({ error, code, values }) : providerWords(error);
  const byUser = stopReason === "user_cancel";
  // The error kind comes first, even before a cancel by the user. A kind or stop reason without a
  // translation falls back to a general text, and a missing stop reason is looked up as "unknown".
  const reason = errorKind
    ? t(`chat.errorKinds.${errorKind}`, { defaultValue: t("chat.stopReasons.error") })
    : byUser
      ? t("chat.interrupted")
      : t(`chat.stopReasons.${stopReason ?? "unknown"}`, { defaultValue: t("chat.stopReasons.unknown") });
  return (
    <div
      role="status"
      className={classNames(
        "flex min-w-0 gap-2 py-1",
        !byUser && stopReason === "error" && "text-destructive",
      )}
    >
      <Icon of={byUser ? CircleStop : CircleAlert} size={14} className="mt-px" />
      <div className="min-w-0">
        <p>{reason}</p>
        {words && words !== reason && !content.includes(words) && (
          <p className="mt-0.5 line-clamp-6 whitespace-pre-line text-muted-foreground [overflow-wrap:anywhere]">
            {words}
          </p>
        )}
      </div>
    </div>
  );
}
