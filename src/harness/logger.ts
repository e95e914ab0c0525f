import type { HarnessLogger } from "#harness-contract/agents.ts";

export const consoleHarnessLogger: HarnessLogger = {
  info: (fields, message = "") => console.log(message, fields),
  warn: (fields, message = "") => console.warn(message, fields),
  error: (fields, message = "") => console.error(message, fields),
};
