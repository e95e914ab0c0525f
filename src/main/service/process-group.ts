import { setTimeout as wait } from "node:timers/promises";

const SERVER_STOP_GRACE_MS = 2000;
const SERVER_STOP_POLL_MS = 100;

export interface GroupControls {
  signal(name: NodeJS.Signals): void;
  isAlive(): boolean;
  sleep(ms: number): Promise<unknown>;
  graceMs?: number;
  pollMs?: number;
}

export type GroupEnd = "exited" | "sigkilled";

/** Asks a group of processes to end, and ends it when it doesn't. */
export async function stopProcessGroup(group: GroupControls): Promise<GroupEnd> {
  const { graceMs = SERVER_STOP_GRACE_MS, pollMs = SERVER_STOP_POLL_MS } = group;
  group.signal("SIGTERM");
  for (let elapsed = 0; elapsed < graceMs; elapsed += pollMs) {
    if (!group.isAlive()) return "exited";
    await group.sleep(pollMs);
  }
  if (!group.isAlive()) return "exited";
  group.signal("SIGKILL");
  return "sigkilled";
}

/** The group that this process leads, whether or not the process itself still lives. */
export function groupOf(pid: number): GroupControls {
  const send = (signal: NodeJS.Signals | 0): boolean => {
    for (const target of [-pid, pid]) {
      try {
        process.kill(target, signal);
        return true;
      } catch {
        // No such group, or a system without groups: then the process alone.
      }
    }
    return false;
  };
  return { signal: send, isAlive: () => send(0), sleep: wait };
}
