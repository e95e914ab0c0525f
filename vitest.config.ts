import { defineConfig } from "vitest/config";
import { LOOK_EVERY_MS, PATIENCE_MS } from "./test/fixtures/patience.ts";

export default defineConfig({
  test: {
    include: ["test/**/*.test.ts"],
    globalSetup: ["test/fixtures/bundled-programs.ts"],
    setupFiles: ["test/fixtures/patience-of-vitest.ts"],
    expect: { poll: { timeout: PATIENCE_MS, interval: LOOK_EVERY_MS } },
    // Most tests drive real programs; a hanging one shows itself by what it was waited for first.
    testTimeout: 4 * PATIENCE_MS,
    hookTimeout: 4 * PATIENCE_MS,
  },
});
