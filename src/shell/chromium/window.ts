/*
 * Drives one browser window through the page it has at the moment. `open` creates the window and
 * its first page, and `load` waits until that page is prepared. When the page's session ends, the
 * window tells whether it was closed or crashed but keeps the ended page, so several methods ask
 * `isGone` before they choose between a message to the browser and a new page. Addresses are
 * translated on the way: callers see the program's, the page gets the browser's.
 */
import type { Protocol } from "devtools-protocol";
import type { PageCall } from "../in-page/connect.ts";
import type { ShellWindow, WindowOptions } from "../port.ts";
import type { Browser } from "./browser.ts";
import type { Channels } from "./channels.ts";
import type { ColorScheme } from "./color-scheme.ts";
import type { Navigation } from "./navigation.ts";
import { Page, type PageOwner } from "./page.ts";
import type { Schemes } from "./schemes.ts";
import { WindowEvents } from "./window-events.ts";

/** What all windows of the program share. */
export interface WindowSurroundings {
  /** The program's name and version, as browsers name themselves. */
  readonly product: string;
  readonly inDevelopment: boolean;
  readonly browser: Browser;
  readonly channels: Channels;
  readonly schemes: Schemes;
  readonly navigation: Navigation;
  readonly colorScheme: ColorScheme;
}

let lastWindowId = 0;

/** A window of the program. It outlives the browser: once that has died, a reload or a call to the front reopens it. */
export class ChromiumWindow implements ShellWindow, PageOwner {
  /**
   * Counts from 1 and stays the same when the window reopens with a new page.
   */
  readonly id = ++lastWindowId;
  readonly options: WindowOptions;
  readonly around: WindowSurroundings;

  readonly events = new WindowEvents();
  /**
   * Fields are set from top to bottom, so `events` has to stand above these. It belongs to the
   * window and not to a page, so listeners outlast a reopening.
   */
  readonly onClosed = this.events.closed.listen;
  readonly onLoadFinished = this.events.loadFinished.listen;
  readonly onLoadFailed = this.events.loadFailed.listen;
  readonly onPageGone = this.events.pageGone.listen;
  readonly onUnresponsive = this.events.unresponsive.listen;
  readonly onResponsive = this.events.responsive.listen;
  readonly onConsoleMessage = this.events.consoleMessage.listen;

  /**
   * Set by `#open`, which the static `open` awaits before it hands out the window; the private
   * constructor leaves callers no other way to get one.
   */
  #page!: Page;
  #prepared!: Promise<void>;
  /**
   * What was last asked through `maximize` or `restore`, not what the browser reports. `#reopen`
   * applies it to the new browser window.
   */
  #isMaximized = false;
  #reopening: Promise<void> | undefined;

  private constructor(options: WindowOptions, around: WindowSurroundings) {
    this.options = options;
    this.around = around;
  }

  /** Opens a window, whose page is `prepared` a little later. */
  static async open(options: WindowOptions, around: WindowSurroundings): Promise<ChromiumWindow> {
    const window = new ChromiumWindow(options, around);
    await window.#open();
    return window;
  }

  prepared(): Promise<void> {
    return this.#prepared;
  }

  async load(url: string): Promise<void> {
    // `#reopen` would load the old address first, so this takes a plain `#open`. That also
    // replaces `#prepared`, and the next line waits for the new page.
    if (this.#page.isGone) await this.#open();
    await this.#prepared;
    await this.#page.load(this.around.schemes.browserUrl(url));
  }

  async reload(): Promise<void> {
    if (this.#page.isGone) await this.#reopen();
    else await this.#page.reload();
  }

  url(): string {
    return this.around.schemes.programUrl(this.#page.url);
  }

  evaluate(expression: string): Promise<unknown> {
    return this.#page.evaluate(expression);
  }

  async maximize(): Promise<void> {
    this.#isMaximized = true;
    await this.#setState("maximized");
  }

  async restore(): Promise<void> {
    // From the task bar a window comes back as large as it was; a maximised one takes its own size.
    if (this.#page.isGone || (await this.isMinimized())) {
      await this.focus();
      return;
    }
    // Stands after the check above, so that a maximised window keeps its mark when it's only
    // fetched from the task bar or reopened.
    this.#isMaximized = false;
    await this.#setState("normal");
  }

  show(): Promise<void> {
    return this.focus();
  }

  async focus(): Promise<void> {
    if (this.#page.isGone) await this.#reopen();
    const { pipe, info } = this.#page.target;
    await pipe.browser.send("Target.activateTarget", { targetId: info.targetId });
  }

  async close(): Promise<void> {
    const { pipe, info, session } = this.#page.target;
    if (this.#page.isGone) {
      // The session has already ended and won't report a second time, so the closing of a crashed
      // window is told here.
      this.events.closed.emit();
    } else {
      await pipe.browser.send("Target.closeTarget", { targetId: info.targetId });
      // `#open` listens to the same promise and emits `closed` from there.
      await session.ended;
    }
  }

  async isMinimized(): Promise<boolean> {
    return !this.#page.isGone && (await this.#frame()).bounds.windowState === "minimized";
  }

  isFocused(): boolean {
    return this.#page.isFocused;
  }

  async openDevTools(): Promise<void> {
    const { pipe, info } = this.#page.target;
    await pipe.browser.send("Target.openDevTools", { targetId: info.targetId });
  }

  send(channel: string, ...args: unknown[]): void {
    this.#page.send({ channel, args });
  }

  receive(call: PageCall) {
    return this.around.channels.receive(this, call);
  }

  async #open(): Promise<void> {
    const page = new Page(await this.around.browser.openWindow(this.options), this);
    this.#page = page;
    page.target.session.ended.then((how) => {
      // Any end but "closed" counts as a crash, with a fixed exit code.
      if (how === "closed") this.events.closed.emit();
      else this.events.pageGone.emit({ reason: "crashed", exitCode: 1 });
    });
    // Not awaited, so that the caller of `open` can add its listeners while the page is still
    // being prepared.
    this.#prepared = page.prepare();
  }

  #reopen(): Promise<void> {
    // Calls that come during a reopening share it: a `reload` and a `focus` together open one
    // browser window, not two.
    this.#reopening ??= (async () => {
      // Read before `#open` puts another page in place. It's in the browser's form already, so it
      // goes to the page untranslated.
      const { url } = this.#page;
      await this.#open();
      await this.#prepared;
      if (this.#isMaximized) await this.#setState("maximized");
      if (url) await this.#page.load(url);
    })().finally(() => {
      // Cleared after a failure too, so the next call tries anew.
      this.#reopening = undefined;
    });
    return this.#reopening;
  }

  #frame() {
    const { pipe, info } = this.#page.target;
    return pipe.browser.send("Browser.getWindowForTarget", { targetId: info.targetId });
  }

  async #setState(windowState: Protocol.Browser.WindowState): Promise<void> {
    const { windowId, bounds } = await this.#frame();
    const { pipe } = this.#page.target;
    const change = (state: Protocol.Browser.WindowState) =>
      pipe.browser.send("Browser.setWindowBounds", { windowId, bounds: { windowState: state } });
    if (bounds.windowState === windowState) return;
    // The browser refuses to go from one of the other states straight to the next.
    if (bounds.windowState !== "normal") await change("normal");
    // From minimised to maximised both changes run; from maximised to normal the one above is
    // enough.
    if (windowState !== "normal") await change(windowState);
  }
}
