/*
 * Tests the supervisor with real child processes that run small scripts and report their port over
 * the IPC channel. Every child leads a process group of its own, so that the tests can look for,
 * and kill, whatever it has started in turn. The last tests check two parts by themselves: the
 * wait for a reported port, and the restart policy, which is given its times as numbers and needs
 * no clock.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, expect, test, vi } from "vitest";

await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import { reservePort } from "../../src/main/service/address.ts";
import { waitForListeningPort } from "../../src/main/service/launch.ts";
import { createRestartPolicy } from "../../src/main/service/restart-policy.ts";
import { createServiceSupervisor } from "../../src/main/service/supervisor.ts";

/** What a service does with itself, as the text of a small script. */
const SCRIPTS = {
  healthy: "serve()",
  stubborn: "process.on('SIGTERM', () => {}); serve()",
  withAgent: "require('child_process').spawn('sleep', ['1000'], { stdio: 'ignore' }); serve()",
  silent: "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)",
  crashing: "process.exit(3)",
};
/**
 * The port is reported from the listen callback, so a parent that has received the message can
 * connect at once.
 */
const SERVE = `function serve() {
  const server = require("http").createServer((_, answer) => answer.end("{}"));
  server.listen(Number(process.env.PORT), "127.0.0.1", () => process.send({ type: "listening", port: server.address().port }));
}`;

/**
 * Shared by all tests and filled in the order of the launches. afterEach empties it, so the first
 * entry is the first launch of the current test.
 */
const children: ChildProcess[] = [];
afterEach(() => {
  for (const { pid } of children.splice(0)) {
    try {
      // A negative pid addresses the whole process group, which also reaches agents whose parent
      // is dead. It throws if no process of the group is left.
      process.kill(-(pid ?? 0), "SIGKILL");
    } catch {
      // It has gone by itself.
    }
  }
});

/**
 * The scripts are used up one per launch, and the last one is kept for all further launches:
 * "healthy", "crashing" means one good start and then crashes without end.
 */
async function supervise(...scripts: (keyof typeof SCRIPTS)[]) {
  const reservation = await reservePort();
  // Reserving finds a free port, but it has to be let go before the child can listen on it.
  await reservation.release();
  const showError = vi.fn();
  const events: string[] = [];
  const supervisor = createServiceSupervisor({
    prepare: async (port) => () => {
      const script = scripts.length > 1 ? scripts.shift() : scripts[0];
      // detached makes the child the leader of a new group, on which the kills by negative pid
      // depend. The "ipc" entry gives the script its process.send.
      const child = spawn(process.execPath, ["-e", `${SERVE};${SCRIPTS[script ?? "healthy"]}`], {
        detached: true,
        env: { ...process.env, PORT: String(port) },
        stdio: ["ignore", "ignore", "inherit", "ipc"],
      });
      children.push(child);
      return child;
    },
    reportedPort: waitForListeningPort,
    policy: createRestartPolicy({ baseDelayMs: 20, maxDelayMs: 100, maxAttempts: 2, healthyResetMs: 60_000 }),
    log: (event) => events.push(event),
    showError,
  });
  return { supervisor, showError, events, port: reservation.port };
}

/** Some systems bury the dead only after a while. */
const gone = ({ pid }: ChildProcess) =>
  vi.waitFor(() => expect(() => process.kill(-(pid ?? 0), 0)).toThrow("ESRCH"));

test("a service that dies comes back at the same address, without the agents of the old one", async () => {
  const { supervisor, port } = await supervise("withAgent", "healthy");
  const origin = await supervisor.startServer(port);
  const [first] = children;
  // A positive pid hits the service alone, so its sleeping agent lives on until the supervisor
  // clears the group away.
  process.kill(first?.pid ?? 0, "SIGKILL");
  // While the service is down fetch rejects, and waitFor tries again until the new one answers at
  // the old origin.
  await vi.waitFor(async () => expect((await fetch(origin)).ok).toBe(true));
  await gone(first as ChildProcess);
  await supervisor.stopServer();
});

test("a service that keeps crashing is given up with one message", async () => {
  const { supervisor, showError, port } = await supervise("healthy", "crashing");
  await supervisor.startServer(port);
  process.kill(children[0]?.pid ?? 0, "SIGKILL");
  await vi.waitFor(() => expect(showError).toHaveBeenCalledTimes(1));
  // Time enough for another restart to show itself, as the delays here are at most 100 ms.
  await wait(200);
  // One healthy start and two crashing restarts, which is what maxAttempts: 2 allows.
  expect(children).toHaveLength(3);
  expect(showError).toHaveBeenCalledTimes(1);
});

test("all who ask for the stop wait until a service that ignores it has gone", async () => {
  const { supervisor, port, events } = await supervise("stubborn");
  await supervisor.startServer(port);
  const [child] = children as [ChildProcess];
  const first = supervisor.stopServer();
  // The first stop is still under way when the second is asked for. The second has to wait for the
  // same end, and the log shows that only one stop was carried out.
  await wait(100);
  await supervisor.stopServer();
  await gone(child);
  await first;
  expect(events.filter((event) => event === "server.stop")).toHaveLength(1);
  // A stop is final: the supervisor takes no further start.
  await expect(supervisor.startServer(port)).rejects.toThrow("The program is ending");
});

test("a stop during a launch leaves nothing behind", async () => {
  const { supervisor, port } = await supervise("silent");
  const launch = supervisor.startServer(port);
  // Marks the rejection as handled, since the launch fails during the stop, before the test gets
  // to look at it.
  launch.catch(() => undefined);
  await vi.waitFor(() => expect(children).toHaveLength(1));
  const [child] = children as [ChildProcess];
  // By now it no longer listens to a polite request.
  await wait(200);
  await supervisor.stopServer();
  // The code is null because a signal ended the process, not an exit of its own.
  await expect(launch).rejects.toThrow("server exited before listening (code null)");
  await gone(child);
});

// The second script sends its port as a string, which is passed over until the 500 ms are up. The
// third sends another message first, which must not end the wait.
test.each([
  ["process.exit(1)", "server exited before listening (code 1)"],
  ["process.send({ type: 'listening', port: '4000' })", "server did not report listening port within 500ms"],
  ["process.send({ type: 'hello' }); process.send({ type: 'listening', port: 4000 })", 4000],
])("only a number is a port: %s", async (script, outcome) => {
  // The interval keeps the script alive after its message, so the second case runs into the time
  // limit and not into an exit.
  const child = spawn(process.execPath, ["-e", `${script}; setInterval(() => {}, 1000)`], {
    detached: true,
    stdio: ["ignore", "inherit", "inherit", "ipc"],
  });
  children.push(child);
  expect(await waitForListeningPort(child, 500).catch((error: Error) => error.message)).toBe(outcome);
});

test("restarts wait longer and longer, and count afresh after a healthy minute", () => {
  const policy = createRestartPolicy({
    baseDelayMs: 1000,
    maxDelayMs: 30_000,
    maxAttempts: 5,
    healthyResetMs: 60_000,
  });
  policy.noteHealthy(0);
  // The delay doubles from 1000 ms with each attempt, and the sixth request exceeds maxAttempts
  // and gets null. All of them lie within 60 seconds of the healthy note at 0, so the count isn't
  // reset in between.
  const delays = [10, 20, 30, 40, 50, 55].map((second) => policy.nextDelayMs(second * 1000));
  expect(delays).toEqual([1000, 2000, 4000, 8000, 16_000, null]);
  policy.noteHealthy(100_000);
  // Healthy since 100 s, the service has lasted 50 s here, which is too short to clear the count.
  // At 160 s the 60 s are full, and the delay starts again at 1000 ms.
  expect(policy.nextDelayMs(150_000)).toBe(null);
  expect(policy.nextDelayMs(160_000)).toBe(1000);
});
