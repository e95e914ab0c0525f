import { type ChildProcess, spawn } from "node:child_process";
import type { ProcessFamily } from "./process-family.ts";

export interface TerminalCommand {
  command: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  /** How much of the output is kept; the last part counts. */
  outputLimit: number;
}

export interface CommandEnd {
  exitCode: number | null;
  signal: string | null;
}

const END_GRACE_MS = 1000;

/** A command that runs in the name of an agent, with its output. */
export class Terminal {
  readonly exited: Promise<CommandEnd>;
  readonly #family: ProcessFamily;
  readonly #outputLimit: number;
  #output: Buffer = Buffer.alloc(0);
  #truncated = false;
  #end: CommandEnd | undefined;

  constructor(run: TerminalCommand, family: ProcessFamily, onOutput: (text: string) => void) {
    const { command, args, cwd, env, outputLimit } = run;
    this.#family = family;
    this.#outputLimit = outputLimit;
    const child: ChildProcess = spawn(command, args, {
      cwd,
      env: { ...env, ...family.variables },
      // Without arguments it may be a whole command line.
      shell: args.length === 0,
      stdio: ["ignore", "pipe", "pipe"],
      windowsHide: true,
    });
    for (const stream of [child.stdout, child.stderr]) {
      const decoder = new TextDecoder();
      stream?.on("data", (data: Buffer) => {
        this.#keep(data);
        onOutput(decoder.decode(data, { stream: true }));
      });
    }
    this.exited = new Promise((resolve) => {
      const end = (exitCode: number | null, signal: string | null) => {
        this.#end ??= { exitCode, signal };
        resolve(this.#end);
      };
      child.once("close", end);
      child.once("error", ({ message }) => {
        this.#keep(Buffer.from(message));
        onOutput(message);
        end(127, null);
      });
    });
  }

  get state(): { output: string; truncated: boolean; exitStatus?: CommandEnd } {
    const output = this.#output.toString();
    return { output, truncated: this.#truncated, ...(this.#end && { exitStatus: this.#end }) };
  }

  /** Ends the command and all that it has started. */
  end(): Promise<void> {
    return this.#family.end(END_GRACE_MS);
  }

  #keep(data: Buffer): void {
    const all = Buffer.concat([this.#output, data]);
    let start = Math.max(all.length - this.#outputLimit, 0);
    this.#truncated ||= start > 0;
    // Not in the middle of a character.
    while (start > 0 && ((all[start] ?? 0) & 0xc0) === 0x80) start += 1;
    this.#output = all.subarray(start);
  }
}
