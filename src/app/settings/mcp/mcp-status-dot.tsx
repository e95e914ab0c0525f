/*
 * Draws the state of an MCP server check as a coloured dot, or as a spinner while a check runs,
 * which hides an earlier result.
 */
import { useTranslation } from "react-i18next";
import type { McpCheck } from "#service-api/mcp.ts";
import { Spinner } from "#ui/spinner.tsx";
import { StatusDot } from "#ui/status-dot.tsx";

const LOOKS = {
  connected: { tone: "success", label: "mcp.connected" },
  failed: { tone: "destructive", label: "mcp.failed" },
  unknown: { tone: "muted", label: "mcp.notChecked" },
} as const;

export function McpStatusDot({
  result,
  checking,
}: {
  result: (Pick<McpCheck, "status"> & Partial<McpCheck>) | undefined;
  checking: boolean;
}) {
  const { t, i18n } = useTranslation("agent");
  if (checking) return <Spinner size={12} label={t("mcp.checking")} />;
  // Without a result the look is that of unknown.
  const { tone, label } = LOOKS[result?.status ?? "unknown"];
  // A missing time gives a falsy value, which becomes undefined as the tooltip.
  const checkedAt = result?.checkedAt && new Date(result.checkedAt).toLocaleString(i18n.language);
  return <StatusDot tone={tone} label={t(label)} tooltip={checkedAt || undefined} />;
}
