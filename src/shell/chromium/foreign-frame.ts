import { foreignDocumentScript, HOST_LINK } from "../in-page/document-script.ts";
import type { GuardReport } from "../in-page/guard.ts";
import type { Target } from "./browser.ts";
import type { ColorScheme } from "./color-scheme.ts";
import { LiveDocuments } from "./documents.ts";
import type { Navigation } from "./navigation.ts";

/** A frame inside a page that shows a document from elsewhere. It never reaches the host, and opens no window. */
export class ForeignFrame {
  readonly #documents: LiveDocuments;

  constructor({ session }: Target, around: { navigation: Navigation; colorScheme: ColorScheme }) {
    const { navigation, colorScheme } = around;
    this.#documents = new LiveDocuments(session);
    session.on("Runtime.bindingCalled", ({ executionContextId, payload }) => {
      const document = this.#documents.calling(executionContextId);
      const report: GuardReport = JSON.parse(payload);
      if (report.guard === "focus" && document) document.focused = report.focused;
      else if (report.guard === "window-open") navigation.windowRefused(report.url);
      else if (report.guard === "navigate") navigation.refused(report.url);
    });
    Promise.all([
      session.send("Page.enable"),
      session.send("Runtime.enable"),
      session.send("Runtime.addBinding", { name: HOST_LINK }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: foreignDocumentScript() }),
      colorScheme.applyTo(session),
      session.send("Runtime.runIfWaitingForDebugger"),
    ]).catch(() => {
      // The frame has gone again.
    });
  }

  get focused(): boolean {
    return this.#documents.focused;
  }
}
