/** Everything that must hold before a change is good: form, types, and the tests on the built program. */
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { buildProgram } from "./build.ts";
import { runToEnd } from "./run-to-end.ts";

const results = join(import.meta.dirname, "..", "dist", "test-results.json");
const only = process.argv.slice(2);

// Arguments go on to vitest to narrow the run; form and types are then left out, and only the
// build comes first.
if (only.length === 0) {
  const checks = await Promise.all([
    runToEnd("biome", ["ci", "--error-on-warnings", "."]),
    runToEnd("tsc", ["--noEmit"]),
    buildProgram(),
  ]);
  if (checks.some((code) => code)) process.exit(1);
} else {
  await buildProgram();
}
// If vitest ends without writing its results, the read below then fails, where an older file would
// pass for this run's counts.
await rm(results, { force: true });
const code = await runToEnd("vitest", [
  "run",
  "--reporter=default",
  "--reporter=json",
  `--outputFile=${results}`,
  ...only,
]);
const { numPassedTests: passed, numFailedTests: failed } = JSON.parse(await readFile(results, "utf8"));
console.log(`${passed} passed, ${failed} failed`);
process.exit(code);
