import type { Protocol } from "devtools-protocol";
import type { ConsoleMessage } from "../port.ts";
import type { Session } from "./pipe.ts";

const LEVELS: Record<string, ConsoleMessage["level"]> = {
  assert: "error",
  debug: "debug",
  error: "error",
  verbose: "debug",
  warning: "warning",
};

/** Passes on what a page writes to its console, its uncaught errors, and what the browser itself says about it. */
export async function watchConsole(session: Session, onMessage: (message: ConsoleMessage) => void) {
  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const place = stackTrace?.callFrames[0];
    onMessage({
      level: LEVELS[type] ?? "info",
      message: args.map(textOf).join(" "),
      line: (place?.lineNumber ?? -1) + 1,
      sourceId: place?.url ?? "",
    });
    if (args.some((arg) => arg.objectId)) {
      // The browser would keep every logged object for as long as the page lives.
      session.send("Runtime.releaseObjectGroup", { objectGroup: "console" }).catch(() => undefined);
    }
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception, lineNumber, url } }) => {
    onMessage({
      level: "error",
      message: [text, exception && textOf(exception)].filter(Boolean).join(" "),
      line: lineNumber + 1,
      sourceId: url ?? "",
    });
  });
  session.on("Log.entryAdded", ({ entry }) => {
    onMessage({
      level: LEVELS[entry.level] ?? "info",
      message: entry.text,
      line: (entry.lineNumber ?? -1) + 1,
      sourceId: entry.url ?? "",
    });
  });
  await session.send("Log.enable");
}

function textOf(value: Protocol.Runtime.RemoteObject): string {
  return value.description ?? value.unserializableValue ?? String(value.value ?? value.subtype ?? value.type);
}
