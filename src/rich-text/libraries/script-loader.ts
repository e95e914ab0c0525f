/**
 * Puts script elements into a document's head, shares one element among those who ask for the same
 * address, and repeats a list that fails. loadList finds or creates the bookkeeping of its
 * document, which holds a record per address with the callbacks still waiting. A load or error
 * event settles the record and calls them. A retry asks for the whole list again, but addresses
 * that have already loaded answer at once from their records.
 */
export interface ScriptItem {
  src: string;
  async?: boolean;
  defer?: boolean;
}

type Outcome = (error?: Error) => void;

/** The scripts of one document: each address is fetched once, however many ask for it. */
interface DocumentScripts {
  loadScripts(items: ScriptItem[], success: () => void, failure: (error: Error) => void): void;
  deleteScripts(): void;
}

function createDocumentScripts(doc: Document): DocumentScripts {
  const records = new Map<string, { element: HTMLScriptElement; isDone: boolean; waiting: Outcome[] }>();

  function request({ src, async = false, defer = false }: ScriptItem, outcome: Outcome): void {
    // The first request for an address settles its async and defer; later ones only join its
    // record.
    const known = records.get(src);
    if (known) {
      if (known.isDone) outcome();
      else known.waiting.push(outcome);
      return;
    }
    const element = doc.createElement("script");
    const record = { element, isDone: false, waiting: [outcome] };
    records.set(src, record);
    const end = (error?: Error) => {
      record.isDone = true;
      if (error) {
        // Whoever asks next tries anew.
        records.delete(src);
        element.remove();
      }
      for (const each of record.waiting.splice(0)) each(error);
    };
    element.addEventListener("load", () => end(), { once: true });
    element.addEventListener("error", () => end(new Error(`${src} can't be loaded`)), { once: true });
    // An inserted script runs as soon as it arrives unless async is false, so the explicit false
    // keeps scripts in the order of their insertion.
    Object.assign(element, { id: `zel-${crypto.randomUUID()}`, referrerPolicy: "origin", async, defer, src });
    doc.head.append(element);
  }

  return {
    loadScripts(items, success, failure) {
      if (items.length === 0) failure(new Error("At least one script must be provided"));
      // Counted before the first request, since a script that is already there answers during the
      // call: of three items with one loaded it goes from 3 to 2 and can't reach zero early.
      let missing = items.length;
      let hasFailed = false;
      for (const item of items) {
        request(item, (error) => {
          if (hasFailed) return;
          if (error) {
            hasFailed = true;
            failure(error);
          } else if (--missing === 0) success();
        });
      }
    },
    deleteScripts() {
      for (const { element } of records.values()) element.remove();
      records.clear();
    },
  };
}

export interface ScriptList {
  doc?: Document;
  items: ScriptItem[];
  delay?: number;
  success?: () => void;
  failure?: (error: Error) => void;
  retries?: number;
  retryDelay?: number;
}

const documents = new Map<Document, DocumentScripts>();

/** Shared by the whole page. */
export const ScriptLoader = {
  loadList({
    doc = document,
    items,
    delay = 0,
    success = () => {},
    failure = console.error,
    retries = 2,
    retryDelay = 1000,
  }: ScriptList): void {
    let scripts = documents.get(doc);
    if (!scripts) {
      scripts = createDocumentScripts(doc);
      documents.set(doc, scripts);
    }
    const { loadScripts } = scripts;
    const attempt = (number: number) =>
      loadScripts(items, success, (cause) => {
        // With retries at 2, attempts 1 and 2 each schedule another after retryDelay, and a
        // failure of attempt 3 is the one reported.
        if (number <= retries) {
          setTimeout(attempt, retryDelay, number + 1);
          return;
        }
        const src = items[0]?.src ?? "unknown";
        const tries = `${number - 1}/${retries} attempts`;
        failure(new Error(`Failed to load script "${src}" after ${tries}: ${cause}`, { cause }));
      });
    if (delay > 0) setTimeout(attempt, delay, 1);
    else attempt(1);
  },
  reinitialize(): void {
    for (const scripts of documents.values()) scripts.deleteScripts();
    documents.clear();
  },
};
