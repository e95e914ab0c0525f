/** Writes down what was built, so that the program can tell before each start whether it still is that. */
import { statSync } from "node:fs";
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { hashFiles } from "#main/integrity/hash-files.ts";
import { createIntegrityManifest, type IntegrityScope } from "#main/integrity/manifest.ts";
import { collectScopePaths } from "#main/integrity/scope-files.ts";

/** Nothing else vouches for programs here, so every file counts. */
const SCOPES: IntegrityScope[] = ["server", "runtime-deps", "native"].map((path) => ({
  path,
  filter: "all",
}));

export async function writeIntegrityManifest(resources: string, manifest: string): Promise<void> {
  const paths = (await Promise.all(SCOPES.map((scope) => collectScopePaths(resources, scope)))).flat();
  const sizeOf = (path: string) => statSync(join(resources, path)).size;
  const biggestFirst = paths
    .map((path) => ({ path, size: sizeOf(path) }))
    .sort((a, b) => b.size - a.size)
    .map(({ path }) => path);
  const hashed = await hashFiles(biggestFirst.map((path) => join(resources, path)));
  const content = createIntegrityManifest({
    targetPlatform: process.platform as "linux",
    nativeTrust: "hash",
    scopes: SCOPES,
    entries: hashed.map(({ index, size, sha256 }) => ({ path: biggestFirst[index] ?? "", size, sha256 })),
  });
  await mkdir(dirname(manifest), { recursive: true });
  await writeFile(manifest, `${JSON.stringify(content)}\n`);
}
