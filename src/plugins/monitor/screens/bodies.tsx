/*
 * Draws the body of a monitor tool call in the transcript. The call's text is parsed as a monitor
 * result or a list; what doesn't parse is shown as plain terminal output, so error messages stay
 * readable. A result gets a status line with dots for the runs, state, match, activity and losses,
 * above the command and its output. While a call streams without a result, a line tells how often
 * the command is to be run.
 */
import { useTranslation } from "react-i18next";
import { TerminalBlock } from "#agent/view/tool-calls/terminal-block.tsx";
import type { MonitorState } from "#plugins/monitor/records.ts";
import { contentText, isPending, pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { isPlainObject } from "#transcript/values.ts";
import { classNames } from "#ui/class-names.ts";
import { StatusDot } from "#ui/status-dot.tsx";
import { TEXT_TONES, type Tone } from "#ui/tone.ts";
import { TruncatedText } from "#ui/truncated-text.tsx";
import {
  formatQuietDuration,
  type MonitorResult,
  monitorOutputOf,
  parseMonitorList,
  parseMonitorResult,
} from "./results.ts";

const MONITOR_MAX_DOTS = 30;
/**
 * Below this, silence isn't worth a warning.
 */
const MONITOR_QUIET_SECONDS = 60;
/** What an agent gets that names none. */
const USUAL_INTERVAL_SECONDS = 30;
/**
 * Has to agree with the default of wait_cap_seconds in the tool's schema, or the waiting line
 * would name a wrong limit.
 */
const USUAL_CAP_SECONDS = 50;

/**
 * Keyed by every MonitorState, so a new state doesn't compile until it has a tone here.
 */
const STATE_TONES: Record<MonitorState, Tone> = {
  done: "success",
  failed: "destructive",
  running: "muted",
  error: "warning",
  stopped: "muted",
};

export function MonitorCallBody({ view }: { view: ToolCallView }) {
  const text = contentText(view.content);
  const result = parseMonitorResult(text);
  // Calls that start a monitor carry the command in their input. Those that name only a monitor_id
  // don't, so it is taken from the answer once there is one.
  const command = pickString(view.rawInput, ["command"]) ?? result?.command;
  // A parsed answer shows just the output in it, not the JSON around it; other text is shown
  // whole.
  const output = result ? monitorOutputOf(result) : text;
  return (
    <div className="flex flex-col gap-2">
      {result && <MonitorStatusLine result={result} />}
      {(command || output) && <TerminalBlock command={command} output={output} pending={isPending(view)} />}
      {!result && view.streaming && <Waiting rawInput={view.rawInput} />}
    </div>
  );
}

export function MonitorListBody({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("plugin-monitor");
  const text = contentText(view.content);
  const list = parseMonitorList(text);
  // An unreadable answer is shown as it came, and no text draws nothing. An empty list is a valid
  // answer and gets a sentence of its own.
  if (!list) return text ? <TerminalBlock output={text} pending={false} /> : null;
  if (list.monitors.length === 0) return <p className="text-muted-foreground">{t("listEmpty")}</p>;
  return (
    <ul className="flex flex-col gap-3">
      {list.monitors.map((monitor) => (
        <li key={monitor.monitor_id ?? monitor.command} className="flex min-w-0 flex-col gap-1">
          <code className="font-mono text-xs [overflow-wrap:anywhere]">
            {monitor.monitor_id && `#${monitor.monitor_id} `}
            {monitor.command}
          </code>
          <MonitorStatusLine result={monitor} />
        </li>
      ))}
    </ul>
  );
}

/** How often the service will look, for the reader who wonders whether anything happens. */
function Waiting({ rawInput }: { rawInput: unknown }) {
  const { t } = useTranslation("plugin-monitor");
  // The input can be missing or of another shape; an empty object then leads to the usual values.
  const { command, interval_seconds, wait_cap_seconds } = isPlainObject(rawInput) ? rawInput : {};
  const interval = typeof interval_seconds === "number" ? interval_seconds : USUAL_INTERVAL_SECONDS;
  const cap = typeof wait_cap_seconds === "number" ? wait_cap_seconds : USUAL_CAP_SECONDS;
  // Without a command, as when monitor_status waits by id, the interval isn't in the input, so the
  // line says only that it waits.
  return (
    <p className="flex items-center gap-2 text-muted-foreground text-xs tabular-nums">
      <StatusDot tone="brand" className="motion-safe:animate-pulse" />
      {command ? t("cadence", { interval, cap }) : t("waiting")}
    </p>
  );
}

function MonitorStatusLine({ result }: { result: MonitorResult }) {
  const { t } = useTranslation("plugin-monitor");
  // These fields are checked by the parser, apart from matched, which may be missing.
  const { state, polls, elapsed_seconds: elapsed, matched } = result;
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1 text-muted-foreground text-xs tabular-nums">
      <PollDots polls={polls} tone={STATE_TONES[state]} />
      <span className={classNames("font-medium", TEXT_TONES[STATE_TONES[state]])}>{t(`state.${state}`)}</span>
      <span>{t("timeline", { polls, elapsed })}</span>
      {matched && (
        <code className="flex max-w-full rounded-xs bg-tint/6 px-1.5 font-mono text-foreground">
          <TruncatedText>{matched}</TruncatedText>
        </code>
      )}
      <Activity result={result} />
      <Losses result={result} />
    </div>
  );
}

/** One for each run, the last in the colour of what came of it. */
function PollDots({ polls, tone }: { polls: number; tone: Tone }) {
  // Between 1 and 30 dots: 0 runs still draw one, so that the state's colour has a place, and 45
  // runs draw 30 after an ellipsis.
  const count = Math.min(Math.max(polls, 1), MONITOR_MAX_DOTS);
  return (
    <span aria-hidden className="flex flex-wrap items-center gap-[3px]">
      {polls > MONITOR_MAX_DOTS && <span>…</span>}
      {Array.from({ length: count }, (_, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
          key={index}
          className={classNames(
            "size-[5px] rounded-full bg-current",
            index === count - 1 ? TEXT_TONES[tone] : "text-border",
          )}
        />
      ))}
    </span>
  );
}

/**
 * Speaks only of running monitors, and new output goes before silence. With unchanged output, 59
 * silent seconds show nothing and 60 show "1m". A missing silent_seconds counts as 0.
 */
function Activity({ result: { state, output_changed, silent_seconds = 0 } }: { result: MonitorResult }) {
  const { t } = useTranslation("plugin-monitor");
  if (state !== "running") return null;
  if (output_changed) return <span>{t("moving")}</span>;
  if (silent_seconds < MONITOR_QUIET_SECONDS) return null;
  return (
    <span className="text-warning">{t("silent", { duration: formatQuietDuration(silent_seconds) })}</span>
  );
}

/**
 * At most one note appears: a count of lost lines tells more than the bare flag, so it goes first.
 */
function Losses({ result: { dropped_lines = 0, output_truncated } }: { result: MonitorResult }) {
  const { t } = useTranslation("plugin-monitor");
  if (dropped_lines > 0) return <span>{t("dropped", { count: dropped_lines })}</span>;
  return output_truncated ? <span>{t("truncated")}</span> : null;
}
