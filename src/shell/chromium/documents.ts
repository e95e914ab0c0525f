import { setTimeout as sleep } from "node:timers/promises";
import type { Session } from "./pipe.ts";

const SETTLE_LIMIT_MS = 500;

/** A document that lives in a page now, as seen by the scripts that run in it. */
export interface LiveDocument {
  frameId: string;
  origin: string;
  /** Names this document and no later one, unlike the browser's short numbers, which start anew with each process. */
  uniqueId: string;
  isFocused: boolean;
}

/** Which documents live in a page: the only trustworthy answer to who is calling. */
export class LiveDocuments {
  readonly #session: Session;
  readonly #documents = new Map<number, LiveDocument>();

  /** Of each document it knows the scripts that run in this world; without one, the document's own. */
  constructor(session: Session, world?: string) {
    this.#session = session;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      const { isDefault, frameId } = context.auxData as { isDefault: boolean; frameId: string };
      const { id, name, origin, uniqueId } = context;
      if (world ? name !== world : !isDefault) return;
      this.#documents.set(id, { frameId, origin, uniqueId, isFocused: false });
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

  /**
   * Settles when all documents are known that have asked for anything by now. Requests come from another process of the
   * browser, and may overtake the news of who makes them.
   */
  async settled(): Promise<void> {
    const limit = new AbortController();
    await Promise.race([
      this.#session.send("Runtime.evaluate", { expression: "0" }),
      // The page may stand still until it has what it asked for.
      sleep(SETTLE_LIMIT_MS, undefined, { signal: limit.signal }).catch(() => undefined),
    ]);
    limit.abort();
  }

  get isFocused(): boolean {
    return this.#documents.values().some((document) => document.isFocused);
  }
}
