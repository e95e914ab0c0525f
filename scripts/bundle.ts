/** How every script of the built program is made. */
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
    ...options,
  });
}
