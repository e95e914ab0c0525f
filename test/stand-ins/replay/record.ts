#!/usr/bin/env node
/**
 * Stands where Claude Code's program would, lets the real one do the work, and writes down what passes between it and
 * its adapter. REPLAY_PROGRAM names the real program, REPLAY_RECORDING the file to write.
 */
import { spawn } from "node:child_process";
import { appendFileSync } from "node:fs";
import { createInterface } from "node:readline";
import type { Readable, Writable } from "node:stream";

const { REPLAY_PROGRAM = "", REPLAY_RECORDING = "" } = process.env;

const program = spawn(REPLAY_PROGRAM, process.argv.slice(2), { stdio: ["pipe", "pipe", "inherit"] });
pass("adapter", process.stdin, program.stdin);
pass("program", program.stdout, process.stdout);
for (const signal of ["SIGTERM", "SIGINT"] as const) process.on(signal, () => program.kill(signal));
program.on("exit", (code) => process.exit(code ?? 1));

function pass(from: string, source: Readable, target: Writable): void {
  createInterface({ input: source })
    .on("line", (line) => {
      appendFileSync(REPLAY_RECORDING, `${JSON.stringify({ from, message: JSON.parse(line) })}\n`);
      target.write(`${line}\n`);
    })
    .on("close", () => target !== process.stdout && target.end());
}
