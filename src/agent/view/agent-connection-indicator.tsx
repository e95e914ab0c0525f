/*
 * Turns the state of the query that reaches the agent into a dot, a failure with a retry button,
 * or a spinner for whatever lies between.
 */
import { useTranslation } from "react-i18next";
import { useAgentInit } from "#service-client/queries/agents.ts";
import { Button } from "#ui/button.tsx";
import { Spinner } from "#ui/spinner.tsx";
import { StatusDot } from "#ui/status-dot.tsx";

/** Whether the agent of a conversation answers. */
export function AgentConnectionIndicator({ agentId }: { agentId?: string }) {
  const { t } = useTranslation("agent");
  // Called even without an agent, since React needs the same hooks in the same order at each
  // render; the early return has to come after it.
  const { isSuccess, isError, isFetching, refetch } = useAgentInit(agentId);
  if (!agentId) return null;
  if (isSuccess) return <StatusDot tone="success" label={t("acp.connected")} className="mx-2" />;
  // A failed query still counts as failed while it is fetched again. Without the second test, a
  // click on retry would leave the failure on screen instead of the spinner.
  if (isError && !isFetching) {
    return (
      <span role="status" className="flex items-center gap-2 px-2 text-destructive text-xs">
        <StatusDot tone="destructive" />
        {t("acp.connectionFailed")}
        <Button variant="link" size="xs" onClick={() => refetch()}>
          {t("acp.retry")}
        </Button>
      </span>
    );
  }
  return (
    <span role="status" className="flex items-center gap-2 px-2 text-muted-foreground text-xs">
      <Spinner size={12} />
      {t("acp.connecting")}
    </span>
  );
}
