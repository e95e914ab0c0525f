/*
 * Carries out what a page asks of its embedded frames, such as loading an address or going back.
 * The first command for a number looks up the page's element, asks the browser for the frame
 * behind it and keeps an `EmbeddedPage`; later commands reuse that. The object is given its
 * `ForeignFrame` at adoption if there is one already, and again whenever one appears under its
 * frame id.
 */
import { HOST_LINK } from "../in-page/document-script.ts";
import type { EmbedCommand } from "../in-page/embed.ts";
import type { EmbeddedPageEvent } from "../port.ts";
import type { LiveDocument } from "./documents.ts";
import { EmbeddedPage } from "./embedded-page.ts";
import type { ForeignFrames } from "./foreign-frame.ts";
import type { Session } from "./pipe.ts";

/** The frames in which a page shows other sites, by the numbers that the page gives them. */
export class EmbeddedPages {
  readonly #session: Session;
  readonly #frames: ForeignFrames;
  /**
   * Holds promises, not finished pages, so that a second command arriving while the lookup still
   * runs joins it instead of adopting the frame twice.
   */
  readonly #pages = new Map<number, Promise<EmbeddedPage>>();

  constructor(session: Session, frames: ForeignFrames) {
    this.#session = session;
    this.#frames = frames;
    frames.onAppeared(async (frameId, frame) => {
      // Waits for adoptions under way, since a page's `frameId` is known only once they settle.
      for (const page of await Promise.all(this.#pages.values())) {
        if (page.frameId === frameId) page.follow(frame);
      }
    });
    // The next document starts to count anew.
    session.on("Runtime.executionContextsCleared", () => this.#pages.clear());
  }

  async receive(
    document: LiveDocument,
    [id, command, url]: [id: number, command: EmbedCommand, url: string],
    tell: (id: number, event: EmbeddedPageEvent) => void,
  ): Promise<void> {
    if (command === "forget") {
      this.#pages.delete(id);
      return;
    }
    const adopted = this.#pages.get(id) ?? this.#adopt(document, id, (event) => tell(id, event));
    this.#pages.set(id, adopted);
    const page = await adopted;
    if (command === "load") await page.load(url);
    else if (command === "reload") await page.reload();
    else await page.go(command === "back" ? -1 : 1);
  }

  async #adopt(document: LiveDocument, id: number, tell: (event: EmbeddedPageEvent) => void) {
    const { result } = await this.#session.send("Runtime.callFunctionOn", {
      functionDeclaration: `function (id) { return ${HOST_LINK}.elements.get(id); }`,
      arguments: [{ value: id }],
      uniqueContextId: document.uniqueId,
    });
    const { node } = await this.#session.send("DOM.describeNode", { objectId: result.objectId });
    if (!node.frameId) throw new Error("Only a frame that is in the page can show another site");
    const page = new EmbeddedPage(node.frameId, this.#session, tell);
    // The frame may have appeared before the page adopted it, and its announcement is not
    // repeated.
    const frame = this.#frames.in(node.frameId);
    if (frame) page.follow(frame);
    return page;
  }
}
