/** What the updater decides from what it's told, apart from doing it. */
import isNewerOrSame from "semver/functions/gte.js";
import parseVersion from "semver/functions/valid.js";
import type { UpdaterErrorCode, UpdaterState } from "#bridge/desktop.ts";

/**
 * Four hours, 14,400,000 ms: both the beat of the timer and the age at which
 * `resolveToggleOnAction` finds the last check too old.
 */
export const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;

/** On until it is switched off. */
export const resolveAutoUpdateEnabled = (stored: boolean | undefined): boolean => stored !== false;
export const shouldAutoDownloadOnAvailable = resolveAutoUpdateEnabled;

type Status = UpdaterState["status"];

/**
 * States with work under way or a version already loaded are left out: a new answer would
 * overwrite "downloaded" with "available".
 */
export const isCheckAllowed = (status: Status): boolean =>
  ["idle", "not-available", "error", "available"].includes(status);
export const isDownloadAllowed = (status: Status): boolean => status === "available";
export const isInstallAllowed = (status: Status): boolean =>
  ["downloaded", "preparing-install"].includes(status);

interface Surroundings {
  platform: NodeJS.Platform;
  isPackaged: boolean;
}

/**
 * The first row that matches wins, so order counts. "HttpError: 404 for latest-linux-x64.yml"
 * passes the first four and ends as "feed"; "code signature" on Linux skips its row and ends as
 * "unknown".
 */
const ERROR_CODES: [code: UpdaterErrorCode, message: RegExp, applies?: (where: Surroundings) => boolean][] = [
  ["dev-install-unsupported", /could not locate update bundle/i, ({ isPackaged }) => !isPackaged],
  ["mac-unsigned", /code signature|not signed|codesign/i, ({ platform }) => platform === "darwin"],
  ["read-only", /EACCES|EROFS|EPERM/],
  ["network", /net::|ENOTFOUND|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN|socket hang up/i],
  ["feed", /latest.*\.yml|404|HttpError/i],
];

export function classifyUpdaterError(message: string, where: Surroundings): UpdaterErrorCode {
  const row = ERROR_CODES.find(([, pattern, applies]) => pattern.test(message) && (applies?.(where) ?? true));
  return row?.[0] ?? "unknown";
}

/** What is to become of an update that an earlier run has loaded. */
export function resolvePendingUpdateAction(
  pending: string | undefined,
  current: string,
): "none" | "clear" | "restore" {
  if (pending === undefined) return "none";
  // Validity comes first because the comparison throws on a malformed version. With 1.4.0 running,
  // a pending 1.4.0 or 1.3.0 is cleared, and 1.5.0 is restored.
  if (!parseVersion(pending) || !parseVersion(current) || isNewerOrSame(current, pending)) return "clear";
  return "restore";
}

/** What the user expects right after switching automatic updates on. */
export function resolveToggleOnAction(
  status: Status,
  lastCheckedAt: number | undefined,
  now: number,
  intervalMs: number,
): "download" | "check" | "none" {
  // Asked before `isCheckAllowed`, which accepts "available" too and would lead to a needless
  // check.
  if (status === "available") return "download";
  if (!isCheckAllowed(status)) return "none";
  // A check exactly `intervalMs` ago is already too old; one millisecond less gives "none".
  return lastCheckedAt === undefined || now - lastCheckedAt >= intervalMs ? "check" : "none";
}
