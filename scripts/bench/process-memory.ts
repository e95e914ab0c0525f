import type { ChildProcess } from "node:child_process";
import { readFileSync } from "node:fs";

/** What the process holds at this moment, in MB. */
export function memoryOf({ pid }: ChildProcess): number {
  const [, kilobytes] = /^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, "utf8")) ?? [];
  return Number(kilobytes) / 1024;
}
