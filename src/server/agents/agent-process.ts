import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable, Writable } from "node:stream";
import { setTimeout as pause } from "node:timers/promises";
import { stripVTControlCharacters } from "node:util";
import { CodedFailure } from "#harness-contract/failures.ts";
import type { ProcessFamily } from "./process-family.ts";

export interface AgentProgram {
  name: string;
  command: string;
  args: string[];
  cwd: string;
  env: NodeJS.ProcessEnv;
  family: ProcessFamily;
}

export interface ProcessEnd {
  code: number | null;
  signal: string | null;
  /** The last words of its error output, without their colours. */
  stderr: string;
}

const KEPT_ERROR_OUTPUT = 4096;
const LAST_WORDS_WAIT_MS = 200;
/** From the end of the input to TERM, and from there to KILL. */
const END_STEP_MS = 2000;

/** An agent's program. When it ends, for whatever reason, all that it has started ends with it. */
export class AgentProcess {
  readonly input: Writable;
  readonly output: Readable;
  readonly exited: Promise<ProcessEnd>;
  /** What it was started with. */
  readonly env: NodeJS.ProcessEnv;
  readonly #child: ChildProcessWithoutNullStreams;
  /** It and all that it starts. */
  readonly family: ProcessFamily;
  #ending: Promise<void> | undefined;

  static async start(program: AgentProgram): Promise<AgentProcess> {
    const { command, args, cwd, env, family } = program;
    try {
      const child = spawn(command, args, { cwd, env: { ...env, ...family.variables }, windowsHide: true });
      await once(child, "spawn");
      return new AgentProcess(child, program);
    } catch (error) {
      throw startFailure(program, error as NodeJS.ErrnoException);
    }
  }

  private constructor(child: ChildProcessWithoutNullStreams, { env, family }: AgentProgram) {
    const { stdin, stdout, stderr } = child;
    this.env = env;
    this.#child = child;
    this.family = family;
    this.input = stdin;
    this.output = stdout;
    let lastWords = "";
    const allSaid = new Promise((resolve) => stderr.once("close", resolve));
    stderr.setEncoding("utf8").on("data", (text: string) => {
      lastWords = (lastWords + text).slice(-KEPT_ERROR_OUTPUT);
    });
    // A broken pipe shows as the end of the process, which is dealt with below.
    for (const stream of [stdin, stdout, stderr, child]) stream.on("error", () => {});
    this.exited = new Promise((resolve) => {
      child.once("exit", async (code, signal) => {
        void this.end();
        // Words that were written just before still lie in the pipe, but a child may keep it open for ever.
        await Promise.race([allSaid, pause(LAST_WORDS_WAIT_MS)]);
        resolve({ code, signal, stderr: stripVTControlCharacters(lastWords) });
      });
    });
  }

  end(): Promise<void> {
    this.#ending ??= this.#endStepByStep();
    return this.#ending;
  }

  async #endStepByStep(): Promise<void> {
    const known = this.family.members();
    this.input.end();
    await Promise.race([this.exited, pause(END_STEP_MS)]);
    await this.family.end(END_STEP_MS, known);
    this.#child.kill("SIGKILL");
    await this.exited;
  }
}

function startFailure({ name, command }: AgentProgram, cause: NodeJS.ErrnoException): CodedFailure {
  const reasons: Record<string, [reason: string, code: string]> = {
    ENOENT: [`there is no program "${command}"`, "agent_program_missing"],
    EACCES: [`"${command}" is not a program that may be run`, "agent_program_forbidden"],
    E2BIG: ["its settings are too long", "agent_settings_too_long"],
  };
  const [reason, code] = reasons[cause.code ?? ""] ?? [cause.message, "agent_not_started"];
  return new CodedFailure(`${name} could not be started: ${reason}.`, {
    code,
    values: { agent: name, command, words: cause.message },
  });
}
