import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";
import { setTimeout as sleep } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { type BlankPage, type BrowserSettings, startCommand, windowArguments } from "./command.ts";
import { findBrowser } from "./find-browser.ts";
import { BrowserPipe, type Session } from "./pipe.ts";

/** A slow machine may take long to start the browser; a hanging one must not keep the program waiting for ever. */
const WINDOW_LIMIT_MS = 60_000;
/** The browser writes what pages stored within this time; killed at once it would lose the last seconds. */
const CLOSE_LIMIT_MS = 3000;

/** How long a window that nobody here opened may take to say what it wants to show. */
const ADDRESS_LIMIT_MS = 200;

/** The browser complains about every missing service of the desktop, none of which keeps it from opening windows. */
const NOTABLE_ERROR = /^\[[^\]]*:ERROR:(?!dbus)[^\]]*\] (.+)/;

/** Something that the browser runs: a window's page, an embedded frame or a worker. */
export interface Target {
  readonly session: Session;
  readonly info: Protocol.Target.TargetInfo;
  readonly pipe: BrowserPipe;
}

export interface BrowserWatcher {
  onOutput(line: string): void;
  /** The browser was about to open a window of its own for this address, say from a menu. */
  onWindowRefused(url: string): void;
}

/**
 * The browser that draws the windows. It runs only while there are any: the first window starts it, and the next one
 * after the last was closed, or after it has died, starts it again.
 */
export class Browser {
  readonly #settings: BrowserSettings;
  readonly #watcher: BrowserWatcher;
  #running: RunningBrowser | undefined;
  #closed = false;

  constructor(settings: BrowserSettings, watcher: BrowserWatcher) {
    this.#settings = settings;
    this.#watcher = watcher;
  }

  /** Opens a window with a blank page, which waits for the caller to let it run. */
  async openWindow(page: BlankPage): Promise<Target> {
    await this.#running?.closing;
    if (this.#closed) throw new Error(`${this.#settings.name} is about to end`);
    if (!this.#running || this.#running.hasEnded) {
      this.#running = new RunningBrowser(this.#settings, this.#watcher);
    }
    return this.#running.openWindow(page);
  }

  /** Ends the browser for good. */
  async close(): Promise<void> {
    this.#closed = true;
    await this.#running?.close();
  }
}

/** One run of the browser's program, from its first window to its end. */
class RunningBrowser {
  hasEnded = false;
  /** Set once the browser has been asked to end. */
  closing: Promise<void> | undefined;

  readonly #settings: BrowserSettings;
  readonly #watcher: BrowserWatcher;
  readonly #ended = Promise.withResolvers<void>();
  readonly #expected = new Map<string, (window: Target) => void>();
  readonly #windows = new Set<Session>();
  #started: Promise<BrowserPipe> | undefined;
  #kill: () => void = () => undefined;
  /** The last things that went wrong, for whoever waits for a window in vain. */
  #errors: string[] = [];

  constructor(settings: BrowserSettings, watcher: BrowserWatcher) {
    this.#settings = settings;
    this.#watcher = watcher;
  }

  async openWindow(page: BlankPage): Promise<Target> {
    const token = randomUUID();
    const arrival = this.#expect(token);
    if (this.#started) {
      const [target] = await Promise.all([arrival, this.#started.then(() => this.#tell(page, token))]);
      return target;
    }
    this.#started = this.#start(page, token);
    this.#started.catch(() => this.#end());
    const [target] = await Promise.all([arrival, this.#started]);
    return target;
  }

  /** Asks the browser to end, and makes it end when it doesn't. */
  close(): Promise<void> {
    this.closing ??= (async () => {
      const pipe = await this.#started?.catch(() => undefined);
      pipe?.browser.send("Browser.close").catch(() => undefined);
      const limit = setTimeout(this.#kill, CLOSE_LIMIT_MS);
      await this.#ended.promise;
      clearTimeout(limit);
    })();
    return this.closing;
  }

  async #start(page: BlankPage, token: string): Promise<BrowserPipe> {
    const { args, env } = await startCommand(this.#settings, page, token);
    // A group of its own, so that Ctrl+C in a terminal ends the program in its own order.
    const program = spawn(findBrowser(this.#settings), args, {
      env,
      detached: true,
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
    });
    program.once("error", (error) => this.#errors.push(error.message));
    createInterface({ input: program.stderr as Readable }).on("line", (line) => this.#hear(line));
    this.#kill = () => program.kill("SIGKILL");
    const [, , , toBrowser, fromBrowser] = program.stdio;
    const pipe = new BrowserPipe(toBrowser as Writable, fromBrowser as Readable, () => this.#end());
    pipe.browser.on("Target.attachedToTarget", ({ sessionId, targetInfo }) =>
      this.#receive({ session: pipe.session(sessionId), info: targetInfo, pipe }),
    );
    const listening = Promise.all([
      pipe.browser.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
      // Also tells of crashed pages.
      pipe.browser.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] }),
    ]);
    listening.catch(() => {
      // It has died at once, which those who wait for a window are told.
    });
    return pipe;
  }

  /** The browser's program hands what it's asked for to the one that already runs, and ends. */
  async #tell(page: BlankPage, token: string): Promise<void> {
    const args = await windowArguments(this.#settings, page, token);
    const messenger = spawn(findBrowser(this.#settings), args, { stdio: "ignore" });
    messenger.once("error", (error) => this.#errors.push(error.message));
    // When the browser has just died, the messenger becomes one itself, which nobody could control.
    this.#ended.promise.then(() => messenger.kill());
  }

  #expect(token: string): Promise<Target> {
    return new Promise((resolve, reject) => {
      const fail = () => {
        this.#expected.delete(token);
        clearTimeout(limit);
        const { name } = this.#settings;
        reject(
          new Error(
            `${name} could not open its window. Chromium says: ${this.#errors.join(" ") || "nothing"}`,
          ),
        );
      };
      const limit = setTimeout(fail, WINDOW_LIMIT_MS);
      this.#expected.set(token, (window) => {
        this.#expected.delete(token);
        clearTimeout(limit);
        resolve(window);
      });
      this.#ended.promise.then(() => this.#expected.has(token) && fail());
    });
  }

  #receive(target: Target): void {
    const { info, session } = target;
    const expected = this.#expected.get(info.url.slice(info.url.lastIndexOf("#") + 1));
    if (expected) {
      this.#windows.add(session);
      session.ended.then(() => this.#forget(session));
      expected(target);
    } else if (info.type !== "page" || info.url.startsWith("devtools:")) {
      session.send("Runtime.runIfWaitingForDebugger").catch(() => undefined);
    } else {
      closeUnasked(target).then((url) => this.#watcher.onWindowRefused(url));
    }
  }

  #forget(session: Session): void {
    this.#windows.delete(session);
    if (this.#windows.size + this.#expected.size === 0) this.close();
  }

  #end(): void {
    this.hasEnded = true;
    this.#ended.resolve();
  }

  #hear(line: string): void {
    const [, error] = NOTABLE_ERROR.exec(line) ?? [];
    if (error) this.#errors = [...this.#errors.slice(-2), error];
    this.#watcher.onOutput(line);
  }
}

/**
 * Closes a window that nobody here opened, and answers what it was to show. Nothing leaves it before; but it must run
 * for a moment, or its opener would hang.
 */
async function closeUnasked({ session, pipe, info }: Target): Promise<string> {
  const firstRequest = new Promise<string>((resolve) => {
    session.on("Fetch.requestPaused", ({ request }) => resolve(request.url));
  });
  await Promise.allSettled([
    session.send("Fetch.enable", { patterns: [{ urlPattern: "*" }] }),
    session.send("Runtime.runIfWaitingForDebugger"),
  ]);
  const url = info.url || (await Promise.race([firstRequest, sleep(ADDRESS_LIMIT_MS, "about:blank")]));
  await pipe.browser.send("Target.closeTarget", { targetId: info.targetId }).catch(() => undefined);
  return url;
}
