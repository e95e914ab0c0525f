/**
 * The background service: it keeps the conversations, runs the agents and answers the pages. The desktop host starts it;
 * by hand it runs as `PORT=… HOME=… node src/server/index.ts --settings '{"agents": […]}'`.
 */
import { setFlagsFromString } from "node:v8";
import type { KeptMessage, ListeningMessage } from "#harness-contract/builtin-settings.ts";
import { readBuiltinSettings } from "./process/arguments.ts";
import { readEnvironment } from "./process/environment.ts";
import { onHostGone } from "./process/host-watch.ts";
import { createLog } from "./process/log.ts";
import { startService } from "./service.ts";

/** Just before the host would send KILL. */
const END_LIMIT_MS = 1800;
const FAILURE = 1;

// An agent's flood of text is garbage as soon as it is sent. By default the engine makes room for ever more of it, and
// the service would keep three times the memory that it needs.
setFlagsFromString("--semi-space-growth-factor=1");

const log = createLog();
const environment = readEnvironment(process.env);
const settings = readBuiltinSettings(process.argv.slice(2), log);

process.on("unhandledRejection", (error) => log.error({ error }, "service.unhandledRejection"));
process.on("uncaughtException", (error) => {
  log.error({ error: error.stack ?? error }, "service.crashed");
  end("crash", FAILURE);
});

const starting = startService({ settings, environment, log });
let isEnding = false;
process.on("message", (message: KeptMessage) => {
  if (message?.type === "kept") starting.then((service) => service.keepVersion());
});
onHostGone(() => end("host gone"));
for (const signal of ["SIGTERM", "SIGINT"] as const) process.on(signal, () => end(signal));

try {
  const { port } = await starting;
  log.info({ port, version: settings.appVersion, pid: process.pid }, "service.listening");
  const message: ListeningMessage = { type: "listening", port };
  process.send?.(message);
} catch (error) {
  log.error({ error }, "service.startFailed");
  process.exit(FAILURE);
}

function end(reason: string, code = 0): void {
  if (isEnding) return;
  isEnding = true;
  log.info({ reason }, "service.ending");
  setTimeout(() => {
    log.error({}, "service.endTookTooLong");
    process.exit(FAILURE);
  }, END_LIMIT_MS);
  starting
    .then((service) => service.close())
    .then(
      () => process.exit(code),
      (error) => {
        log.error({ error }, "service.endFailed");
        process.exit(FAILURE);
      },
    );
}
