/** What the build says about the files that ship beside the host. */
import { isAbsolute, join, posix, relative } from "node:path";

const SCHEMA_VERSION = 4;
const INTEGRITY_ALGORITHM = "sha256";
/**
 * Lower case only: the same digest in capitals is refused.
 */
const SHA256_HEX = /^[0-9a-f]{64}$/;

const TARGET_PLATFORMS = ["darwin", "linux", "win32"] as const;
const NATIVE_TRUSTS = ["hash", "codesign", "authenticode"] as const;
const SCOPE_FILTERS = ["all", "non-platform-native", "non-authenticode-signed"] as const;

/** What the system's own signatures vouch for, so that no digest has to. */
export type NativeTrust = (typeof NATIVE_TRUSTS)[number];

export interface IntegrityScope {
  /**
   * Relative, with forward slashes. It may name a folder or a single file.
   */
  path: string;
  /** Which files of the folder the manifest must list. */
  filter: (typeof SCOPE_FILTERS)[number];
}

export interface IntegrityEntry {
  path: string;
  size: number;
  sha256: string;
}

export interface IntegrityManifest {
  schemaVersion: typeof SCHEMA_VERSION;
  algorithm: typeof INTEGRITY_ALGORITHM;
  targetPlatform: (typeof TARGET_PLATFORMS)[number];
  nativeTrust: NativeTrust;
  scopes: IntegrityScope[];
  entries: IntegrityEntry[];
}

export function createIntegrityManifest(
  content: Omit<IntegrityManifest, "schemaVersion" | "algorithm">,
): IntegrityManifest {
  return { schemaVersion: SCHEMA_VERSION, algorithm: INTEGRITY_ALGORITHM, ...content };
}

/**
 * Checks the shape first, since the later steps rely on valid lists, then duplicates, then scopes.
 * Text that isn't JSON throws the parser's own error.
 */
export function parseIntegrityManifest(text: string): IntegrityManifest {
  const manifest: unknown = JSON.parse(text);
  if (!isManifest(manifest)) throw new Error("invalid resource integrity manifest");
  const { scopes, entries } = manifest;
  if (hasDuplicates(entries)) throw new Error("duplicate resource integrity path");
  if (hasDuplicates(scopes)) throw new Error("duplicate resource integrity scope");
  // Each entry must belong to exactly one scope. With the scopes "native" and "native/x", the
  // entry "native/x/a.node" matches two and is refused, as is "other/a", which matches none.
  const unscoped = entries.find(({ path }) => scopes.filter((scope) => isInScope(path, scope)).length !== 1);
  if (unscoped) throw new Error(`unscoped resource integrity path: ${unscoped.path}`);
  return manifest;
}

/** The absolute place of something that the manifest names. */
export function resolveManifestEntry(resourceRoot: string, path: string): string {
  // Checked here as well, because a caller may pass a path that never went through the parser.
  if (!isSafeRelativePath(path)) throw new Error(`unsafe resource integrity path: ${path}`);
  const place = join(resourceRoot, ...path.split("/"));
  const fromRoot = relative(resourceRoot, place);
  // Looks at the joined result, independently of the check on the text. On Windows, the relative
  // path between two drives is itself absolute, hence the second condition.
  if (fromRoot.startsWith("..") || isAbsolute(fromRoot)) {
    throw new Error(`resource integrity path escaped root: ${path}`);
  }
  return place;
}

function isManifest(value: unknown): value is IntegrityManifest {
  if (!isRecord(value)) return false;
  const { schemaVersion, algorithm, targetPlatform, nativeTrust, scopes, entries } = value;
  return (
    schemaVersion === SCHEMA_VERSION &&
    algorithm === INTEGRITY_ALGORITHM &&
    isOneOf(TARGET_PLATFORMS, targetPlatform) &&
    isOneOf(NATIVE_TRUSTS, nativeTrust) &&
    isListOf(scopes, ({ path, filter }) => isSafeRelativePath(path) && isOneOf(SCOPE_FILTERS, filter)) &&
    isListOf(
      entries,
      ({ path, size, sha256 }) =>
        isSafeRelativePath(path) &&
        Number.isSafeInteger(size) &&
        Number(size) >= 0 &&
        typeof sha256 === "string" &&
        SHA256_HEX.test(sha256),
    )
  );
}

/**
 * Accepts only paths already in their normal form, so that one file can't be listed under two
 * spellings such as "a/b" and "a/./b". "a/../b" fails too, because it normalizes to "b". "../a" is
 * its own normal form and needs the last condition.
 */
export function isSafeRelativePath(path: unknown): boolean {
  return (
    typeof path === "string" &&
    path !== "" &&
    path !== "." &&
    path !== ".." &&
    !posix.isAbsolute(path) &&
    !path.includes("\\") &&
    posix.normalize(path) === path &&
    !path.startsWith("../")
  );
}

function isInScope(path: string, scope: IntegrityScope): boolean {
  // The added slash keeps "native-old/a" out of the scope "native".
  return path === scope.path || path.startsWith(`${scope.path}/`);
}

function hasDuplicates(records: { path: string }[]): boolean {
  return new Set(records.map(({ path }) => path)).size < records.length;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}

function isOneOf(names: readonly string[], value: unknown): boolean {
  return names.some((name) => name === value);
}

function isListOf(value: unknown, isValid: (item: Record<string, unknown>) => boolean): boolean {
  // An empty list is invalid, so a manifest needs at least one scope and one entry.
  return Array.isArray(value) && value.length > 0 && value.every((item) => isRecord(item) && isValid(item));
}
