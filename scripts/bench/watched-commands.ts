/*
 * Loads one service with 20 watched commands, then measures how long an ordinary call takes and
 * how much memory the service holds. The 19 printing commands start first and get one interval to
 * themselves; the one with the endless pattern joins after that, and measuring begins once its
 * start has been answered. Calls and memory are sampled in one loop, so both figures tell of the
 * same eight seconds.
 */
import { join } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import { startService, type TestService } from "../../test/fixtures/service.ts";
import { NATIVE_MODULE, SERVICE } from "../build.ts";
import { type Figure, percentile } from "./figure.ts";
import { memoryOf } from "./process-memory.ts";

/** The most that may run at once. */
const MONITORS = 20;
const MEASURED_MS = 8000;

/** Fills the window of what is kept with every run: 2000 lines, each as long as a line may be. */
const FILLING = {
  command: "head -c 16384000 /dev/zero | tr '\\0' x | fold -w 8191",
  done_pattern: "SUCCEEDED|FAILED",
  interval_seconds: 5,
};
/**
 * No b can follow the end of the text, so the pattern never matches, and the nested plus signs
 * make a backtracking search try every split of the letters: 20 of them already have 524,288.
 */
const ENDLESS = { ...FILLING, command: "head -c 5000 /dev/zero | tr '\\0' a", done_pattern: "(a+)+$b" };

/** What others notice of watched commands that print as much as they can, while one pattern searches for ever. */
export async function watchedCommands(): Promise<Figure[]> {
  const service = await startService({
    entry: join(SERVICE, "index.js"),
    env: { ORVEK_NATIVE_BINDING: NATIVE_MODULE },
  });
  try {
    await start(service, Array(MONITORS - 1).fill(FILLING));
    await pause(FILLING.interval_seconds * 1000);
    await start(service, [ENDLESS]);
    const calls: number[] = [];
    let memory = 0;
    for (const end = performance.now() + MEASURED_MS; performance.now() < end; await pause(20)) {
      const before = performance.now();
      await service.call("GET", "/api/conversations?offset=0&limit=20");
      calls.push(performance.now() - before);
      memory = Math.max(memory, memoryOf(service.process));
    }
    const during = `during ${MONITORS} watched commands`;
    return [
      { what: `Other calls (p95) ${during}`, measured: percentile(calls, 95), limit: 50, unit: "ms" },
      { what: `The service's memory ${during}`, measured: memory, limit: 500, unit: "MB" },
    ];
  } finally {
    await service.stop();
  }
}

async function start(service: TestService, monitors: object[]): Promise<void> {
  const { body } = await service.call("POST", "/api/conversations", { name: "", extra: { workspace: "" } });
  const content = monitors
    .map((monitor) => `tool orvek-monitor monitor_start ${JSON.stringify(monitor)}`)
    .join("\n");
  const response = await fetch(`${service.origin}/api/conversations/${body.id}/messages`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ content }),
  });
  const told = await response.text();
  // A command that failed to start would leave less load than the figures claim, so it ends the
  // run.
  if (told.includes('"status":"failed"')) throw new Error(told);
}
