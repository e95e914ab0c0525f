import { spawn } from "node:child_process";

/** Some desktops keep the opener running for as long as the browser does. */
const OPENER_LIMIT_MS = 5000;

/** Opens a web address in the user's own browser. */
export function openExternal(url: string): Promise<void> {
  if (!/^https?:\/\//i.test(url)) return Promise.reject(new Error(`Not a web address: ${url}`));
  return new Promise((resolve, reject) => {
    const opener = spawn("xdg-open", [url], { detached: true, stdio: "ignore" });
    opener.unref();
    const limit = setTimeout(resolve, OPENER_LIMIT_MS).unref();
    opener.once("exit", (code) => {
      clearTimeout(limit);
      if (code === 0) resolve();
      else reject(new Error(`The address could not be opened in a browser: ${url}`));
    });
    opener.once("error", (cause) => {
      clearTimeout(limit);
      const advice = 'On Debian or Ubuntu, "apt-get install xdg-utils" installs it.';
      reject(new Error(`Opening addresses needs xdg-open. ${advice}`, { cause }));
    });
  });
}
