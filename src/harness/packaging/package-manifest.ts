/** Finds installed packages and reads what they need at run time. */
import { existsSync, readFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join } from "node:path";

export interface PackageManifest {
  name?: string;
  dependencies?: Record<string, string>;
  optionalDependencies?: Record<string, string>;
}

/** Finds packages the way a module at one place would. */
export type Resolver = NodeJS.Require;

export const rootRequire: Resolver = createRequire(import.meta.url);

export function packageDir(name: string, resolver: Resolver = rootRequire): string {
  return dirname(resolvePackageJson(name, resolver));
}

/** Packages may hide their manifest, so it is also looked for from their main file, and last in the plain folders. */
export function resolvePackageJson(name: string, resolver: Resolver = rootRequire): string {
  const found = exposedManifest(name, resolver) ?? manifestAboveMain(name, resolver);
  if (found) return found;
  for (const folder of resolver.resolve.paths(name) ?? []) {
    const path = join(folder, name, "package.json");
    if (existsSync(path)) return path;
  }
  throw new Error(`Cannot resolve package.json for ${name}`);
}

export function readManifest(path: string): PackageManifest {
  return JSON.parse(readFileSync(path, "utf8"));
}

export function runtimeDependencyNames(manifest: PackageManifest): string[] {
  return Object.keys({ ...manifest.dependencies, ...manifest.optionalDependencies });
}

function exposedManifest(name: string, resolver: Resolver): string | undefined {
  try {
    const path = resolver.resolve(`${name}/package.json`);
    return readManifest(path).name === name ? path : undefined;
  } catch {
    return undefined;
  }
}

function manifestAboveMain(name: string, resolver: Resolver): string | undefined {
  try {
    for (let folder = dirname(resolver.resolve(name)); folder !== dirname(folder); folder = dirname(folder)) {
      const path = join(folder, "package.json");
      if (existsSync(path) && readManifest(path).name === name) return path;
    }
  } catch {
    // Not found this way; the plain folders are left.
  }
  return undefined;
}
