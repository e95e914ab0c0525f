import type { Protocol } from "devtools-protocol";
import type { HostMessage, PageCall } from "../in-page/connect.ts";
import { documentScript, HOST_LINK } from "../in-page/document-script.ts";
import { EMBED_CHANNEL } from "../in-page/embed.ts";
import type { GuardReport } from "../in-page/guard.ts";
import type { WindowOptions } from "../port.ts";
import type { Target } from "./browser.ts";
import type { ColorScheme } from "./color-scheme.ts";
import { colorChannels } from "./command.ts";
import { watchConsole } from "./console-messages.ts";
import { type LiveDocument, LiveDocuments } from "./documents.ts";
import { EmbeddedPages } from "./embedded-pages.ts";
import { ForeignFrames } from "./foreign-frame.ts";
import { interceptRequests, type LoadingRules } from "./interception.ts";
import type { Navigation } from "./navigation.ts";
import { networkErrorCode, networkErrorText } from "./network-errors.ts";
import { PageGoneError } from "./pipe.ts";
import { watchResponsiveness } from "./responsiveness.ts";
import type { Schemes } from "./schemes.ts";
import type { WindowEvents } from "./window-events.ts";

/** What a page has of its window. */
export interface PageOwner {
  readonly options: WindowOptions;
  readonly events: WindowEvents;
  readonly around: {
    readonly product: string;
    readonly inDevelopment: boolean;
    readonly schemes: Schemes;
    readonly navigation: Navigation;
    readonly colorScheme: ColorScheme;
  };
  /** Hears the page's own calls; those of any other document never get here. */
  receive(call: PageCall): Promise<HostMessage | undefined>;
}

/** The page in a window, for as long as the browser that shows it lives. */
export class Page implements LoadingRules {
  readonly target: Target;
  /** The browser that showed it has died. */
  isGone = false;

  readonly #owner: PageOwner;
  readonly #documents: LiveDocuments;
  readonly #foreignFrames: ForeignFrames;
  readonly #embeddedPages: EmbeddedPages;
  /** The only origin whose top page reaches the host: that of the address which the host loaded. */
  #origin = "";
  /** What the host last asked for. */
  #requested = "";
  #shown = "";
  #scriptId: string | undefined;
  #hangs = false;
  #showsError = false;
  #hasLoaded = false;

  constructor(target: Target, owner: PageOwner) {
    this.target = target;
    this.#owner = owner;
    this.#documents = new LiveDocuments(target.session);
    this.#foreignFrames = new ForeignFrames(target, owner.around);
    this.#embeddedPages = new EmbeddedPages(target.session, this.#foreignFrames);
    this.#listen();
  }

  /** Where the page is, or is about to be, as the browser calls it. */
  get url(): string {
    return this.#isBlank ? this.#requested : this.#shown;
  }

  /** Sets up all that must be there before the first document, then lets the page run. */
  async prepare(): Promise<void> {
    const { session } = this.target;
    const { options, around } = this.#owner;
    const [r = 0, g = 0, b = 0] = colorChannels(options.backgroundColor);
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: HOST_LINK }),
      session.send("Emulation.setDefaultBackgroundColorOverride", { color: { r, g, b, a: 1 } }),
      this.#nameProgram(),
      session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      around.colorScheme.applyTo(session),
      watchConsole(session, (message) => {
        this.#owner.events.consoleMessage.emit({
          ...message,
          sourceId: around.schemes.programUrl(message.sourceId),
        });
      }),
      interceptRequests(session, around.schemes, this),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]);
  }

  /** Shows one of the browser's addresses, and gives its origin the way to the host. */
  async load(url: string): Promise<void> {
    await this.#trust(new URL(url).origin);
    await this.#navigate(url);
  }

  async reload(): Promise<void> {
    const { session } = this.target;
    // A hanging page never gets to its end by itself, and a reload waits for that.
    if (this.#hangs) await session.send("Runtime.terminateExecution");
    await session.send("Page.reload");
  }

  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.target.session.send("Runtime.evaluate", {
      expression,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    });
    if (!exceptionDetails) return result.value;
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }

  get isFocused(): boolean {
    return this.#documents.isFocused || this.#foreignFrames.isFocused;
  }

  send(message: HostMessage): void {
    const document = this.#documents.inFrame(this.target.info.targetId);
    if (document && this.#mayCall(document)) this.#tell(document, message);
  }

  mayShow(frameId: string, url: string): boolean {
    const isTop = frameId === this.target.info.targetId;
    return !isTop || url === this.#requested || this.#owner.around.navigation.allows(url);
  }

  async isTrusted(frameId: string): Promise<boolean> {
    await this.#documents.settled();
    return this.#documents.inFrame(frameId)?.origin === this.#origin;
  }

  onDocumentFailed(frameId: string, url: string, reason: string): void {
    const errorDescription = networkErrorText(reason);
    this.#owner.events.loadFailed.emit({
      errorCode: networkErrorCode(errorDescription),
      errorDescription,
      validatedURL: this.#owner.around.schemes.programUrl(url),
      isMainFrame: frameId === this.target.info.targetId,
    });
  }

  #listen(): void {
    const { session, pipe, info } = this.target;
    const { events } = this.#owner;
    session.on("Runtime.bindingCalled", (call) => {
      this.#hear(call).catch((error) => {
        if (!(error instanceof PageGoneError)) console.error("A page's message was not followed:", error);
      });
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== info.targetId) return;
      this.#shown = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? "");
      this.#showsError = frame.unreachableUrl !== undefined;
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === info.targetId) this.#shown = url;
    });
    session.on("Page.loadEventFired", () => {
      if (this.#isBlank || this.#showsError) return;
      // The blank page is no place to go back to.
      if (!this.#hasLoaded) session.send("Page.resetNavigationHistory").catch(() => undefined);
      this.#hasLoaded = true;
      events.loadFinished.emit();
    });
    const endWatch = pipe.browser.on("Target.targetCrashed", ({ targetId, status, errorCode }) => {
      if (targetId === info.targetId) events.pageGone.emit({ reason: status, exitCode: errorCode });
    });
    session.ended.then((how) => {
      endWatch();
      this.isGone = how === "browser gone";
    });
    watchResponsiveness(this.target, (responsive) => {
      this.#hangs = !responsive;
      (responsive ? events.responsive : events.unresponsive).emit();
    });
  }

  /** Before anything has been loaded, a window shows the blank page that it was opened with. */
  get #isBlank(): boolean {
    return this.#shown === "" || this.#shown.startsWith("file:");
  }

  async #navigate(url: string): Promise<void> {
    this.#requested = url;
    await this.target.session.send("Page.navigate", { url });
  }

  /** Pages know by the browser's name in which program they run. */
  async #nameProgram(): Promise<void> {
    const { userAgent } = await this.target.pipe.browser.send("Browser.getVersion");
    await this.target.session.send("Emulation.setUserAgentOverride", {
      userAgent: `${userAgent} ${this.#owner.around.product}`,
    });
  }

  /** Gives the way to the host to the top page at this origin, and to no other. */
  async #trust(origin: string): Promise<void> {
    if (origin === this.#origin) return;
    const { session } = this.target;
    this.#origin = origin;
    if (this.#scriptId) {
      await session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: this.#scriptId });
    }
    const { options, around } = this.#owner;
    const { preload, pageArguments } = options;
    const { inDevelopment } = around;
    const source = documentScript({ origin, preload, pageArguments, inDevelopment });
    const script = await session.send("Page.addScriptToEvaluateOnNewDocument", { source });
    this.#scriptId = script.identifier;
  }

  #mayCall(document: LiveDocument): boolean {
    return document.frameId === this.target.info.targetId && document.origin === this.#origin;
  }

  async #hear({ executionContextId, payload }: Protocol.Runtime.BindingCalledEvent): Promise<void> {
    const document = this.#documents.calling(executionContextId);
    if (!document) return;
    const { navigation, schemes } = this.#owner.around;
    const message: GuardReport | PageCall = JSON.parse(payload);
    if (!("guard" in message)) {
      if (this.#mayCall(document)) await this.#answer(document, message);
    } else if (message.guard === "focus") {
      document.isFocused = message.isFocused;
    } else if (message.guard === "window-open") {
      navigation.windowRefused(message.url);
    } else if (document.frameId !== this.target.info.targetId) {
      navigation.refused(message.url);
    } else if (navigation.allows(message.url)) {
      await this.#navigate(schemes.browserUrl(message.url));
    }
  }

  async #answer(document: LiveDocument, call: PageCall): Promise<void> {
    if (call.channel === EMBED_CHANNEL) {
      await this.#embeddedPages.receive(document, call.args as never, (...args) =>
        this.#tell(document, { channel: EMBED_CHANNEL, args }),
      );
      return;
    }
    const answer = await this.#owner.receive(call);
    if (answer) this.#tell(document, answer);
  }

  #tell(document: LiveDocument, message: HostMessage): void {
    this.target.session
      .send("Runtime.callFunctionOn", {
        // As one text, since the browser takes ten times as long to build a large answer member by member.
        functionDeclaration: `function (message) { ${HOST_LINK}(JSON.parse(message)); }`,
        arguments: [{ value: JSON.stringify(message) }],
        uniqueContextId: document.uniqueId,
        silent: true,
      })
      .catch(() => {
        // That document is gone; the one that took its place never asked.
      });
  }
}
