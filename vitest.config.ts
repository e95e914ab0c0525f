import { defineConfig } from "vitest/config";

export default defineConfig({
  test: {
    include: ["test/**/*.test.ts"],
    // Most tests drive real programs; a hanging one shows itself by its own limits first.
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
});
