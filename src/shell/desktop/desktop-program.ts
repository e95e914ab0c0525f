import { type ChildProcess, spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";
import { text } from "node:stream/consumers";

export interface ProgramResult {
  code: number | null;
  output: string;
  errors: string;
}

const running = new Set<ChildProcess>();
// Nobody could use a dialog whose program has ended.
process.on("exit", () => {
  for (const program of running) program.kill();
});

/** Runs one of the desktop's own programs to its end; fails only when it can't be started. */
export async function runDesktopProgram(path: string, args: string[]): Promise<ProgramResult> {
  const program = spawn(path, args, { stdio: ["ignore", "pipe", "pipe"] });
  running.add(program);
  const ended = new Promise<number | null>((resolve, reject) => {
    program.once("error", reject);
    program.once("close", resolve);
  });
  try {
    const [code, output, errors] = await Promise.all([ended, text(program.stdout), text(program.stderr)]);
    return { code, output, errors };
  } finally {
    running.delete(program);
  }
}

/** Without a session bus the programs that use it would start one, which nobody would end. */
export function hasSessionBus(): boolean {
  const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: runtime } = process.env;
  return !!address || (!!runtime && existsSync(join(runtime, "bus")));
}
