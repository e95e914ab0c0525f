import { findProgram, isProgram } from "../desktop/find-program.ts";

/** The browsers that can draw the windows, by the names under which systems install them. */
const BROWSERS = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];
/** Names the browser to use, as other tools that drive one know it. */
const BROWSER_VARIABLE = "CHROME_PATH";

/** The path of the browser that draws the windows; a path that somebody chose decides alone. */
export function findBrowser(settings: { name: string; path?: string }): string {
  const path = settings.path || process.env[BROWSER_VARIABLE];
  if (path) {
    if (isProgram(path)) return path;
    throw new Error(`${settings.name} was told to draw its windows with "${path}", but can't run it.`);
  }
  const found = BROWSERS.map(findProgram).find((place) => place !== undefined);
  if (found) return found;
  throw new Error(
    `${settings.name} draws its windows with Chromium, which is not installed. ` +
      `On Debian or Ubuntu, install it with "apt-get install chromium"; ` +
      `for a browser that is not on the PATH, set ${BROWSER_VARIABLE} to its path.`,
  );
}
