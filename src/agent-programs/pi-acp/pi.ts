import { existsSync } from "node:fs";
import { enableCompileCache } from "node:module";
import { dirname, join } from "node:path";
import { pathToFileURL } from "node:url";

export type Pi = typeof import("@earendil-works/pi-coding-agent");

let loading: Promise<Pi> | undefined;

/** Pi as it is installed for this program. It takes half a second, so whoever will need it soon may call this early. */
export function loadPi(): Promise<Pi> {
  loading ??= load();
  return loading;
}

function load(): Promise<Pi> {
  const entry = process.env.ORVEK_PI_CLI_ENTRY;
  if (!entry) throw new Error("ORVEK_PI_CLI_ENTRY has to name Pi's program.");
  enableCompileCache();
  // Pi also comes in one piece, which loads in half the time.
  const inOnePiece = join(dirname(entry), "bundle", "index.js");
  const library = existsSync(inOnePiece) ? inOnePiece : join(dirname(entry), "index.js");
  return import(pathToFileURL(library).href);
}
