/**
 * Copies script packages out of the source tree so that they run on their own. Each dependency goes as far out as its
 * version allows, so that packages share what they have in common.
 */
import { cpSync, mkdirSync, rmSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";
import {
  type PackageManifest,
  packageDir,
  type Resolver,
  readManifest,
  rootRequire,
  runtimeDependencyNames,
} from "./package-manifest.ts";

const DEPENDENCY_FOLDER = "node_modules";

export interface CopyOptions {
  /** Packages that are never copied, nor what only they need. */
  exclude?: string[];
  /** Leaves out what only people who read the source need. */
  stripSourceArtifacts?: boolean;
}

export interface CopyRequest {
  packageName: string;
  destDir: string;
  options?: CopyOptions;
}

interface PlacementItem {
  packageName: string;
  /** Finds packages as the one does that asked for this. */
  parentRequire: Resolver;
  /** The dependency folders where it may go, outermost first. */
  chain: string[];
  optional: boolean;
  stripSourceArtifacts: boolean;
}

/** For each dependency folder, the source of the package that a name leads to from there. */
type PlacementTable = Map<string, Map<string, string>>;

export function copyPackageWithRuntimeDependencies(
  packageName: string,
  destDir: string,
  resolver: Resolver = rootRequire,
  options: CopyOptions = {},
): void {
  copyPackagesWithSharedDependencies([{ packageName, destDir, options }], resolver);
}

export function copyPackagesWithSharedDependencies(
  requests: CopyRequest[],
  resolver: Resolver = rootRequire,
  sharedFolder?: string,
): void {
  const excluded = new Set(requests.flatMap((request) => request.options?.exclude ?? []));
  // What is shared must suit everyone.
  const strip = requests.length > 0 && requests.every((request) => request.options?.stripSourceArtifacts);
  const queue: PlacementItem[] = [];
  for (const { packageName, destDir } of requests) {
    const source = packageDir(packageName, resolver);
    copyPackageWithoutNodeModules(source, destDir, { stripSourceArtifacts: strip });
    const own = join(destDir, DEPENDENCY_FOLDER);
    enqueueDependencies(source, sharedFolder ? [sharedFolder, own] : [own], queue, excluded, strip);
  }
  runPlacementQueue(queue, new Map(), excluded);
}

export function copyPackageWithoutNodeModules(
  source: string,
  destination: string,
  { stripSourceArtifacts = false }: CopyOptions = {},
): void {
  const nested = join(source, DEPENDENCY_FOLDER);
  rmSync(destination, { recursive: true, force: true });
  mkdirSync(dirname(destination), { recursive: true });
  cpSync(source, destination, {
    recursive: true,
    dereference: true,
    filter: (path) => path !== nested && !(stripSourceArtifacts && isSourceArtifact(path)),
  });
}

const SOURCE_ENDING = /\.(map|tsx|[cm]?ts)$/;
const DECLARATION_ENDING = /\.d\.[cm]?ts$/;

function isSourceArtifact(path: string): boolean {
  return SOURCE_ENDING.test(path) && !DECLARATION_ENDING.test(path);
}

function enqueueDependencies(
  source: string,
  chain: string[],
  queue: PlacementItem[],
  excluded: Set<string>,
  stripSourceArtifacts: boolean,
): void {
  const manifestPath = join(source, "package.json");
  const manifest: PackageManifest = readManifest(manifestPath);
  const parentRequire = createRequire(manifestPath);
  for (const packageName of runtimeDependencyNames(manifest)) {
    if (excluded.has(packageName)) continue;
    const optional = Object.hasOwn(manifest.optionalDependencies ?? {}, packageName);
    queue.push({ packageName, parentRequire, chain, optional, stripSourceArtifacts });
  }
}

/** Breadth first, so that what is needed directly gets the outer places. */
function runPlacementQueue(queue: PlacementItem[], table: PlacementTable, excluded: Set<string>): void {
  for (let item = queue.shift(); item; item = queue.shift()) {
    const source = sourceOf(item);
    const place = source && freePlace(item, source, table);
    if (!source || !place) continue;
    const copy = join(place, item.packageName);
    const { stripSourceArtifacts, chain } = item;
    copyPackageWithoutNodeModules(source, copy, { stripSourceArtifacts });
    const inner = [...chain.slice(0, chain.indexOf(place) + 1), join(copy, DEPENDENCY_FOLDER)];
    enqueueDependencies(source, inner, queue, excluded, stripSourceArtifacts);
  }
}

/** None for an optional package that isn't installed here, such as another platform's. */
function sourceOf({ packageName, parentRequire, optional }: PlacementItem): string | undefined {
  try {
    return packageDir(packageName, parentRequire);
  } catch (error) {
    if (optional) return undefined;
    throw error;
  }
}

/** The outermost folder from which the package can be reached; none when this very package already is. */
function freePlace(
  { packageName, chain }: PlacementItem,
  source: string,
  table: PlacementTable,
): string | undefined {
  const levels = chain.map((folder) => levelOf(table, folder));
  const nearest = levels.findLastIndex((level) => level.has(packageName));
  const provided = levels[nearest]?.get(packageName) === source;
  const place = chain[nearest + 1];
  if (!provided && !place) throw new Error(`Cannot place ${packageName}: no free node_modules level`);
  // The folders further in now lead here; another version among them would be found first.
  for (const level of levels.slice(nearest + 1)) level.set(packageName, source);
  return provided ? undefined : place;
}

function levelOf(table: PlacementTable, folder: string): Map<string, string> {
  const level = table.get(folder) ?? new Map<string, string>();
  table.set(folder, level);
  return level;
}
