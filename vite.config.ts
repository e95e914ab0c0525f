import tailwind from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

export default defineConfig({
  root: "src/app",
  // The program serves the pages at an address of its own, so they name their files relative to themselves.
  base: "./",
  plugins: [react(), tailwind()],
  build: {
    outDir: "../../dist/renderer",
    emptyOutDir: true,
    // The window is always a current Chromium.
    target: "esnext",
    // It reads them from the disk; the largest are the grammars of single languages, loaded when they are needed.
    chunkSizeWarningLimit: 1000,
  },
});
