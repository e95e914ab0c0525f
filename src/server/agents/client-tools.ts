/*
 * Answers the file and command requests of an agent by acting on the local machine. `answer` picks
 * the handler for a method, and failures reach the agent as protocol errors. A write that leads
 * outside the working folder needs the user's consent first. Commands run as terminals that stay
 * in one shared map from their creation until their release, so the agent has to create one before
 * it can ask about it. Their output flows through `#show`, which holds it back until `watch` has
 * learned which tool call it belongs to.
 */
import { randomUUID } from "node:crypto";
import { mkdir, readFile, realpath, stat, writeFile } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative } from "node:path";
import { RequestError } from "@agentclientprotocol/sdk";
import type { PermissionOption, PermissionToolCall, SessionUpdate } from "#service-api/messages.ts";
import type { ProcessFamily } from "./process-family.ts";
import { Terminal } from "./terminal.ts";

export interface ClientToolsOptions {
  /** Where the agent works. */
  folder: string;
  /**
   * The base for every command; variables that a request brings along override it.
   */
  env: NodeJS.ProcessEnv;
  family: ProcessFamily;
  /** Answers the id of the chosen option. */
  askPermission(request: {
    toolCall: PermissionToolCall;
    options: PermissionOption[];
  }): Promise<string | undefined>;
  /** Told what the agent itself would have told had it run the command. */
  onUpdate(update: SessionUpdate): void;
  /**
   * Handed to a timer as a bare function, so it must not rely on `this`.
   */
  onActivity(): void;
}

type Params = Record<string, unknown>;

interface OpenTerminal {
  terminal: Terminal;
  /** The tool call that shows it. */
  toolCallId: string | undefined;
  /** What was written before there was one. */
  waiting: string;
}

const LARGEST_FILE_BYTES = 64 * 1024 * 1024;
/**
 * Limits what a terminal keeps when the agent names no limit, and also the text that waits for a
 * tool call.
 */
const OUTPUT_KEPT_BYTES = 1024 * 1024;
/** A command may run for hours in silence, and its agent waits for it. */
const SIGN_OF_LIFE_MS = 30_000;
const WRITE_ONCE = "write";

/**
 * The type below derives from this list, and `answer` needs a handler for each entry, so a method
 * added here doesn't compile until it is handled.
 */
export const TOOL_METHODS = [
  "fs/read_text_file",
  "fs/write_text_file",
  "terminal/create",
  "terminal/output",
  "terminal/wait_for_exit",
  "terminal/kill",
  "terminal/release",
] as const;
export type ToolMethod = (typeof TOOL_METHODS)[number];

/** Files and commands for agents that have no tools of their own and ask their client. */
export class ClientTools {
  readonly #options: ClientToolsOptions;
  readonly #terminals = new Map<string, OpenTerminal>();

  constructor(options: ClientToolsOptions) {
    this.#options = options;
  }

  answer(method: ToolMethod, params: Params): Promise<unknown> {
    const answers: Record<ToolMethod, (params: Params) => Promise<unknown>> = {
      "fs/read_text_file": (file) => this.#read(file),
      "fs/write_text_file": (file) => this.#write(file),
      "terminal/create": async (command) => this.#run(command),
      "terminal/output": async ({ terminalId }) => this.#find(terminalId).terminal.state,
      "terminal/wait_for_exit": ({ terminalId }) => this.#wait(this.#find(terminalId).terminal),
      "terminal/kill": async ({ terminalId }) => {
        // The terminal stays in the map, so its output and exit can still be asked for until it is
        // released.
        await this.#find(terminalId).terminal.end();
        return {};
      },
      "terminal/release": async ({ terminalId }) => {
        const { terminal } = this.#find(terminalId);
        // Forgotten before the wait, so that requests arriving while the command ends no longer
        // find it.
        this.#terminals.delete(String(terminalId));
        await terminal.end();
        return {};
      },
    };
    return answers[method](params);
  }

  /** Learns from what the agent tells which tool call shows which terminal. */
  watch({ toolCallId, content }: SessionUpdate): void {
    if (typeof toolCallId !== "string" || !Array.isArray(content)) return;
    for (const { type, terminalId } of content) {
      const open = type === "terminal" && this.#terminals.get(terminalId);
      // The first tool call to show a terminal keeps it; later mentions change nothing.
      if (!open || open.toolCallId) continue;
      // Has to be set before `#show`, which would otherwise add the waiting text to itself instead
      // of sending it.
      open.toolCallId = toolCallId;
      this.#show(terminalId, open, open.waiting);
    }
  }

  async #read({ path, line, limit }: Params): Promise<{ content: string }> {
    const file = absolute(path);
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile()) throw RequestError.resourceNotFound(file);
    if (found.size > LARGEST_FILE_BYTES) throw refused(`${file} is too large to be read as text.`);
    const text = await readFile(file, "utf8");
    if (line == null && limit == null) return { content: text };
    const start = Math.max(Number(line ?? 1) - 1, 0);
    const end = limit == null ? undefined : start + Number(limit);
    return { content: text.split("\n").slice(start, end).join("\n") };
  }

  async #write({ path, content }: Params): Promise<object> {
    const file = absolute(path);
    if (!(await this.#isInside(file)) && !(await this.#mayWrite(file))) {
      throw refused(`The user doesn't want ${file} to be written.`);
    }
    // Comes after the consent, so a refused write leaves no new folders behind.
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, String(content ?? ""));
    return {};
  }

  /** By where a path really leads: a link may lie inside and point elsewhere. */
  async #isInside(file: string): Promise<boolean> {
    const way = relative(await realpath(this.#options.folder), await realPathOf(file));
    // From /a/b, the file /a/c gives "../c" and is outside. An empty way is the folder itself, and
    // an absolute one is on another Windows drive.
    return way !== "" && !way.startsWith("..") && !isAbsolute(way);
  }

  async #mayWrite(file: string): Promise<boolean> {
    const answer = await this.#options.askPermission({
      toolCall: {
        toolCallId: randomUUID(),
        title: `Write ${file}`,
        kind: "edit",
        rawInput: { file_path: file },
        locations: [{ path: file }],
      },
      options: [
        { optionId: WRITE_ONCE, name: "Allow", kind: "allow_once" },
        { optionId: "refuse", name: "Reject", kind: "reject_once" },
      ],
    });
    // Any other answer, also none at all, counts as a refusal.
    return answer === WRITE_ONCE;
  }

  #run({ command, args, env, cwd, outputByteLimit }: Params): { terminalId: string } {
    const { folder, family } = this.#options;
    const own = Array.isArray(env) ? env.map(({ name, value }) => [name, value]) : [];
    const terminalId = randomUUID();
    // The callback uses `open`, which is declared only afterwards, so the terminal must not report
    // text while it is being constructed.
    const terminal = new Terminal(
      {
        command: String(command),
        args: Array.isArray(args) ? args.map(String) : [],
        cwd: cwd == null ? folder : absolute(cwd),
        env: { ...this.#options.env, ...Object.fromEntries(own) },
        outputLimit: outputByteLimit == null ? OUTPUT_KEPT_BYTES : Number(outputByteLimit),
      },
      family.branch(),
      (text) => this.#show(terminalId, open, text),
    );
    const open: OpenTerminal = { terminal, toolCallId: undefined, waiting: "" };
    this.#terminals.set(terminalId, open);
    return { terminalId };
  }

  #show(terminalId: string, open: OpenTerminal, text: string): void {
    const { toolCallId } = open;
    this.#options.onActivity();
    if (!toolCallId) {
      // Keeps the latest text and drops the oldest once the limit is reached.
      open.waiting = (open.waiting + text).slice(-OUTPUT_KEPT_BYTES);
    } else if (text) {
      const _meta = { terminal_output: { terminal_id: terminalId, data: text } };
      this.#options.onUpdate({ sessionUpdate: "tool_call_update", toolCallId, _meta });
    }
  }

  async #wait(terminal: Terminal): Promise<unknown> {
    // A command silent for 95 seconds gives three signs of life; the timer is cleared even if
    // waiting fails.
    const alive = setInterval(this.#options.onActivity, SIGN_OF_LIFE_MS);
    try {
      return await terminal.exited;
    } finally {
      clearInterval(alive);
    }
  }

  #find(terminalId: unknown): OpenTerminal {
    const open = this.#terminals.get(String(terminalId));
    if (!open) throw RequestError.invalidParams(undefined, `there is no terminal ${terminalId}`);
    return open;
  }
}

function absolute(path: unknown): string {
  if (typeof path === "string" && isAbsolute(path)) return path;
  throw RequestError.invalidParams(undefined, `"${path}" is no full path`);
}

function refused(reason: string): RequestError {
  return RequestError.invalidRequest(undefined, reason);
}

/**
 * Climbs to the nearest parent that resolves, then appends the missing names. If /a/link leads to
 * /b, the new file /a/link/x/y becomes /b/x/y. The root is its own parent, which ends the
 * recursion.
 */
async function realPathOf(file: string): Promise<string> {
  try {
    return await realpath(file);
  } catch {
    // It doesn't exist yet, but the folder that will hold it may.
    const parent = dirname(file);
    return parent === file ? file : join(await realPathOf(parent), basename(file));
  }
}
