/** How every script of the built program is made. */
import { cpSync, globSync } from "node:fs";
import { join } from "node:path";
import { type BuildOptions, build } from "esbuild";

export async function bundle(options: BuildOptions): Promise<void> {
  await build({
    bundle: true,
    platform: "node",
    format: "esm",
    target: "node24",
    // Packages that are still in the older module form ask for these.
    banner: {
      js: 'import { createRequire as __createRequire } from "node:module"; const require = __createRequire(import.meta.url);',
    },
    logLevel: "warning",
    // This form lets go of what nobody uses: of its six megabytes, the chat needs less than one.
    alias: { "@larksuiteoapi/node-sdk": "@larksuiteoapi/node-sdk/es/index.js" },
    ...options,
    // The same package looks for its version beside itself.
    define: { __dirname: '"."', ...options.define },
  });
}

/** Places what plug-ins teach agents beside the service's script, where it looks for it. */
export function placePluginAssets(folder: string): void {
  const sources = join(import.meta.dirname, "..", "src");
  for (const assets of globSync("plugins/*/{skills,agents}", { cwd: sources }))
    cpSync(join(sources, assets), join(folder, assets), { recursive: true });
}
