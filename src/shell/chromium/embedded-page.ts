import type { PlaceReport } from "../in-page/report-place.ts";
import type { EmbeddedPageEvent } from "../port.ts";
import { repeatBlockedCookies } from "./cookies.ts";
import type { ForeignFrame } from "./foreign-frame.ts";
import { ABORTED, networkErrorCode } from "./network-errors.ts";
import type { Session } from "./pipe.ts";

/**
 * One frame that shows other sites on the program's behalf. The browser knows a single history for a window with all its
 * frames, so the embedded page's own way back and forward is kept here.
 */
export class EmbeddedPage {
  readonly frameId: string;
  readonly #page: Session;
  readonly #tell: (event: EmbeddedPageEvent) => void;
  readonly #history: string[] = [];
  #at = -1;
  /** The place in the history that the page is on its way to. */
  #goingTo: number | undefined;
  #failedUrl: string | undefined;
  #frame: ForeignFrame | undefined;

  constructor(frameId: string, page: Session, tell: (event: EmbeddedPageEvent) => void) {
    this.frameId = frameId;
    this.#page = page;
    this.#tell = tell;
  }

  async load(url: string): Promise<void> {
    // A script in place of an address would run in the page around the frame, and a file of the disk is no other site.
    if (!/^https?:$/.test(URL.parse(url)?.protocol ?? "")) {
      this.#fail(url, "net::ERR_UNKNOWN_URL_SCHEME");
      return;
    }
    if (this.#frame) {
      // The frame tells how it went, as it does for its own navigations.
      await this.#page.send("Page.navigate", { url, frameId: this.frameId });
      return;
    }
    // Until the frame shows something from elsewhere, it counts as a part of the page around it.
    const stop = await repeatBlockedCookies(this.#page);
    const { errorText } = await this.#page.send("Page.navigate", { url, frameId: this.frameId });
    stop();
    await this.#page.send("Network.disable");
    if (errorText) this.#fail(url, errorText);
  }

  async go(steps: -1 | 1): Promise<void> {
    const to = this.#at + steps;
    const url = this.#history[to];
    if (url === undefined) return;
    this.#goingTo = to;
    await this.load(url);
  }

  async reload(): Promise<void> {
    if (this.#failedUrl) await this.load(this.#failedUrl);
    else await this.#frame?.session.send("Runtime.evaluate", { expression: "location.reload()" });
  }

  /** Follows the frame once it shows anything from elsewhere. */
  follow(frame: ForeignFrame): void {
    this.#frame = frame;
    frame.onPlace((place) => this.#arrive(place));
    frame.onLoaded(() => this.#tell({ type: "loaded" }));
    const requested = new Map<string, string>();
    frame.session.on("Network.requestWillBeSent", ({ requestId, type, request, frameId }) => {
      if (type === "Document" && frameId === this.frameId) requested.set(requestId, request.url);
    });
    frame.session.on("Network.loadingFailed", ({ requestId, errorText }) => {
      const url = requested.get(requestId);
      if (url) this.#fail(url, errorText);
    });
    frame.session.on("Network.loadingFinished", ({ requestId }) => requested.delete(requestId));
    frame.session.ended.then(() => {
      if (this.#frame === frame) this.#frame = undefined;
    });
  }

  #fail(url: string, errorDescription: string): void {
    const errorCode = networkErrorCode(errorDescription);
    if (errorCode !== ABORTED) {
      // As in any browser, the address that failed has its place in the history.
      this.#arrive({ url, title: "", how: url === this.#history[this.#at] ? "replace" : "push" });
      this.#failedUrl = url;
    }
    this.#tell({ type: "failed", url, errorCode, errorDescription });
  }

  #arrive({ url, title, how }: Omit<PlaceReport, "guard">): void {
    this.#failedUrl = undefined;
    if (this.#goingTo !== undefined && (how === "push" || url === this.#history[this.#goingTo])) {
      this.#at = this.#goingTo;
      this.#goingTo = undefined;
    } else if (how === "push" || this.#at < 0) {
      this.#history.splice(++this.#at);
    } else if (how === "traverse") {
      this.#at = [this.#at - 1, this.#at + 1].find((place) => this.#history[place] === url) ?? this.#at;
    }
    this.#history[this.#at] = url;
    const canGoForward = this.#at < this.#history.length - 1;
    this.#tell({ type: "navigated", url, title, canGoBack: this.#at > 0, canGoForward });
  }
}
