import type { ChildProcessGone } from "../port.ts";

/** Signals by which somebody ends a process, rather than a fault of its own. */
const KILLED = [9, 15];

/** Reads from the browser's output which of its helpers has ended; it starts each of them again by itself. */
export function childProcessGone(line: string): ChildProcessGone | undefined {
  if (line.includes("Network service crashed or was terminated")) {
    return { type: "Utility", reason: "crashed", exitCode: 0, name: "Network Service" };
  }
  const [, status] = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (status === undefined) return undefined;
  const exitCode = Number(status);
  const signal = exitCode & 0x7f;
  const reason = KILLED.includes(signal) ? "killed" : signal ? "crashed" : "abnormal-exit";
  return { type: "GPU", reason, exitCode };
}
