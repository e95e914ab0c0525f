import { type SpawnOptions, spawn } from "node:child_process";
import { constants } from "node:os";

/** Runs a program in the foreground, hands it the signals that end this process, and answers its exit code. */
export function runToEnd(
  program: string,
  args: string[],
  env: NodeJS.ProcessEnv = process.env,
  options: SpawnOptions = {},
): Promise<number> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, { stdio: "inherit", env, ...options });
    const pass = (signal: NodeJS.Signals) => {
      // A terminal has already sent its Ctrl+C to the whole group.
      if (signal !== "SIGINT" || !process.stdin.isTTY) child.kill(signal);
    };
    const signals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;
    for (const signal of signals) process.on(signal, pass);
    child.on("error", reject);
    child.on("exit", (code, signal) => {
      for (const each of signals) process.off(each, pass);
      resolve(code ?? 128 + (signal ? constants.signals[signal] : 0));
    });
  });
}
