import type { HarnessLogger } from "#harness-contract/agents.ts";

export type Log = HarnessLogger;

/**
 * One line of JSON per entry; the host keeps what it reads here. Keys, tokens, prompts and what files hold never belong
 * into the fields.
 */
export function createLog(): Log {
  // The host may have gone and closed the other end; that is no reason to fail.
  process.stdout.on("error", () => {});
  process.stderr.on("error", () => {});
  return {
    info: (fields, message) => write("info", fields, message),
    warn: (fields, message) => write("warn", fields, message),
    error: (fields, message) => write("error", fields, message),
  };
}

function write(level: "info" | "warn" | "error", fields: Record<string, unknown>, event = ""): void {
  const time = new Date().toISOString();
  const line = `${JSON.stringify({ time, level, event, ...fields }, (_key, value) => (value instanceof Error ? describeError(value) : value))}\n`;
  (level === "info" ? process.stdout : process.stderr).write(line);
}

export function describeError(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  const cause = error.cause === undefined ? "" : ` (${describeError(error.cause)})`;
  return error.message + cause;
}
