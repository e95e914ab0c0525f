/*
 * Builds small package trees on disk, copies them with the functions under test, and runs the
 * copies to see which versions they find. install writes a tree in which each package, when
 * loaded, returns its version and the results of those it needs. Loading the top package therefore
 * gives the whole tree of versions as one value, which can be compared before and after the copy.
 * Source and copies lie in one temporary folder, made anew for each test and deleted after it.
 */
import { globSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import {
  copyPackagesWithSharedDependencies,
  copyPackageWithRuntimeDependencies,
} from "#harness/packaging/package-placement.ts";

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), "packaging-"));
});
afterEach(() => rmSync(root, { recursive: true }));

test("every package finds the versions that it found before", () => {
  // Three versions of text are in play. The tool's own parser gets 1, the parser inside reader
  // gets 2, and writer gets 3. A copy that flattened them into one folder would give some package
  // the wrong one.
  const source = install({
    tool: { needs: ["parser", "reader", "writer", "text"] },
    text: { version: 1 },
    parser: { version: 1, needs: ["text"] },
    reader: { needs: ["parser", "text"] },
    // Its parser wants a newer text, while the reader itself stays with the old one.
    "reader/node_modules/parser": { version: 2, needs: ["text"] },
    "reader/node_modules/parser/node_modules/text": { version: 2 },
    writer: { needs: ["text"] },
    "writer/node_modules/text": { version: 3 },
  });

  copyPackageWithRuntimeDependencies("tool", join(root, "copy"), source);

  expect(run(join(root, "copy"))).toEqual(source("tool"));
});

// cli and adapter both find text in the shared folder, one level above their own. Of colour,
// version 1 is shared and version 2 has to lie inside adapter, where Node looks first.
test("several programs share what they have in common and keep what they don't", () => {
  const source = install({
    cli: { needs: ["text", "colour"] },
    adapter: { needs: ["text", "colour"] },
    text: {},
    colour: { version: 1 },
    "adapter/node_modules/colour": { version: 2 },
  });
  const requests = ["cli", "adapter"].map((packageName) => ({
    packageName,
    destDir: join(root, packageName),
  }));

  copyPackagesWithSharedDependencies(requests, source, join(root, "node_modules"));

  expect(run(join(root, "adapter"))).toEqual(source("adapter"));
  expect(globSync("**/package.json", { cwd: root, exclude: ["source"] }).sort()).toEqual([
    "adapter/node_modules/colour/package.json",
    "adapter/package.json",
    "cli/package.json",
    "node_modules/colour/package.json",
    "node_modules/text/package.json",
  ]);
});

test("only what runs here is copied", () => {
  // The optional package is never installed, and that must not stop the copy. Leaving out heavy
  // also leaves out heavier, which nothing else needs. Of the extra files, the source and the map
  // go and the declarations stay.
  const source = install({
    tool: {
      needs: ["@scope/hidden", "heavy"],
      optional: ["other-platform"],
      files: ["a.ts", "a.d.ts", "a.js.map"],
    },
    "@scope/hidden": { hidesManifest: true },
    heavy: { needs: ["heavier"] },
    heavier: {},
  });

  copyPackageWithRuntimeDependencies("tool", join(root, "copy"), source, {
    exclude: ["heavy"],
    stripSourceArtifacts: true,
  });

  expect(globSync("**/*.*", { cwd: join(root, "copy") }).sort()).toEqual([
    "a.d.ts",
    "index.js",
    "node_modules/@scope/hidden/index.js",
    "node_modules/@scope/hidden/package.json",
    "package.json",
  ]);
});

test("a missing dependency stops the copy and is named", () => {
  const source = install({ tool: { needs: ["gone"] } });
  expect(() => copyPackageWithRuntimeDependencies("tool", join(root, "copy"), source)).toThrow(
    "Cannot resolve package.json for gone",
  );
});

interface MadePackage {
  version?: number;
  needs?: string[];
  optional?: string[];
  files?: string[];
  hidesManifest?: boolean;
}

/** Writes the packages, each of which tells its version and what it gets from those that it needs. */
function install(packages: Record<string, MadePackage>): NodeJS.Require {
  for (const [place, { version = 1, needs = [], optional = [], files = [], hidesManifest }] of Object.entries(
    packages,
  )) {
    const folder = join(root, "source", "node_modules", place);
    const listed = (names: string[]) => Object.fromEntries(names.map((name) => [name, "*"]));
    // The key is a place and not a name: "reader/node_modules/parser" gives "parser". With exports
    // set to the index alone, Node refuses to resolve the package.json of that package by name, so
    // the copy has to find it in another way.
    const manifest = {
      name: place.split("node_modules/").at(-1),
      ...(hidesManifest && { exports: "./index.js" }),
      dependencies: listed(needs),
      optionalDependencies: listed(optional),
    };
    // The index loads what is in needs as soon as it is loaded itself. Optional packages are
    // listed in the manifest but not loaded.
    const contents = {
      "package.json": JSON.stringify(manifest),
      "index.js": `module.exports = { version: ${version}, needs: ${JSON.stringify(needs)}.map((name) => require(name)) };`,
      ...Object.fromEntries(files.map((file) => [file, ""])),
    };
    for (const [file, content] of Object.entries(contents)) {
      mkdirSync(dirname(join(folder, file)), { recursive: true });
      writeFileSync(join(folder, file), content);
    }
  }
  // index.js needn't exist there; its path just tells require from which folder to start looking.
  return createRequire(join(root, "source", "index.js"));
}

/**
 * Loads the folder by its full path. Node caches modules by file, so a copy is really loaded and
 * isn't answered from the source.
 */
function run(folder: string): unknown {
  return createRequire(join(folder, "index.js"))(folder);
}
