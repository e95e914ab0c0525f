/** A program with one window that writes down what happens to it; its page counts its visits. */
import { appendFileSync } from "node:fs";
import { join } from "node:path";
import { createChromiumShell } from "#shell/chromium.ts";

/**
 * The script and the log arrive in the order that `relaunchCommand` passes them on, so a
 * relaunched process writes to the same log.
 */
const [, script = "", log = ""] = process.argv;
const note = (what: string) => appendFileSync(log, `${what}\n`);

const { app, schemes, windows } = createChromiumShell({
  name: "Small Program",
  id: "small-program",
  version: "1.0.0",
  packaged: false,
  folders: { resources: "/nowhere", executable: "/nowhere" },
  scriptRuntime: { path: process.execPath, switchVariable: "AS_SCRIPT" },
  relaunchCommand: { path: process.execPath, args: [script, log] },
});

if (await app.acquireSingleInstance()) {
  app.onSecondInstance(() => note("second"));
  schemes.register([{ scheme: "small", streaming: false }]);
  schemes.handle("small", (request) => schemes.serveFile(join(import.meta.dirname, "visits.html"), request));
  await app.start();

  let isReady = false;
  // The first quit is held and asked for again after 100 ms. By then `isReady` is true, so the
  // handler lets the second one through.
  app.onBeforeQuit((quit) => {
    note("before quit");
    if (isReady) return;
    quit.hold();
    isReady = true;
    setTimeout(app.quit, 100);
  });
  // An exit handler can only do synchronous work, which is why `note` appends synchronously.
  process.on("exit", () => note("ended"));
  process.on("SIGUSR2", () => {
    app.relaunch();
    app.exit(0);
  });

  const window = await windows.create({
    width: 800,
    height: 600,
    title: "Small",
    backgroundColor: "#ffffff",
    preload: "",
    pageArguments: [],
  });
  // Registered before the load below, so that the first visit is noted too. The process id tells
  // visits before and after a relaunch apart.
  window.onLoadFinished(async () => {
    const place = new URL(window.url()).pathname;
    note(`visit ${await window.evaluate("localStorage.visits")} at ${place} by ${process.pid}`);
  });
  await window.load("small://pages/visits");
} else {
  await app.exit(0);
}
