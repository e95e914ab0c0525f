/**
 * Where the pages of the program live. The shell serves them at these addresses, the host keeps top-level pages on
 * them, and the service lets only them in, so all three read the constants here.
 *
 * The program's own schemes (`orvek-app:`, `orvek-fs:`) are what logs and stored addresses name. Chromium can't be
 * given new schemes from outside, so the shell shows the same content at private names below `localhost`.
 */
export const ORVEK_APP_SCHEME = "orvek-app";
export const ORVEK_APP_HOST = "bundle";
export const ORVEK_APP_ORIGIN = `${ORVEK_APP_SCHEME}://${ORVEK_APP_HOST}`;

export const FS_PROTOCOL = "orvek-fs";
export const FS_HOST = "w";

/** The origin under which Chromium sees a host of one of the program's schemes. */
export function browserOrigin(scheme: string, host: string): string {
  return `http://${host}.${scheme}.localhost`;
}

/** What the pages send as `Origin`. */
export const APP_BROWSER_ORIGIN = browserOrigin(ORVEK_APP_SCHEME, ORVEK_APP_HOST);

/** Both forms of the app's origin; the service admits exactly these besides its own. */
export const APP_ORIGINS: readonly string[] = [ORVEK_APP_ORIGIN, APP_BROWSER_ORIGIN];

/** The port that pages assume when nobody told them the service's address. */
export const DEFAULT_SERVICE_PORT = 13400;
