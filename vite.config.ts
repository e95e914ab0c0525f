import { createReadStream, globSync, readFileSync } from "node:fs";
import { extname, join } from "node:path";
import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";

/** Ready-made files that a page loads only when it needs them, by package: the folder they lie in, and which. */
const LIBRARIES: Record<string, [folder: string, ...files: string[]]> = {
  katex: ["dist", "katex.min.js", "katex.min.css", "fonts/*.woff2"],
  mermaid: ["dist", "mermaid.min.js"],
  molstar: ["build/viewer", "molstar.js", "molstar.css"],
  "@embedpdf/pdfium": ["dist", "pdfium.wasm"],
  "@embedpdf/fonts-sc": ["fonts", "NotoSansHans-Regular.otf"],
};

export default defineConfig({
  root: "src/app",
  // The program serves the pages at an address of its own, so they name their files relative to themselves.
  base: "./",
  plugins: [react(), tailwind(), libraryFiles(), noNodeCrypto()],
  worker: { format: "es" },
  build: {
    outDir: "../../dist/renderer",
    emptyOutDir: true,
    // The window is always a current Chromium.
    target: "esnext",
    // It reads them from the disk; the largest are the grammars of single languages, loaded when they are needed.
    chunkSizeWarningLimit: 1000,
  },
});

/** The PDF engine's models name this module for the day when they run outside of a page. */
function noNodeCrypto(): Plugin {
  return {
    name: "no-node-crypto",
    enforce: "pre",
    resolveId: (id) => (id === "crypto" ? "\0crypto" : undefined),
    load: (id) => (id === "\0crypto" ? "export default {}" : undefined),
  };
}

/** Puts them at `v/<package>/<version>/`, and tells the pages the versions. */
function libraryFiles(): Plugin {
  const versions: Record<string, string> = {};
  const paths = new Map<string, string>();
  for (const [name, [folder, ...files]] of Object.entries(LIBRARIES)) {
    const home = join(import.meta.dirname, "node_modules", name);
    const version: string = JSON.parse(readFileSync(join(home, "package.json"), "utf8")).version;
    versions[name] = version;
    for (const file of globSync(files, { cwd: join(home, folder) })) {
      paths.set(`v/${name}/${version}/${file.replaceAll("\\", "/")}`, join(home, folder, file));
    }
  }
  return {
    name: "library-files",
    config: () => ({ define: { __LIBRARY_VERSIONS__: JSON.stringify(versions) } }),
    generateBundle() {
      for (const [fileName, path] of paths) {
        this.emitFile({ type: "asset", fileName, source: readFileSync(path) });
      }
    },
    configureServer({ middlewares }) {
      middlewares.use((request, response, next) => {
        const path = paths.get(request.url?.replace(/^\/|\?.*$/g, "") ?? "");
        if (!path) return next();
        response.setHeader("content-type", CONTENT_TYPES[extname(path)] ?? "application/octet-stream");
        createReadStream(path).pipe(response);
      });
    },
  };
}

const CONTENT_TYPES: Record<string, string> = {
  ".js": "text/javascript",
  ".css": "text/css",
  ".woff2": "font/woff2",
  ".otf": "font/otf",
  ".wasm": "application/wasm",
};
