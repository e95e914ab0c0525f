/*
 * Turns a state into its sign: an icon for what has stopped, a badge with text for what waits, a
 * spinner for what runs and a dot for what is unread. A row can ask for both placements, since the
 * one that doesn't suit the state draws nothing.
 */
import { CircleAlert, CircleStop } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Badge } from "#ui/badge.tsx";
import { Icon } from "#ui/icon.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { StatusDot } from "#ui/status-dot.tsx";
import { Tooltip } from "#ui/tooltip.tsx";
import { isLeadingDotState, type SessionDotState } from "./session-dot-state.ts";

/**
 * The type demands a label for every state but "none", so a new state fails to compile until it
 * has one.
 */
export const STATUS_LABELS: Record<Exclude<SessionDotState, "none">, string> = {
  error: "session.status.error",
  paused: "chat.interrupted",
  approval: "session.status.approval",
  waiting: "session.status.waiting",
  running: "session.status.running",
  unread: "session.status.unread",
};

/** How a conversation is doing. */
export function SessionStatusDot({
  status,
  placement,
}: {
  status: SessionDotState;
  placement: "leading" | "trailing";
}) {
  const { t } = useTranslation("agent");
  // "error" in the trailing place compares true with false and draws nothing; "running" there
  // compares false with false and goes on. Ruling out "none" here also allows the label lookup
  // below.
  if (status === "none" || isLeadingDotState(status) !== (placement === "leading")) return null;
  const label = t(STATUS_LABELS[status]);
  switch (status) {
    case "error":
    case "paused":
      return (
        <Tooltip content={label}>
          <span
            role="img"
            aria-label={label}
            className={status === "error" ? "text-destructive" : "text-muted-foreground"}
          >
            <Icon of={status === "error" ? CircleAlert : CircleStop} size={14} />
          </span>
        </Tooltip>
      );
    case "approval":
    case "waiting":
      return <Badge tone="success">{label}</Badge>;
    case "running":
      return (
        <Tooltip content={label}>
          <span className="grid">
            <Spinner label={label} />
          </span>
        </Tooltip>
      );
    case "unread":
      return <StatusDot tone="brand" label={label} className="mr-[3px]" />;
  }
}
