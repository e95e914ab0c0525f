import type { Session } from "./pipe.ts";

/** A document that lives in a page now, as seen by the scripts that run in it. */
export interface LiveDocument {
  frameId: string;
  origin: string;
  /** Names this document and no later one, unlike the browser's short numbers, which start anew with each process. */
  uniqueId: string;
  focused: boolean;
}

/** Which documents live in a page: the only trustworthy answer to who is calling. */
export class LiveDocuments {
  #documents = new Map<number, LiveDocument>();

  constructor(session: Session) {
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { isDefault, frameId } = context.auxData as { isDefault: boolean; frameId: string };
      if (!isDefault) return;
      const { id, origin, uniqueId } = context;
      this.#documents.set(id, { frameId, origin, uniqueId, focused: false });
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      this.#documents.delete(executionContextId);
    });
    session.on("Runtime.executionContextsCleared", () => this.#documents.clear());
    session.ended.then(() => this.#documents.clear());
  }

  /** The document in whose scripts a call was made; none for the browser's own scripts. */
  calling(executionContextId: number): LiveDocument | undefined {
    return this.#documents.get(executionContextId);
  }

  inFrame(frameId: string): LiveDocument | undefined {
    return this.#documents.values().find((document) => document.frameId === frameId);
  }

  get focused(): boolean {
    return this.#documents.values().some((document) => document.focused);
  }
}
