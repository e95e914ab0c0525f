/*
 * Chooses one line of text for a context compaction from its status, its result and whether the
 * turn is over.
 */
import { useTranslation } from "react-i18next";
import type { ContextCompaction } from "#transcript/context-compaction.ts";
import { formatElapsed } from "./format-time.ts";

/** A line across the transcript where the agent has shortened what it remembers. */
export function CompactionNotice({
  compaction: { skipped, durationMs = 0 },
  status,
  stopped,
}: {
  compaction: ContextCompaction;
  status?: string;
  /** Its turn has ended. */
  stopped: boolean;
}) {
  const { t } = useTranslation("agent");
  // A missing or unknown status counts as open. Once the turn has ended, an open compaction is
  // told as failed, since it would otherwise seem to run forever. Skipped and duration matter only
  // after completion.
  const isOpen = status !== "completed" && status !== "failed";
  const duration = formatElapsed(durationMs);
  const text =
    isOpen && !stopped
      ? t("chat.compactionRunning")
      : isOpen || status === "failed"
        ? t("chat.compactionFailed")
        : skipped
          ? t("chat.compactionSkipped")
          : duration
            ? t("chat.compactionDoneElapsed", { duration })
            : t("chat.compactionDone");
  return (
    <div
      role="status"
      className="flex h-7 items-center gap-3 text-muted-foreground text-xs before:h-px before:flex-1 before:bg-border after:h-px after:flex-1 after:bg-border"
    >
      {text}
    </div>
  );
}
