import { createHash } from "node:crypto";
import { existsSync, globSync, readFileSync } from "node:fs";
import { cp, readdir } from "node:fs/promises";
import { join } from "node:path";
import type { AgentAssetsPart } from "#harness-contract/plugins.ts";

const FOLDERS = ["skills", "agents"];

/**
 * Installs what lies in the folders "skills" and "agents" of the plug-in, as it lies there. Of a plug-in with variants each
 * has a folder of its own in them.
 */
export function packagedAssets(pluginId: string): AgentAssetsPart["install"] {
  return async ({ bundleRoot, variant }) => {
    const source = folderOf(pluginId);
    if (!source) return { written: [], failed: [pluginId], skipped: [] };
    for (const folder of FOLDERS) {
      const wanted = join(source, folder, variant ?? "");
      if (existsSync(wanted)) await cp(wanted, join(bundleRoot, folder), { recursive: true });
    }
    const written = await Promise.all(
      FOLDERS.map((folder) => readdir(join(bundleRoot, folder)).catch(() => [])),
    );
    return { written: written.flat(), failed: [], skipped: [] };
  };
}

/** Another text when a file of them is another one, so that nobody has to count versions. */
export function packagedAssetsFingerprint(pluginId: string): string {
  const source = folderOf(pluginId);
  if (!source) return "missing";
  const hash = createHash("sha256");
  const found = globSync("{skills,agents}/**", { cwd: source, withFileTypes: true });
  const files = found.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  for (const file of files.sort()) hash.update(`${file.slice(source.length)}\0`).update(readFileSync(file));
  return hash.digest("hex").slice(0, 16);
}

/** The build places these folders beside the service's script; in a run from source they lie with the plug-in. */
function folderOf(pluginId: string): string | undefined {
  const places = [".", ".."].map((up) => join(import.meta.dirname, up, "plugins", pluginId));
  return places.find(existsSync);
}
