/*
 * Offers monitors to one conversation's agent as MCP tools. The schemas check and complete the
 * input, and the handlers turn it into calls on the shared MONITORS registry, with the
 * conversation's id in each so that a monitor is looked up within its conversation. Starting and
 * waiting are separate steps: monitor_wait does both in one call, monitor_start only the first,
 * and monitor_status can go on waiting later. Answers go out as JSON text, which the transcript's
 * screens parse again.
 */
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js";
import type { ToolAnnotations } from "@modelcontextprotocol/sdk/types.js";
import { z } from "zod";
import { MONITORS } from "./monitor-registry.ts";
import type { MonitorRuntimePort } from "./needs.ts";

/** How long one call may wait: a night. Agents see all the while that it is alive. */
export const MAX_WAIT_SECONDS = 12 * 3600;

const START_DESCRIPTION =
  "Start a background monitor and return immediately — the polling loop lives on the server, so this call does NOT block and is not bound by your tool-call timeout. Use this for tasks longer than a minute (builds, deploys, training runs); use monitor_wait for short waits where one blocking call is cheaper. Runs <command> in a shell every interval_seconds and matches its combined stdout+stderr against fail_pattern then done_pattern. Returns a monitor_id — poll it with monitor_status (optionally blocking via wait_seconds) and release it with monitor_stop. Keep patterns simple literal alternations like SUCCEEDED|FAILED — avoid nested quantifiers.";
const WAIT_DESCRIPTION =
  "Run a check command in a shell every interval_seconds until its output matches, and wait for that — instead of looping over sleep in your own shell. Matches the combined stdout+stderr against fail_pattern then done_pattern. When wait_cap_seconds pass first, the answer has the state running and a monitor_id, and the monitor goes on: wait further with monitor_status. Keep patterns simple literal alternations like SUCCEEDED|FAILED.";
/**
 * The limit is put in from the constant, so the text and the schema both say 43200.
 */
const STATUS_DESCRIPTION = `Report a monitor's state and what its command has printed since the last report. With wait_seconds the call blocks until the monitor ends or the time has passed. Waiting costs nothing: for long tasks prefer one long wait (up to ${MAX_WAIT_SECONDS}) over many short ones.`;

/** They touch nothing but monitors, so nobody has to be asked. */
const LOOKS: ToolAnnotations = { readOnlyHint: true, openWorldHint: false };
/**
 * Stopping changes something, so it isn't read-only. monitor_wait and monitor_start carry no such
 * hints: they run a command that the agent chooses.
 */
const ENDS: ToolAnnotations = { readOnlyHint: false, destructiveHint: false, openWorldHint: false };

/**
 * Shared by monitor_wait and monitor_status, each adding its own default: 50 seconds for the
 * first, 0 for the second.
 */
const waitSeconds = z.number().min(0).max(MAX_WAIT_SECONDS);
const monitorId = z.string().describe("As told by monitor_start, monitor_wait or monitor_list");
/**
 * A plain object of fields rather than a finished schema, so that monitor_wait can spread it and
 * add its cap while monitor_start takes it as it is.
 */
const check = {
  command: z
    .string()
    .min(1)
    .describe("Shell command that prints how the task is doing. Each run is ended after 30 s"),
  done_pattern: z
    .string()
    .min(1)
    .describe(
      "Regular expression: the task is done when the output matches it. ^ and $ stand for the start and the end of all output, not of a line",
    ),
  fail_pattern: z
    .string()
    .min(1)
    .optional()
    .describe("Regular expression: the task has failed when the output matches it. Tried first"),
  interval_seconds: z.number().min(1).max(3600).default(30).describe("Pause between two runs"),
};

/**
 * The keys have to be the names used in registerTool below, since MONITOR_MCP_TOOLS announces the
 * tools by these keys.
 */
const TOOLS = {
  monitor_wait: {
    description: WAIT_DESCRIPTION,
    inputSchema: {
      ...check,
      wait_cap_seconds: waitSeconds.default(50).describe("The longest wait for the answer"),
    },
  },
  monitor_start: { description: START_DESCRIPTION, inputSchema: check },
  monitor_status: {
    description: STATUS_DESCRIPTION,
    inputSchema: { monitor_id: monitorId, wait_seconds: waitSeconds.default(0) },
    annotations: LOOKS,
  },
  monitor_stop: {
    description: "Stop a monitor and end its command with everything that it has started.",
    inputSchema: { monitor_id: monitorId },
    annotations: ENDS,
  },
  monitor_list: {
    description: "List the monitors of this conversation, without their output.",
    annotations: LOOKS,
  },
};

/**
 * Derived from TOOLS, so what the plugin announces can't drift from the descriptions that the
 * server registers.
 */
export const MONITOR_MCP_TOOLS = Object.entries(TOOLS).map(([name, { description }]) => ({
  name,
  description,
}));

export interface Caller {
  conversationId: string;
  /** Where the agent gives up sooner than it asks to wait. */
  patienceMs?: number | undefined;
}

/** The tools of one conversation's agent. */
export function createMonitorServer(port: MonitorRuntimePort, { conversationId, patienceMs }: Caller) {
  const server = new McpServer({ name: "orvek-monitor", version: "0.1.0" });

  // Gets its input after the schema, so a missing interval is already 30 here and becomes 30000
  // ms. Only fail_pattern can still be undefined.
  function start({
    command,
    done_pattern,
    fail_pattern,
    interval_seconds,
  }: z.infer<z.ZodObject<typeof check>>) {
    // Looked up at each start, not when the server is made. An unknown conversation throws before
    // anything runs.
    const place = port.placeOf(conversationId);
    if (!place) throw new Error(`unknown conversation: ${conversationId}`);
    return MONITORS.start({
      ...place,
      command,
      donePattern: done_pattern,
      failPattern: fail_pattern,
      intervalMs: interval_seconds * 1000,
      sessionKey: conversationId,
    });
  }

  // The shorter of the two limits wins: asked for 3600 seconds with a patience of 60000 ms, it
  // waits 60000 ms. Without a patience, Infinity leaves the asked time as it is.
  const waitFor = (id: string, seconds: number, signal: AbortSignal) =>
    MONITORS.waitForTerminal(id, conversationId, Math.min(seconds * 1000, patienceMs ?? Infinity), signal);

  server.registerTool(
    "monitor_wait",
    TOOLS.monitor_wait,
    async ({ wait_cap_seconds, ...input }, { signal }) => {
      // The cap is taken out beforehand, as it limits this call's wait and not the monitor, which
      // goes on when the cap passes first.
      const { monitor_id } = start(input);
      await waitFor(monitor_id, wait_cap_seconds, signal);
      // Nobody would ever hear of it.
      if (signal.aborted) MONITORS.stop(monitor_id, conversationId);
      // Taken after the wait and a possible stop, so it tells the state as it is now, be it ended
      // or still running.
      return answer(MONITORS.snapshot(monitor_id, conversationId));
    },
  );
  // Answers at once with what the registry returns, without waiting for a run to match.
  server.registerTool("monitor_start", TOOLS.monitor_start, async (input) => answer(start(input)));
  server.registerTool(
    "monitor_status",
    TOOLS.monitor_status,
    async ({ monitor_id, wait_seconds }, { signal }) => {
      await waitFor(monitor_id, wait_seconds, signal);
      // An aborted call has nobody to read its answer, so the cursor stays where it is and the
      // next report can still bring this output.
      return answer(MONITORS.snapshot(monitor_id, conversationId, { advanceCursor: !signal.aborted }));
    },
  );
  server.registerTool("monitor_stop", TOOLS.monitor_stop, async ({ monitor_id }) =>
    answer(MONITORS.stop(monitor_id, conversationId)),
  );
  // Wrapped in an object, because parseMonitorList looks for the array under the key monitors.
  server.registerTool("monitor_list", TOOLS.monitor_list, async () =>
    answer({ monitors: MONITORS.list(conversationId) }),
  );
  return server;
}

/**
 * The whole answer is one text item of JSON. The screens tell monitor answers from other text by
 * parsing it, so nothing may be put around it.
 */
function answer(value: object) {
  return { content: [{ type: "text" as const, text: JSON.stringify(value) }] };
}
