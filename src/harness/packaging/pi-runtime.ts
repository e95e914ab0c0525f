/** Lays out Pi, its adapter and its extensions as the built program finds them. */
import { readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { AgentBinary, BundleScript } from "#harness-contract/agents.ts";
import { PI_ACP_SOURCE, PI_EXTENSIONS, PI_PACKAGE, PI_RUNTIME_PACKAGES } from "../pi-parts.ts";
import { packageDir, readManifest, rootRequire, runtimeDependencyNames } from "./package-manifest.ts";
import { copyPackagesWithSharedDependencies } from "./package-placement.ts";

export const DEPS_PI_DIR = "pi";
export const DEPS_PI_ACP_DIR = "pi-acp";
export const DEPS_EXTENSIONS_DIR = "pi-extensions";

const DEPS_SHARED_NODE_MODULES = "node_modules";
const EXT_BUNDLE_FILE = "orvek-extension.mjs";
/** Pi ships itself in one piece, and this is all that the piece leaves out. */
const PI_OUTSIDE_PACKAGES = ["@silvia-odwyer/photon-node", "jiti", "quickjs-wasi"];

export const preparePi: NonNullable<AgentBinary["prepareExtras"]> = async (
  destination,
  { bundle, stripSourceArtifacts },
) => {
  // Clears and refills only Pi's own folder and the folder of each package it places; the adapter
  // and the extensions go beside them.
  placePi(destination, stripSourceArtifacts);
  const adapter = join(destination, DEPS_PI_ACP_DIR);
  await bundle({
    entry: rootRequire.resolve(PI_ACP_SOURCE),
    outfile: join(adapter, "dist", "index.js"),
  });
  // Comes after the bundle because writeManifest makes no folder of its own. The type makes Node
  // read dist/index.js as an ES module in spite of its plain ending.
  writeManifest(adapter, { name: "orvek-pi-acp", type: "module" });
  for (const { source, folder } of PI_EXTENSIONS) {
    await placeExtension(source, join(destination, DEPS_EXTENSIONS_DIR, folder), bundle);
  }
};

function placePi(destination: string, stripSourceArtifacts: boolean | undefined): void {
  const folder = join(destination, DEPS_PI_DIR);
  const manifest = readManifest(join(packageDir(PI_PACKAGE), "package.json"));
  // If Pi declares a and jiti, the exclusion becomes [a] and jiti is copied with what it needs. An
  // exclusion holds at every depth, so a would be left out even where jiti asks for it.
  const exclude = runtimeDependencyNames(manifest).filter((name) => !PI_OUTSIDE_PACKAGES.includes(name));
  copyPackagesWithSharedDependencies(
    [{ packageName: PI_PACKAGE, destDir: folder, options: { exclude, stripSourceArtifacts } }],
    undefined,
    join(destination, DEPS_SHARED_NODE_MODULES),
  );
  // Has to follow the copy, which empties the folder first. The path is relative to dist, so the
  // usual entry now loads dist/bundle/cli.js.
  writeFileSync(join(folder, "dist", "cli.js"), 'import "./bundle/cli.js";\n');
}

async function placeExtension(source: string, destination: string, bundle: BundleScript): Promise<void> {
  const manifestPath = rootRequire.resolve(`${source}/package.json`);
  // External packages stay imports in the bundle and must be found at run time.
  await bundle({
    entry: join(dirname(manifestPath), "index.ts"),
    outfile: join(destination, EXT_BUNDLE_FILE),
    external: PI_RUNTIME_PACKAGES,
  });
  // Read as plain JSON rather than with readManifest, whose type doesn't know the pi field.
  const manifest = JSON.parse(readFileSync(manifestPath, "utf8"));
  // All fields of the source manifest stay except the list of extensions, which has to name the
  // bundle because index.ts isn't copied along.
  writeManifest(destination, {
    ...manifest,
    pi: { ...manifest.pi, extensions: [`./${EXT_BUNDLE_FILE}`] },
  });
}

function writeManifest(folder: string, manifest: object): void {
  writeFileSync(join(folder, "package.json"), `${JSON.stringify(manifest, null, 2)}\n`);
}
