/** An agent leaves a long wait to the service, and learns exactly once how it has ended. */

import { spawnSync } from "node:child_process";
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import type { MonitorParams } from "#plugins/monitor/monitor.ts";
import { BOUNDS, MonitorRegistry, type RegistryBounds } from "#plugins/monitor/monitor-registry.ts";
import { LineSplitter, LineWindow } from "#plugins/monitor/output-lines.ts";
import { ProcessFamily } from "#server/agents/process-family.ts";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import { scratchFolder, startService, type TestService } from "../fixtures/service.ts";

/**
 * Shared by the tests that run real agents, as they leave it running. Tests that stop or kill a
 * service start their own.
 */
let agents: Awaited<ReturnType<typeof startServiceWithAgents>>;
beforeAll(async () => {
  agents = await startServiceWithAgents();
});
afterAll(() => agents.stop());

/**
 * Makes a registry with the usual bounds, except those a test replaces, and disposes of it when
 * the test ends, so that commands such as `sleep 1000` do not stay behind. Commands run again
 * after 1 ms, and all belong to conversation c1 unless told otherwise.
 */
function openRegistry(bounds: Partial<RegistryBounds> = {}) {
  const registry = new MonitorRegistry({ ...BOUNDS, ...bounds });
  onTestFinished(() => registry.dispose());
  // One folder serves all monitors of the registry. A file that a command writes is therefore
  // still there at its next run, which COUNTING needs for its count.
  const cwd = scratchFolder();
  const start = (command: string, params: Partial<MonitorParams> = {}) =>
    registry.start({ command, cwd, donePattern: "DONE", intervalMs: 1, sessionKey: "c1", ...params })
      .monitor_id;
  // Waits for the end and then takes a snapshot. Taking one uses up the new output, so a second
  // call for the same monitor gets an empty text.
  const end = async (id: string) => {
    await registry.waitForTerminal(id, "c1", 60_000, new AbortController().signal);
    return registry.snapshot(id, "c1");
  };
  return { registry, start, end };
}

/** Prints another line at each run. */
const COUNTING = "echo x >> runs; n=0; while read x; do n=$((n+1)); done < runs; echo line $n";

test("lines are made of whatever pieces arrive, and the last of them are kept", () => {
  const splitter = new LineSplitter();
  const bytes = new TextEncoder().encode("a\r\n珊瑚");
  // The first four bytes are "a", the line break of two bytes and the first of three bytes of 珊.
  // The splitter has to keep that byte until the others arrive. The last line has no break, so it
  // comes only with end().
  expect([...splitter.push(bytes.slice(0, 4)), ...splitter.push(bytes.slice(4))]).toEqual(["a"]);
  expect(splitter.end()).toEqual(["珊瑚"]);

  // Holds three lines of at most four characters each. Four lines go in, so the first is lost, but
  // it still counts for the cursor: reading from 0 reports one dropped line and a cursor of 4.
  const window = new LineWindow(3, 4);
  window.push(["123456", "b"]);
  window.push(["c", "d"]);
  expect(window.text()).toBe("b\nc\nd");
  expect(window.since(0)).toEqual({ lines: ["b", "c", "d"], dropped: 1, cursor: 4 });
  expect(window.since(3)).toEqual({ lines: ["d"], dropped: 0, cursor: 4 });
  // The budget counts line breaks too: "b\nc\nd" needs 5 and "c\nd" needs 3.
  expect([5, 3, 1, 0].map((budget) => window.tail(budget))).toEqual(["b\nc\nd", "c\nd", "d", ""]);
  // A line that is too long keeps its end, here the last four characters behind an ellipsis. When
  // the budget is smaller than the last line, the tail cuts into it and gives just "56".
  window.push(["123456"]);
  expect([window.text(), window.tail(2)]).toEqual(["c\nd\n…3456", "56"]);
});

// Failure wins when both patterns match, and a pattern may span the output of two runs. In the
// long case `begun` has no line break and joins the first y, so 99,999 lines and DONE make
// 100,000, of which the last 2,000 are kept. A command killed by a signal has no exit code.
// Crashes and timeouts end a monitor at the third in a row, while a broken pattern ends it before
// the command has run at all.
test.each<[string, string, Partial<MonitorParams>, object]>([
  [
    "matches in its last line",
    "echo working; printf DONE",
    {},
    { state: "done", matched: "DONE", polls: 1, last_exit_code: 0, new_output: "working\nDONE" },
  ],
  [
    "also prints what means failure",
    "echo DONE; echo FAILED >&2",
    {},
    { state: "failed", matched: "FAILED" },
  ],
  [
    "says it in two runs",
    COUNTING,
    { donePattern: "^line 1\\nline 2$" },
    { state: "done", matched: "line 1\nline 2", polls: 2 },
  ],
  [
    "prints more than anybody reads",
    "printf begun; yes | head -n 99999; echo DONE",
    {},
    {
      state: "done",
      total_lines: 100_000,
      dropped_lines: 98_000,
      new_output: expect.stringMatching(/^…\n?(y\n)+DONE$/),
    },
  ],
  [
    "always crashes",
    "echo out of memory; kill -9 $$",
    {},
    {
      state: "error",
      polls: 3,
      last_exit_code: null,
      new_output: expect.stringMatching(/memory\nThe command/),
    },
  ],
  [
    "hangs, with a child that has got away",
    "echo begun; setsid sleep 5",
    {},
    { state: "error", polls: 3, new_output: expect.stringContaining("took more than 0 s, 3 times") },
  ],
  [
    "has nowhere to run",
    "true",
    { cwd: "/nowhere" },
    { state: "error", new_output: expect.stringContaining("ENOENT") },
  ],
  [
    "is given a broken pattern",
    "true",
    { donePattern: "(" },
    { state: "error", polls: 0, new_output: expect.stringContaining("Unterminated group") },
  ],
])("a command that %s", async (_, command, params, told) => {
  // A run may take 400 ms, which the message about the hanging command rounds to 0 s.
  const { start, end } = openRegistry({ commandTimeoutMs: 400 });
  // The parameters of a case come last, so they can replace the ones given to all.
  expect(await end(start(command, { failPattern: "FAILED", ...params }))).toMatchObject(told);
});

test("a command that goes on for an hour is told of line by line, and each line once", async () => {
  // The window holds 30 lines and the command prints 60 in all, one per run. Lines may thus be
  // lost between two looks, and the test has to count them as dropped instead of expecting every
  // one.
  const { registry, start, end } = openRegistry({ scanWindowLines: 30 });
  const id = start(COUNTING, { donePattern: "line 60" });
  const heard: string[] = [];
  let dropped = 0;
  const listen = () => {
    const { new_output, dropped_lines } = registry.snapshot(id, "c1");
    // Splitting an empty text would give one empty string, which would be counted as a line.
    if (new_output) heard.push(...new_output.split("\n"));
    dropped += dropped_lines;
  };
  // Looks in several times while the command is still going on, so that the lines are spread over
  // many snapshots. The last one then has to bring only what is left.
  while (heard.length < 10) {
    await pause(20);
    listen();
  }
  const { state, polls, new_output, dropped_lines, total_lines } = await end(id);
  heard.push(...new_output.split("\n"));
  expect({ state, polls, total_lines }).toEqual({ state: "done", polls: 60, total_lines: 60 });
  // No line was told twice, and together with the next check none went missing: those heard and
  // those dropped add up to the 60 printed.
  expect(new Set(heard).size).toBe(heard.length);
  expect(heard.length + dropped + dropped_lines).toBe(60);
  expect(heard.at(-1)).toBe("line 60");
  // Asking again after the end still tells how it ended, but the output has been handed out
  // already.
  expect(await end(id)).toMatchObject({
    state: "done",
    matched: "line 60",
    new_output: "",
    dropped_lines: 0,
  });
});

test("a command that falls silent says since when", async () => {
  const { registry, start } = openRegistry();
  const id = start("echo same");
  // After more than two runs with the same output, the last change lies in the past.
  await vi.waitUntil(() => registry.snapshot(id, "c1").polls > 2);
  const start0 = performance.now();
  // Moves the clock on by an hour without waiting. The last change came before `start0`, so the
  // silence is at least 3600 seconds. The spy has to be taken back, or later tests would find time
  // standing still.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => start0 + 3_600_000);
  onTestFinished(() => void clock.mockRestore());
  expect(registry.snapshot(id, "c1")).toMatchObject({
    state: "running",
    output_changed: false,
    silent_seconds: expect.toSatisfy((seconds) => seconds >= 3600),
  });
});

test("a pattern that would search for ever ends its own monitor and no other", async () => {
  const { start, end } = openRegistry({ matchTimeoutMs: 200 });
  // Prints 5000 times the letter a. Nothing can follow the end of the text, so the pattern never
  // matches, and the nested repetition makes the search try a number of splits that grows
  // exponentially with the length.
  const endless = start("printf %5000s | tr ' ' a", { donePattern: "(a+)+$b" });
  const other = start("echo DONE");
  expect(await end(endless)).toMatchObject({
    state: "error",
    polls: 1,
    new_output: expect.stringContaining("take too long to match"),
  });
  expect(await end(other)).toMatchObject({ state: "done" });
});

test("twenty run at once; each is known to its own conversation, and for a while after its end", async () => {
  const { registry, start, end } = openRegistry({ maxTerminalRetained: 2 });
  const ids = Array.from({ length: 20 }, () => start("sleep 1000"));
  expect(() => start("true")).toThrow(
    "too many running monitors (max 20) — stop one with monitor_stop first",
  );
  const [first = "", second = "", third = ""] = ids;
  // The methods are taken off the registry, so each has to be called with it as `this`. Someone
  // else's monitor is reported just like one that does not exist.
  for (const look of [registry.snapshot, registry.stop])
    expect(() => look.call(registry, first, "c2")).toThrow(`monitor ${first} not found in this conversation`);
  expect(registry.list("c2")).toEqual([]);
  for (const id of [first, second, third]) {
    expect(registry.stop(id, "c1").state).toBe("stopped");
    // Sets the ends apart in time, so that it is clear which of them is the oldest.
    await pause(2);
  }
  // Stopping once more is no error and gives the same state. Only two ended monitors are kept, so
  // the third end has pushed out the first, and 19 of the 20 are left in the list.
  expect(registry.stop(third, "c1").state).toBe("stopped");
  expect(registry.has(first, "c1")).toBe(false);
  expect(registry.list("c1").map(({ monitor_id }) => monitor_id)).toEqual(ids.slice(1));
  // Three have been stopped, so there is room for another one.
  expect((await end(start("echo DONE"))).state).toBe("done");
  // By then the time for which ended monitors are kept has run out for all of them. What remains
  // are the 20 started at first less the 3 stopped, whatever their age.
  const later = performance.now() + BOUNDS.terminalTtlMs;
  const clock = vi.spyOn(performance, "now").mockImplementation(() => later);
  onTestFinished(() => void clock.mockRestore());
  expect(registry.list("c1")).toHaveLength(17);
});

/** Leaves a process behind that no group holds. */
const CLINGING = { command: "setsid sleep 1000 > /dev/null 2>&1 & sleep 1000", done_pattern: "DONE" };

async function watchSomething(service: TestService, tool = "monitor_start") {
  const { say, address } = await openConversation(service, "stand-in");
  const call = (tool: string, input: object) => say(`tool orvek-monitor ${tool} ${JSON.stringify(input)}`);
  // Looks up the processes that belong to the home of this service and keeps those that `ps` calls
  // sleep, leaving out shells and the service's other children.
  const sleepers = () =>
    new ProcessFamily(join(service.home, ".orvek"))
      .members()
      .filter(({ pid }) => spawnSync("ps", ["-o", "comm=", String(pid)]).stdout.includes("sleep"));
  const started = call(tool, CLINGING);
  // One sleep is in a session of its own and the other in the foreground. Waiting for both makes
  // sure that a later count of 0 means they have ended, not that they have yet to start.
  await vi.waitUntil(() => sleepers().length === 2);
  // The other way the agent waits until somebody ends that.
  if (tool === "monitor_start") await started;
  return { call, sleepers, address, started };
}

test("nothing that a watched command has started outlives it, its turn, its conversation or the service", async () => {
  let service = await startService();
  const { call, sleepers } = await watchSomething(service);
  expect(await call("monitor_stop", { monitor_id: "1" })).toContain('"state":"stopped"');
  await vi.waitUntil(() => sleepers().length === 0);

  // This call does not return while the command runs, so it is only awaited after the turn has
  // been cancelled.
  const { address, started } = await watchSomething(service, "monitor_wait");
  await service.call("POST", `${address}/cancel`);
  await started;
  await vi.waitUntil(() => sleepers().length === 0);

  const deleted = await watchSomething(service);
  await service.call("DELETE", deleted.address);
  await vi.waitUntil(() => sleepers().length === 0);

  await watchSomething(service);
  await service.stop();
  // Checked at once, without polling: the service may not report its stop before the processes are
  // gone.
  expect(sleepers()).toEqual([]);

  const { home } = service;
  service = await startService({ home });
  await watchSomething(service);
  // Killed like this, the service cannot clean up. The next one, started on the same home, has to
  // find the processes there and end them before it is ready.
  await service.stop("SIGKILL");
  service = await startService({ home });
  expect(sleepers()).toEqual([]);
  await service.stop();
});

test("the tools answer to nobody but the conversation's agent", async () => {
  const service = await startService();
  // Naming a conversation is not enough; the proof has to be right as well.
  const headers = { "x-orvek-conversation-id": "c1", "x-orvek-monitor-proof": "guessed" };
  const body = { jsonrpc: "2.0", id: 1, method: "tools/list" };
  expect((await service.call("POST", "/plugins/monitor/mcp", body, headers)).status).toBe(401);
  await service.stop();
});

/** Its end comes a moment after the agent has begun to wait. */
const BUILD = {
  command: "echo x >> runs; echo run $(grep -c x runs)",
  done_pattern: "run 3",
  interval_seconds: 1,
};

test.each(["claude-code", "opencode", "pi"])(
  "%s lets its user see the command, then waits without a word and is told how it ended",
  async (backend) => {
    const { say, asked } = await openConversation(agents.service, backend);
    // The first run comes at the start and the others a second apart, so "run 3" appears about two
    // seconds later, while the agent is waiting with the next call.
    const id = /"monitor_id":"(\d+)"/.exec(await say(`Call monitor_start ${JSON.stringify(BUILD)}`))?.[1];
    expect(asked).toMatchObject([{ toolCall: { rawInput: BUILD } }]);
    const told = await say(`Call monitor_status {"monitor_id": "${id}", "wait_seconds": 600}`);
    expect(told).toContain('"state":"done"');
    // The user was asked about the command when it was started; waiting for it raises no second
    // question.
    expect(asked).toHaveLength(1);
  },
);

test.each(["claude-code", "opencode", "pi"])(
  "%s is always allowed the command that its user has seen, and no other",
  async (backend) => {
    const { say, asked, allowForGood } = await openConversation(agents.service, backend);
    const watch = (command: string) =>
      say(`Call monitor_start ${JSON.stringify({ command, done_pattern: "seen" })}`);
    allowForGood();
    for (const command of ["echo seen", "echo seen", "echo seen again"])
      expect(await watch(command)).toContain('"monitor_id"');
    // Three starts lead to two questions, as the repeated command is covered by the first answer.
    // The third begins with the allowed command but is asked about all the same, so permission
    // holds for the whole command and not for its beginning.
    const seen = ["echo seen", "echo seen again"].map((command) => ({ toolCall: { rawInput: { command } } }));
    expect(asked).toMatchObject(seen);
  },
);
