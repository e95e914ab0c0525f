/*
 * Follows the iframe targets that the browser attaches below a page, at any depth. `ForeignFrames`
 * listens on the page's session, wraps each new iframe in a `ForeignFrame`, announces it and
 * listens on its session in turn; other targets are merely let run. A `ForeignFrame` installs its
 * scripts while the target waits, then receives their reports as binding calls: places and loads
 * go out as signals, focus is kept on the document, and wishes for windows or navigation go to
 * `Navigation` as refused.
 */
import type { Protocol } from "devtools-protocol";
import { foreignGuardScript, GUARD_WORLD, HOST_LINK, WINDOWS_SCRIPT } from "../in-page/document-script.ts";
import type { GuardReport } from "../in-page/guard.ts";
import type { LoadReport, PlaceReport } from "../in-page/report-place.ts";
import { Signal } from "../signal.ts";
import type { Target } from "./browser.ts";
import type { ColorScheme } from "./color-scheme.ts";
import { repeatBlockedCookies } from "./cookies.ts";
import { LiveDocuments } from "./documents.ts";
import type { Navigation } from "./navigation.ts";
import type { Session } from "./pipe.ts";

export interface FrameSurroundings {
  readonly inDevelopment: boolean;
  readonly navigation: Navigation;
  readonly colorScheme: ColorScheme;
}

/** A frame inside a page that shows documents from elsewhere. They never reach the host, and open no windows. */
export class ForeignFrame {
  readonly session: Session;
  readonly #place = new Signal<[PlaceReport]>();
  readonly onPlace = this.#place.listen;
  readonly #loaded = new Signal<[]>();
  readonly onLoaded = this.#loaded.listen;
  readonly #documents: LiveDocuments;
  readonly #around: FrameSurroundings;

  constructor(session: Session, around: FrameSurroundings) {
    this.session = session;
    this.#around = around;
    this.#documents = new LiveDocuments(session, GUARD_WORLD);
    session.on("Runtime.bindingCalled", (call) => this.#hear(call));
  }

  /** Sets up all that must be there before the first document, then lets the frame run. */
  async prepare(): Promise<void> {
    const { session } = this;
    // `session.send` writes at once, so its commands go out in this order without waiting for
    // answers in between. The one that lets the frame run stands last, so that the scripts and the
    // binding are there before it.
    await Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      repeatBlockedCookies(session),
      session.send("Runtime.addBinding", { name: HOST_LINK, executionContextName: GUARD_WORLD }),
      // Errors, and documents that their page holds itself, are there before the browser tells of the frame.
      session.send("Page.addScriptToEvaluateOnNewDocument", {
        source: foreignGuardScript(this.#around.inDevelopment),
        worldName: GUARD_WORLD,
        runImmediately: true,
      }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: WINDOWS_SCRIPT, runImmediately: true }),
      session.send("Target.setAutoAttach", { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      this.#around.colorScheme.applyTo(session),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]);
  }

  get isFocused(): boolean {
    return this.#documents.isFocused;
  }

  #hear({ executionContextId, payload }: Protocol.Runtime.BindingCalledEvent): void {
    // May be undefined; only the focus report needs it, and the others are passed on regardless.
    const document = this.#documents.calling(executionContextId);
    const report: GuardReport | PlaceReport | LoadReport = JSON.parse(payload);
    if (report.guard === "place") this.#place.emit(report);
    else if (report.guard === "loaded") this.#loaded.emit();
    else if (report.guard === "focus" && document) document.isFocused = report.isFocused;
    else if (report.guard === "window-open") this.#around.navigation.windowRefused(report.url);
    else if (report.guard === "navigate") this.#around.navigation.refused(report.url);
  }
}

/** All foreign frames of a page, also those inside others. */
export class ForeignFrames {
  readonly #around: FrameSurroundings;
  /**
   * Keyed by target id, which for an iframe target is also its frame id; `in` relies on that.
   */
  readonly #frames = new Map<string, ForeignFrame>();
  readonly #appeared = new Signal<[frameId: string, frame: ForeignFrame]>();
  readonly onAppeared = this.#appeared.listen;

  constructor(page: Target, around: FrameSurroundings) {
    this.#around = around;
    this.#watch(page);
  }

  in(frameId: string): ForeignFrame | undefined {
    return this.#frames.get(frameId);
  }

  get isFocused(): boolean {
    return this.#frames.values().some((frame) => frame.isFocused);
  }

  #watch({ session, pipe }: Target): void {
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo: info }) => {
      const child: Target = { session: pipe.session(sessionId), info, pipe };
      // Targets attach paused, so even one that is of no interest here must be told to run, or it
      // would go on waiting.
      const running = info.type === "iframe" ? this.#welcome(child) : letRun(child.session);
      running.catch(() => {
        // It has gone again.
      });
    });
  }

  async #welcome(target: Target): Promise<void> {
    const { session, info } = target;
    const frame = new ForeignFrame(session, this.#around);
    // Entered before the announcement, so that a listener that calls `in` finds it.
    this.#frames.set(info.targetId, frame);
    session.ended.then(() => {
      // A frame can get a new session under the same id before the old one ends; the late end must
      // then leave the new entry alone.
      if (this.#frames.get(info.targetId) === frame) this.#frames.delete(info.targetId);
    });
    // `prepare` switches on auto-attach for this frame, and frames inside it are announced on its
    // own session, so the listener has to be there first.
    this.#watch(target);
    this.#appeared.emit(info.targetId, frame);
    await frame.prepare();
  }
}

async function letRun(worker: Session): Promise<void> {
  await worker.send("Runtime.runIfWaitingForDebugger");
}
