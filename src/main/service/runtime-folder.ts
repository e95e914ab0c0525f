import { existsSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";

const RUNTIME_LAYOUT_MANIFEST = "runtime-layout.json";
const SCHEMA_VERSION = 1;
/** All agents in one folder of their own, which an update can replace with one rename. */
const BUNDLE_LAYOUT = "single-bundle";
const BUNDLE_EXTENSION = ".bundle";

/** Where the agents' programs lie: in the runtime folder itself, or in the bundle that its layout file names. */
export function resolveRuntimePayloadDir(runtimeDepsDir: string): string {
  const payload = readPayloadName(join(runtimeDepsDir, RUNTIME_LAYOUT_MANIFEST));
  if (!payload?.endsWith(BUNDLE_EXTENSION) || basename(payload) !== payload) return runtimeDepsDir;
  const bundle = join(runtimeDepsDir, payload);
  return existsSync(bundle) ? bundle : runtimeDepsDir;
}

function readPayloadName(manifest: string): string | undefined {
  try {
    const { schemaVersion, layout, payload } = JSON.parse(readFileSync(manifest, "utf8"));
    const isKnown = schemaVersion === SCHEMA_VERSION && layout === BUNDLE_LAYOUT;
    return isKnown && typeof payload === "string" ? payload : undefined;
  } catch {
    // Usually there is none.
    return undefined;
  }
}
