import { existsSync } from "node:fs";
import { cp, readdir } from "node:fs/promises";
import { join } from "node:path";
import type { AgentAssetsPart } from "#harness-contract/plugins.ts";

const FOLDERS = ["skills", "agents"];

/** Installs what lies in the folders "skills" and "agents" of the plug-in, as it lies there. */
export function packagedAssets(pluginId: string): AgentAssetsPart["install"] {
  return async ({ bundleRoot }) => {
    const source = folderOf(pluginId);
    if (!source) return { written: [], failed: [pluginId], skipped: [] };
    for (const folder of FOLDERS) {
      if (existsSync(join(source, folder)))
        await cp(join(source, folder), join(bundleRoot, folder), { recursive: true });
    }
    const written = await Promise.all(
      FOLDERS.map((folder) => readdir(join(bundleRoot, folder)).catch(() => [])),
    );
    return { written: written.flat(), failed: [], skipped: [] };
  };
}

/** The build places these folders beside the service's script; in a run from source they lie with the plug-in. */
function folderOf(pluginId: string): string | undefined {
  const places = [".", ".."].map((up) => join(import.meta.dirname, up, "plugins", pluginId));
  return places.find(existsSync);
}
