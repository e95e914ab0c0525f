import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";
import { LOOK_EVERY_MS, PATIENCE_MS } from "./test/fixtures/patience.ts";

/** Where tests start whole programs, agents and browsers: the slowest first. */
const SLOW_ROOMS = ["e2e", "agents", "plugins", "app", "file"];

/** Files that take minutes begin before the others; last, they would run alone while the processors rest. */
class SlowRoomsFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const place = ({ moduleId }: TestSpecification) => {
      const at = SLOW_ROOMS.findIndex((room) => moduleId.includes(`/test/${room}/`));
      return at < 0 ? SLOW_ROOMS.length : at;
    };
    return (await super.sort(files)).sort((a, b) => place(a) - place(b));
  }
}

export default defineConfig({
  test: {
    include: ["test/**/*.test.ts"],
    globalSetup: ["test/fixtures/bundled-programs.ts"],
    setupFiles: ["test/fixtures/patience-of-vitest.ts"],
    sequence: { sequencer: SlowRoomsFirst },
    expect: { poll: { timeout: PATIENCE_MS, interval: LOOK_EVERY_MS } },
    // Whatever a test waits for has its own limit and says so when it hangs. This one only ends what is beyond that: on a
    // busy machine a test that starts programs several times may take minutes.
    testTimeout: 10 * PATIENCE_MS,
    hookTimeout: 10 * PATIENCE_MS,
  },
});
