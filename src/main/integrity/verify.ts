/*
 * Compares the resources on disk with the build's manifest and rejects at the first difference.
 * The manifest is read and parsed, its platform compared, then the set of files, then their sizes
 * and digests, and last the platform's own signatures. Which of these run depends on the
 * manifest's nativeTrust: "hash" ends after the digests, "codesign" skips the file set and
 * digests, and other values go through both. Steps report to the same timing sink, which has no
 * say in the outcome.
 */
import { readFile } from "node:fs/promises";
import { type TimingSink, timeStartupPhase } from "../log/startup-phase.ts";
import { type HashedFile, hashFiles, VERIFY_CONCURRENCY } from "./hash-files.ts";
import {
  type IntegrityEntry,
  type IntegrityManifest,
  parseIntegrityManifest,
  resolveManifestEntry,
} from "./manifest.ts";
import { verifyNativeTrust } from "./native-trust.ts";
import { collectScopePaths } from "./scope-files.ts";

/**
 * Holds for the slowest files and for the slowest folders alike.
 */
const SLOWEST_SHOWN = 10;

export interface IntegrityCheck {
  resourceRoot: string;
  manifestPath: string;
  appExecutable: string;
  onTiming: TimingSink;
  /**
   * Left out, these two fall back to the running platform and to verifyNativeTrust.
   */
  platform?: NodeJS.Platform;
  nativeTrustVerifier?: typeof verifyNativeTrust;
}

/** Fails with the first rule that doesn't hold, when what ships beside the host isn't what the build has made. */
export function verifyResourceIntegrity(check: IntegrityCheck): Promise<void> {
  // This phase encloses the inner ones, so a failure in one of them is told twice: first by the
  // step itself, then for the whole check.
  return timeStartupPhase(check.onTiming, "resources.integrity.verify", () => verify(check));
}

async function verify({
  resourceRoot,
  manifestPath,
  appExecutable,
  onTiming,
  platform = process.platform,
  nativeTrustVerifier = verifyNativeTrust,
}: IntegrityCheck): Promise<void> {
  const text = await timeStartupPhase(onTiming, "resources.integrity.manifestRead", () =>
    readFile(manifestPath, "utf8"),
  );
  const manifest = await timeStartupPhase(onTiming, "resources.integrity.manifestParse", () =>
    parseIntegrityManifest(text),
  );
  const { targetPlatform, nativeTrust, scopes, entries } = manifest;
  onTiming("resources.integrity.manifest", {
    nativeTrust,
    platform: targetPlatform,
    files: entries.length,
    bytes: entries.reduce((sum, { size }) => sum + size, 0),
    concurrency: VERIFY_CONCURRENCY,
  });
  // This comes before any scan, since the scan's native filter depends on the platform: with a
  // darwin manifest on linux, the wrong binaries would be left out and the error would speak of
  // the file set.
  if (targetPlatform !== platform) {
    throw new Error(`resource integrity platform mismatch: ${targetPlatform} != ${platform}`);
  }
  if (nativeTrust !== "codesign") {
    await verifyFileSet(resourceRoot, manifest, platform, onTiming);
    await verifyDigests(resourceRoot, manifest, onTiming);
  }
  if (nativeTrust === "hash") return;
  // An empty path fails too, but only where native trust is needed; in "hash" mode nobody asks for
  // it.
  if (!appExecutable) throw new Error("missing executable for native resource trust");
  // Scopes with this filter leave .exe, .dll and .node files out of the file set, so the verifier
  // is told whether there are such scopes.
  const verifyResources = scopes.some(({ filter }) => filter === "non-authenticode-signed");
  await timeStartupPhase(
    onTiming,
    "resources.integrity.nativeTrust",
    () => nativeTrustVerifier(nativeTrust, appExecutable, resourceRoot, verifyResources),
    { nativeTrust },
  );
}

async function verifyFileSet(
  resourceRoot: string,
  { scopes, entries }: IntegrityManifest,
  platform: NodeJS.Platform,
  onTiming: TimingSink,
): Promise<void> {
  const lists = scopes.map(async (scope) => {
    const { path, filter } = scope;
    const collect = () => collectScopePaths(resourceRoot, scope, platform);
    const files = await timeStartupPhase(onTiming, "resources.integrity.scan", collect, { path, filter });
    onTiming("resources.integrity.scope", { path, files: files.length });
    return files;
  });
  // Scopes are scanned side by side, and a file that two of them reach counts once.
  const present = new Set((await Promise.all(lists)).flat());
  // With distinct paths in the manifest, both tests together mean equal sets: 3 entries against 4
  // files fail by count, and 3 against 3 with one renamed fail by lookup.
  if (present.size !== entries.length || !entries.every(({ path }) => present.has(path))) {
    throw new Error("resource integrity file set mismatch");
  }
}

async function verifyDigests(
  resourceRoot: string,
  { entries }: IntegrityManifest,
  onTiming: TimingSink,
): Promise<void> {
  const files = entries.map(({ path }) => resolveManifestEntry(resourceRoot, path));
  const hashed = await timeStartupPhase(onTiming, "resources.integrity.hash", () =>
    hashFiles(files, (progress) => onTiming("resources.integrity.hash.progress", { ...progress }), entries),
  );
  // The index leads from a result back to its manifest entry, so the order of the results doesn't
  // matter. The path becomes the manifest's own, which is what the summary then shows.
  const measured = hashed.map((file) => {
    const entry = entries[file.index] as IntegrityEntry;
    return { ...file, path: entry.path, entry };
  });
  // Told before the comparison, so the timings are in the log even when a digest doesn't match.
  onTiming("resources.integrity.hash.summary", summarize(measured));
  for (const { entry, size, sha256 } of measured) {
    // The size goes first, so a file that is cut short is reported as such and not as a hash
    // mismatch.
    if (size !== entry.size) throw new Error(`resource integrity size mismatch: ${entry.path}`);
    if (sha256 !== entry.sha256) throw new Error(`resource integrity hash mismatch: ${entry.path}`);
  }
}

type MeasuredFile = HashedFile & { path: string };

/** Where the time went, for those who wait for it. */
function summarize(files: MeasuredFile[]) {
  const slowest = files
    .toSorted((a, b) => b.statMs + b.hashMs - a.statMs - a.hashMs)
    .slice(0, SLOWEST_SHOWN)
    .map(({ path, size, statMs, hashMs }) => ({ path, bytes: size, statMs, hashMs }));
  // The key is all before the last slash: "agents/bin/tool" counts for "agents/bin", and not for
  // "agents" as well.
  const folders = Map.groupBy(files, ({ path }) => path.slice(0, path.lastIndexOf("/")));
  const slowestDirectories = [...folders]
    .map(([path, inside]) => ({ path, files: inside.length, ...totals(inside) }))
    .sort((a, b) => b.statWorkMs + b.hashWorkMs - a.statWorkMs - a.hashWorkMs)
    .slice(0, SLOWEST_SHOWN);
  const { bytes: completedBytes, ...work } = totals(files);
  return { completedFiles: files.length, completedBytes, ...work, slowest, slowestDirectories };
}

/**
 * These are sums over files and not time elapsed: two files of 40 ms each make 80, even if they
 * were hashed at the same moment.
 */
function totals(files: MeasuredFile[]) {
  const sum = (of: (file: MeasuredFile) => number) => files.reduce((total, file) => total + of(file), 0);
  return {
    bytes: sum(({ size }) => size),
    statWorkMs: sum(({ statMs }) => statMs),
    hashWorkMs: sum(({ hashMs }) => hashMs),
  };
}
