import type { ChildProcessGone } from "../port.ts";

const KILLED = [9, 15];

/** Reads from the browser's output that its graphics process has ended; it starts another one by itself. */
export function graphicsProcessGone(line: string): ChildProcessGone | undefined {
  const [, status] = /GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (status === undefined) return undefined;
  const exitCode = Number(status);
  const signal = exitCode & 0x7f;
  const reason = KILLED.includes(signal) ? "killed" : signal ? "crashed" : "abnormal-exit";
  return { type: "GPU", reason, exitCode };
}
