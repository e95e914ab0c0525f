import type { TFunction } from "i18next";
import { CirclePlay, CircleStop, Eye, ListChecks } from "lucide-react";
import { lazy } from "react";
import { useTranslation } from "react-i18next";
import type { McpToolPresenter, PluginUi } from "#plugin-ui/plugin-ui.ts";
import { ToolCallLabel } from "#plugin-ui/tool-call-label.tsx";
import { contentText, isPending, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { parseMonitorList, parseMonitorResult } from "./results.ts";

/** They come with the conversation's page; the record is there from the window's first moment. */
const MonitorCallBody = lazy(async () => ({ default: (await import("./bodies.tsx")).MonitorCallBody }));
const MonitorListBody = lazy(async () => ({ default: (await import("./bodies.tsx")).MonitorListBody }));

function MonitorLabel({ view, entry }: { view: ToolCallView; entry: McpToolPresenter }) {
  const { t } = useTranslation("plugin-monitor");
  // Also a call that waits for the user's word isn't over.
  const isOver = !view.streaming && !isPending(view);
  const told = isOver ? TELLINGS[entry.tool]?.(contentText(view.content), t) : undefined;
  // What was refused or has failed has started nothing, and finished nothing.
  const isDone = isOver && view.status !== "refused" && view.status !== "failed";
  return <ToolCallLabel verb={told ?? t(isDone ? entry.doneLabelKey : entry.labelKey)} />;
}

type Translate = TFunction<"plugin-monitor">;

/** What a call says of itself, where its answer tells more than that it has answered. */
type Telling = (answer: string | undefined, t: Translate) => string | undefined;

const summary: Telling = (answer, t) => {
  const result = parseMonitorResult(answer);
  if (!result) return undefined;
  const { state, polls, elapsed_seconds: elapsed } = result;
  return t("summary", { state: t(`state.${state}`), polls, elapsed });
};

const withId =
  (key: string): Telling =>
  (answer, t) => {
    const id = parseMonitorResult(answer)?.monitor_id;
    return id && t(key, { id });
  };

const listed: Telling = (answer, t) => {
  const list = parseMonitorList(answer);
  return list && t("listed", { count: list.monitors.length });
};

const TELLINGS: Record<string, Telling> = {
  monitor_wait: summary,
  monitor_start: withId("started"),
  monitor_status: summary,
  monitor_stop: withId("stopped"),
  monitor_list: listed,
};

const SHARED = { server: "orvek-monitor", Label: MonitorLabel, Body: MonitorCallBody };
const labelKeys = (streaming: string, done: string) => ({
  labelKey: `plugin-monitor:${streaming}`,
  doneLabelKey: `plugin-monitor:${done}`,
});

/** The first whose fields fit draws a call that doesn't name its tool. */
const MONITOR_TOOL_PRESENTERS: McpToolPresenter[] = [
  {
    ...SHARED,
    tool: "monitor_wait",
    Icon: Eye,
    sniffFields: ["command", "done_pattern"],
    ...labelKeys("waiting", "finished"),
  },
  { ...SHARED, tool: "monitor_start", Icon: CirclePlay, ...labelKeys("starting", "startedFallback") },
  {
    ...SHARED,
    tool: "monitor_status",
    Icon: Eye,
    sniffFields: ["monitor_id"],
    ...labelKeys("checking", "finished"),
  },
  { ...SHARED, tool: "monitor_stop", Icon: CircleStop, ...labelKeys("stopping", "stoppedFallback") },
  {
    ...SHARED,
    tool: "monitor_list",
    Icon: ListChecks,
    Body: MonitorListBody,
    ...labelKeys("listing", "listedFallback"),
  },
];

export const monitorUi: PluginUi = { id: "monitor", toolUi: { presenters: MONITOR_TOOL_PRESENTERS } };
