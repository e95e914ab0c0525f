/*
 * Builds the program first, then runs it on a display with the given arguments and exits with its
 * result.
 */
import { join } from "node:path";
import { buildProgram, PROGRAM, PROGRAM_DIR } from "./build.ts";
import { withDisplay } from "./display.ts";
import { runToEnd } from "./run-to-end.ts";

await buildProgram();
process.exitCode = await withDisplay(join(PROGRAM_DIR, "..", "window.png"), (env) =>
  runToEnd(PROGRAM, process.argv.slice(2), env),
);
