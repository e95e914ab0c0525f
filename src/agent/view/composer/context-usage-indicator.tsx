/*
 * Draws a ring for the share of the context that is used, with a popover that gives the numbers.
 * The usage comes from the runtime store, while the session info only tells whether the agent
 * knows the command for compacting. That command is offered from COMPACT_FROM_PERCENT on and goes
 * out through onSend as an ordinary prompt.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useSessionInfo } from "#service-client/queries/conversations.ts";
import { readContextUsage } from "#transcript/context-usage.ts";
import { Button } from "#ui/button.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Popover } from "#ui/popover.tsx";
import { ProgressBar } from "#ui/progress-bar.tsx";
import { ProgressRing } from "#ui/progress-ring.tsx";
import { useAcpRuntimeStore } from "../../stores/runtime-store.ts";
import {
  COMPACT_FROM_PERCENT,
  describeContextUsage,
  formatTokenCount,
  LEVEL_TONES,
} from "./context-usage.ts";

const OPEN_DELAY_MS = 200;
/**
 * Without the slash, as the agent lists it; the slash is added on sending.
 */
const COMPACT_COMMAND = "compact";

interface ContextUsageIndicatorProps {
  conversationId: string;
  isAgentReady: boolean;
  /** A turn is going on. */
  isBusy: boolean;
  onSend(prompt: string): void;
}

/** How full the agent's context is, and near its end the way to make room. */
export function ContextUsageIndicator({
  conversationId,
  isAgentReady,
  isBusy,
  onSend,
}: ContextUsageIndicatorProps) {
  const { t } = useTranslation("agent");
  // Held here so that the button inside can close the popover, too.
  const [isOpen, setIsOpen] = useState(false);
  const usage = useAcpRuntimeStore((state) => state.getRuntime(conversationId).usage);
  const { data: session } = useSessionInfo(conversationId, isAgentReady);
  const context = readContextUsage(usage);
  // Nothing is drawn until there is a usage to read. This has to stay below the hooks, which must
  // run in every render.
  if (!context) return null;

  // With 150,000 of 200,000 used, percent is 75 and level "warning", the text says 150k of 200k,
  // and compacting is on offer. When used is null, percent is undefined: the ring stays empty, and
  // a hint replaces the bar.
  const { level, percent } = describeContextUsage(context);
  const size = formatTokenCount(context.size);
  // Only the text rounds the percentage. At 74.6 it says 75, yet the level is still "normal" and
  // the button isn't there.
  const value =
    percent === undefined
      ? t("chat.contextUsageUnknownValue", { size })
      : t("chat.contextUsageValue", {
          size,
          used: formatTokenCount(context.used ?? 0),
          percent: Math.round(percent),
        });
  const label = t("chat.contextUsageLabel");
  // Undefined while the session isn't loaded, which hides the button as well.
  const canCompact = session?.slashCommands.some(({ name }) => name === COMPACT_COMMAND);
  return (
    <Popover
      side="top"
      align="end"
      hoverDelay={OPEN_DELAY_MS}
      aria-label={label}
      className="w-64"
      open={isOpen}
      onOpenChange={setIsOpen}
      trigger={
        <IconButton
          icon={
            <ProgressRing fraction={(percent ?? 0) / 100} tone={LEVEL_TONES[level]} className="size-4.5" />
          }
          label={`${label}: ${value}`}
          tooltip={false}
          data-level={level}
        />
      }
    >
      <p className="flex justify-between gap-3">
        <span className="text-muted-foreground">{label}</span>
        <span className="tabular-nums">{value}</span>
      </p>
      {percent === undefined ? (
        <p className="mt-1.5 text-muted-foreground text-xs">{t("chat.contextUsageUnknownHint")}</p>
      ) : (
        <ProgressBar percent={percent} label={label} tone={LEVEL_TONES[level]} className="mt-2" />
      )}
      {canCompact && percent !== undefined && percent >= COMPACT_FROM_PERCENT && (
        <p className="mt-2 text-right">
          <Button
            variant="link"
            disabled={isBusy || !isAgentReady}
            onClick={() => {
              setIsOpen(false);
              onSend(`/${COMPACT_COMMAND}`);
            }}
          >
            {t("chat.contextUsageCompact")}
          </Button>
        </p>
      )}
    </Popover>
  );
}
