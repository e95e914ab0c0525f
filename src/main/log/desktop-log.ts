/** The host's record of everything it does, one JSON line each; often the only witness of a failed start. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import { resolveOrvekDir } from "#harness/data-folder.ts";
import { BUILD_COMMIT } from "../build.ts";
import { type LogFields, normalizeFields } from "./bounded-fields.ts";
import { RollingFile } from "./rolling-file.ts";

export type LogLevel = "info" | "warn" | "error" | "fatal";

const LEVELS: Record<LogLevel, number> = { info: 30, warn: 40, error: 50, fatal: 60 };
const MAX_RENDERER_EVENT_NAME_CHARS = 120;

/** Tells the runs of the program apart. */
export const startupId = randomUUID();
export const desktopLogDir = join(resolveOrvekDir(), "logs");

const desktopLog = new RollingFile(desktopLogDir, "desktop");
/** What the background service prints, as it comes. */
export const serverStdoutLogStream = new RollingFile(desktopLogDir, "server-stdout").stream();

export function appendDesktopLog(event: string, fields: LogFields = {}, level: LogLevel = "info"): void {
  appendBounded(event, normalizeFields(fields), level);
}

/** An event that a page has sent; its fields are bounded once, so that what was cut is told truly. */
export function appendPageLog(message: unknown): void {
  const { event, fields } = (message ?? {}) as { event?: unknown; fields?: unknown };
  const name = typeof event === "string" ? event.trim().slice(0, MAX_RENDERER_EVENT_NAME_CHARS) : "";
  const known = typeof fields === "object" && fields !== null ? (fields as LogFields) : {};
  appendBounded(name || "renderer.log", { source: "renderer", ...normalizeFields(known) }, "info");
}

function appendBounded(event: string, fields: LogFields, level: LogLevel): void {
  const entry = {
    level: LEVELS[level],
    time: new Date().toISOString(),
    scope: "desktop",
    commit: BUILD_COMMIT,
    startupId,
    mainPid: process.pid,
    ...fields,
    mainUptimeMs: performance.now(),
    msg: event,
  };
  try {
    desktopLog.append(`${JSON.stringify(entry)}\n`);
  } catch (error) {
    // A full disk must not stop the program that could tell of it.
    console.error(`The desktop log can't be written (${event}):`, error);
  }
}
