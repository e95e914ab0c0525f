/** The scenes of the stand-in agent; its main file tells what each does. */
import { spawn } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";
import { setTimeout as pause } from "node:timers/promises";
import * as acp from "@agentclientprotocol/sdk";
import { bytes, milliseconds } from "./agent-amounts.ts";
import { callTool } from "./agent-tools.ts";

/**
 * Outlives single turns: scenes change `options` in place, and each finished turn adds its prompt
 * and answer to `memory`.
 */
export interface Session {
  id: string;
  cwd: string;
  servers: acp.McpServer[];
  meta: unknown;
  options: acp.SessionConfigOption[];
  memory: { prompt: string; answer: string }[];
  /**
   * Set anew for each prompt, so that it aborts the signal of the latest turn.
   */
  cancel?: () => void;
  /** There while a turn runs. */
  hear?: ((blocks: acp.ContentBlock[]) => void) | undefined;
}

interface Play {
  session: Session;
  client: acp.AgentContext;
  blocks: acp.ContentBlock[];
  cancelled: AbortSignal;
  reportsEdits: boolean;
  clientCapabilities: unknown;
}

/** What one scene has to work with. */
interface Turn extends Play {
  /**
   * Takes plain records too, so that a scene can send updates the protocol's types don't know.
   */
  update(update: acp.SessionUpdate | Record<string, unknown>): Promise<void>;
  say(text: string): Promise<void>;
  /**
   * Read by `stopped` and `rest`. The command in `run` and the tool call listen to the signal
   * itself, so a cancel still reaches them.
   */
  ignoresCancel: boolean;
  stopReason: acp.StopReason;
}

type Scene = (turn: Turn, text: string) => unknown;

/**
 * Limits both a piece of `flood` and the end of the answer that a turn hands back for memory.
 */
const FLOOD_PIECE_BYTES = 16 * 1024;

const SCENES: Record<string, Scene> = {
  say: (turn, text) => turn.say(text),
  async stream(turn, text) {
    // Each piece keeps the white space after its word, so the pieces join up to the text again: "a
    // b" is sent as "a " and "b".
    for (const word of text.match(/\S+\s*/g) ?? []) {
      await turn.say(word);
      await rest(turn, 20);
    }
  },
  async clock(turn, count) {
    for (let told = 0; told < Number(count); told++) {
      await turn.say(`${process.hrtime.bigint()}`);
      await rest(turn, 20);
    }
  },
  think: (turn, text) =>
    turn.update({ sessionUpdate: "agent_thought_chunk", content: { type: "text", text } }),
  plan: (turn, text) => turn.update({ sessionUpdate: "plan", entries: text.split(";").map(planEntry) }),
  run: (turn, command) => run(turn, newCall(), command),
  async "ask-permission"(turn, command) {
    const id = newCall();
    const toolCall = { toolCallId: id, title: command, kind: "execute" as const, rawInput: { command } };
    // `run` gets the id that permission was asked for, so the question and the command belong to
    // one tool call.
    if (await allowed(turn, toolCall)) await run(turn, id, command);
  },
  write: (turn, text) => write(turn, newCall(), text),
  async "ask-write"(turn, text) {
    const id = newCall();
    const path = resolve(turn.session.cwd, firstWord(text)[0]);
    const toolCall = {
      toolCallId: id,
      title: `Write ${path}`,
      kind: "edit" as const,
      rawInput: { file_path: path },
      locations: [{ path }],
    };
    if (await allowed(turn, toolCall)) await write(turn, id, text);
  },
  async read(turn, file) {
    const toolCallId = newCall();
    const path = resolve(turn.session.cwd, file);
    const call = {
      toolCallId,
      title: `Read ${path}`,
      kind: "read",
      locations: [{ path }],
      rawInput: { path },
    };
    await turn.update({ sessionUpdate: "tool_call", status: "in_progress", ...call });
    const content = [{ type: "content", content: { type: "text", text: readFileSync(path, "utf8") } }];
    await turn.update({ sessionUpdate: "tool_call_update", toolCallId, status: "completed", content });
  },
  async ask(turn, text) {
    // "Colour? / red / blue" gives the question "Colour?" and the choices "red" and "blue". A
    // slash inside a question or an answer would split it as well.
    const [question = "", ...answers] = text.split("/").map((part) => part.trim());
    const reply = await turn.client.request("elicitation/create", {
      mode: "form",
      sessionId: turn.session.id,
      message: question,
      requestedSchema: {
        type: "object",
        properties: {
          question_0: {
            type: "string",
            title: question,
            oneOf: answers.map((answer) => ({ const: answer, title: answer })),
          },
          question_0_custom: { type: "string", title: "Other" },
        },
      },
    });
    await turn.say(JSON.stringify(reply));
  },
  async tool(turn, text) {
    const [server, call] = firstWord(text);
    const [name, args] = firstWord(call);
    const toolCallId = newCall();
    const rawInput = args ? JSON.parse(args) : {};
    await turn.update({
      sessionUpdate: "tool_call",
      toolCallId,
      title: `mcp__${server}__${name}`,
      kind: "other",
      status: "in_progress",
      rawInput,
    });
    // A missing server or a failed call comes back as a result with `failed` set, so the turn goes
    // on and says the reason.
    const result = await callTool(turn.session.servers, server, name, rawInput, turn.cancelled);
    const status = result.failed ? "failed" : "completed";
    const content = [{ type: "content", content: { type: "text", text: result.text } }];
    await turn.update({ sessionUpdate: "tool_call_update", toolCallId, status, content });
    await turn.say(result.text);
  },
  async subagent(turn, text) {
    const [name, words] = firstWord(text);
    const toolCallId = newCall();
    const call = { toolCallId, title: name, kind: "think", rawInput: { subagent_type: name, prompt: words } };
    await turn.update({ sessionUpdate: "tool_call", status: "in_progress", ...call });
    // The parent id ties the words to the tool call. They go through `update` rather than `say`,
    // which keeps them out of the remembered answer.
    await turn.update({
      sessionUpdate: "agent_message_chunk",
      content: { type: "text", text: words },
      _meta: { claudeCode: { parentToolUseId: toolCallId } },
    });
    await turn.update({ sessionUpdate: "tool_call_update", toolCallId, status: "completed" });
  },
  async flood(turn, size) {
    // 16384 / 6 is cut to 2730 repeats, so a piece has 16380 characters and a line break, 16381 in
    // all. They are ASCII, so characters count as bytes.
    const piece = `${"flood ".repeat(FLOOD_PIECE_BYTES / 6).slice(0, FLOOD_PIECE_BYTES - 1)}\n`;
    // Subtracting the piece's real length makes the total exact: 64KB is 65536, which takes four
    // pieces of 16381 and a last one of 12.
    for (let left = bytes(size); left > 0 && !stopped(turn); left -= piece.length) {
      await turn.say(piece.slice(0, left));
    }
  },
  wait: (turn, time) => rest(turn, milliseconds(time)),
  async until(turn, file) {
    // After a cancel `rest` returns at once, so without the check for `stopped` this loop would
    // spin until the file appears.
    while (!existsSync(resolve(turn.session.cwd, file)) && !stopped(turn)) await rest(turn, 20);
  },
  // The longest delay a Node timer takes, almost 25 days; a larger number would fire after 1 ms.
  silence: (turn) => rest(turn, 2 ** 31 - 1),
  "ignore-cancel": (turn) => {
    turn.ignoresCancel = true;
  },
  late(turn, text) {
    const [time, words] = firstWord(text);
    // Not awaited, so the turn can end before the words are said. The time counts from this scene,
    // not from the end of the turn.
    setTimeout(() => void turn.say(words), milliseconds(time));
  },
  exit(_turn, text) {
    const [code, words] = firstWord(text);
    // Exits only once the words are written, since an earlier exit could lose them on a pipe.
    process.stderr.write(`${withVariables(words)}\n`, () => process.exit(Number(code)));
    // Never settles, so no later scene plays and the prompt gets no answer before the process is
    // gone.
    return new Promise(() => {});
  },
  async child(turn) {
    // The shell ignores TERM and HUP and sleeps in short steps for ever. Being detached, it leads
    // a process group of its own, and without shared streams or a reference it doesn't keep the
    // agent running.
    const child = spawn("sh", ["-c", 'trap "" TERM HUP; while :; do sleep 1; done'], {
      detached: true,
      stdio: "ignore",
    });
    child.unref();
    await turn.say(String(child.pid));
  },
  fail(_turn, text) {
    throw new acp.RequestError(-32603, withVariables(text));
  },
  "fail-hidden"(_turn, text) {
    throw new acp.RequestError(-32603, "Internal error", { details: text });
  },
  stop(turn, reason) {
    // Only noted here: later scenes still play, and a cancelled turn reports "cancelled" instead.
    turn.stopReason = reason as acp.StopReason;
  },
  usage(turn, text) {
    const [used = 0, size = 0] = text.split(" ").map(Number);
    return turn.update({ sessionUpdate: "usage_update", used, size });
  },
  title: (turn, title) => turn.update({ sessionUpdate: "session_info_update", title }),
  commands: (turn, names) =>
    turn.update({
      sessionUpdate: "available_commands_update",
      availableCommands: names.split(" ").map((name) => ({ name, description: `Runs /${name}` })),
    }),
  set(turn, text) {
    const [id, value] = firstWord(text);
    const { session } = turn;
    const option = session.options.find((one) => one.id === id);
    // An unknown id changes nothing, but the full list of options is still sent.
    if (option) option.currentValue = value;
    return turn.update({ sessionUpdate: "config_option_update", configOptions: session.options });
  },
  update: (turn, json) => turn.update(JSON.parse(json)),
  // Goes straight to the output, past the protocol's stream, so the line needn't be valid JSON.
  raw: (_turn, line) => writeLine(line),
  "huge-line": (_turn, size) => writeLine("x".repeat(bytes(size))),
  async call(turn, text) {
    const [method, params] = firstWord(text);
    const answer = turn.client.request(method, params ? JSON.parse(params) : {});
    // A refused request becomes text here, so that it doesn't fail the turn.
    await turn.say(await answer.then(JSON.stringify, (error: Error) => `${error.name}: ${error.message}`));
  },
  show: (turn, what) => turn.say(shown(turn, ...firstWord(what))),
};

/**
 * Plays a prompt line by line, one scene after the other, and returns what the session is to
 * remember. A scene that throws rejects the whole call, so the caller then stores nothing of this
 * turn.
 */
export async function playScenes(play: Play) {
  let answer = "";
  const turn: Turn = {
    ...play,
    ignoresCancel: false,
    stopReason: "end_turn",
    update: (update) =>
      play.client.notify("session/update", {
        sessionId: play.session.id,
        update: update as acp.SessionUpdate,
      }),
    say(text) {
      // Keeps only the last 16384 characters, so that a flood of 100MB doesn't end up in the
      // session's memory and its file.
      answer = (answer + text).slice(-FLOOD_PIECE_BYTES);
      return turn.update({ sessionUpdate: "agent_message_chunk", content: { type: "text", text } });
    },
  };
  const prompt = wordsOfUser(play.blocks);
  const lines = linesOf(prompt);
  let played = 0;
  // Puts new lines right after the scene now playing: with lines a and b, and a playing, hearing x
  // gives a, x, b. The loop below walks this same array, so it comes to them.
  play.session.hear = (blocks) => lines.splice(played, 0, ...linesOf(wordsOfUser(blocks)));
  // One known scene makes the whole prompt a script, in which an unknown name is an error; with
  // none it is plain talk. `Object.hasOwn` keeps inherited names such as "constructor" from
  // passing as scenes.
  if (!lines.some((line) => Object.hasOwn(SCENES, firstWord(line)[0]))) await turn.say(`You said: ${prompt}`);
  else {
    for (const line of lines) {
      if (stopped(turn)) break;
      // Raised before the scene plays, so that what is heard meanwhile lands behind it.
      played += 1;
      const [name, text] = firstWord(line);
      const scene = Object.hasOwn(SCENES, name) ? SCENES[name] : undefined;
      if (!scene) throw new acp.RequestError(-32603, `There is no scene "${name}"`);
      // Done after the prompt was split into lines, so a text can hold line breaks and still be
      // one scene.
      await scene(turn, text.replaceAll("\\n", "\n"));
    }
  }
  return { prompt, answer, stopReason: stopped(turn) ? ("cancelled" as const) : turn.stopReason };
}

function linesOf(text: string): string[] {
  return text.split("\n").filter((line) => line.trim());
}

/** Reminders come in blocks of their own, before what the user wrote. */
function wordsOfUser(blocks: acp.ContentBlock[]): string {
  return blocks
    .filter((block) => block.type === "text" && !block.text.startsWith("<system-reminder>"))
    .map((block) => (block as acp.TextContent).text)
    .join("\n");
}

function withVariables(text: string): string {
  // A name that isn't set stays in the text as it was, dollar sign included.
  return text.replace(/\$([A-Z_]+)/g, (whole, name) => process.env[name] ?? whole);
}

function firstWord(text: string): [word: string, rest: string] {
  // Matches any text, even an empty one. "write a.txt hi there" gives "write" and "a.txt hi
  // there"; the rest may span lines and keeps its inner spaces.
  const [, word = "", rest = ""] = /^\s*(\S*)\s*([\s\S]*)$/.exec(text) ?? [];
  return [word, rest];
}

function stopped(turn: Turn): boolean {
  return turn.cancelled.aborted && !turn.ignoresCancel;
}

async function rest(turn: Turn, time: number): Promise<void> {
  // A cancel makes the pause reject. Swallowing that just ends the rest early and leaves it to
  // `stopped` to end the turn.
  await pause(time, undefined, turn.ignoresCancel ? {} : { signal: turn.cancelled }).catch(() => {});
}

let calls = 0;
function newCall(): string {
  calls += 1;
  // The count starts again in each process; the process id keeps ids apart when a new process goes
  // on with an old session.
  return `call_${process.pid}_${calls}`;
}

function planEntry(text: string): acp.PlanEntry {
  const content = text.trim();
  // "+Ship" becomes "Ship" and completed, ">Test" becomes "Test" and in progress, and an unmarked
  // entry is pending.
  const status = content.startsWith("+") ? "completed" : content.startsWith(">") ? "in_progress" : "pending";
  return { content: content.replace(/^[+>]/, ""), status, priority: "medium" };
}

/**
 * Announces the call as pending, then asks. When allowed, the caller reports the same id again as
 * in progress; otherwise it is marked failed here.
 */
async function allowed(turn: Turn, toolCall: acp.ToolCallUpdate & { title: string }): Promise<boolean> {
  await turn.update({ sessionUpdate: "tool_call", status: "pending", ...toolCall });
  const { outcome } = await turn.client.request("session/request_permission", {
    sessionId: turn.session.id,
    toolCall,
    options: [
      { optionId: "allow", name: "Allow", kind: "allow_once" },
      { optionId: "allow_always", name: "Always allow", kind: "allow_always" },
      { optionId: "reject", name: "Reject", kind: "reject_once" },
    ],
  });
  // "Always allow" counts for this call only, as nothing here records it.
  if (outcome.outcome === "selected" && outcome.optionId !== "reject") return true;
  const { toolCallId } = toolCall;
  await turn.update({ sessionUpdate: "tool_call_update", toolCallId, status: "failed" });
  // A dismissed question has no selected outcome, so it fails the call without a word.
  if (outcome.outcome === "selected") await turn.say("Permission refused.");
  return false;
}

async function run(turn: Turn, toolCallId: string, command: string): Promise<void> {
  const update = (more: object) => turn.update({ sessionUpdate: "tool_call_update", toolCallId, ...more });
  await turn.update({
    sessionUpdate: "tool_call",
    toolCallId,
    title: command,
    kind: "execute",
    status: "in_progress",
    rawInput: { command },
    content: [{ type: "terminal", terminalId: toolCallId }],
    _meta: { terminal_info: { terminal_id: toolCallId }, claudeCode: { toolName: "Bash" } },
  });
  // Errors are joined to the output inside the shell, so both arrive in order on the one stream
  // read below.
  const child = spawn("sh", ["-c", `exec 2>&1; ${command}`], { cwd: turn.session.cwd });
  turn.cancelled.addEventListener("abort", () => child.kill());
  // Listens before the output is read, or the event could pass unseen during the loop. The code is
  // null when a signal ended the shell, which counts as failed.
  const exit = new Promise<number | null>((done) => child.on("close", done));
  // With the encoding set, a character split between two chunks arrives whole.
  for await (const data of child.stdout.setEncoding("utf8")) {
    await update({ _meta: { terminal_output: { terminal_id: toolCallId, data } } });
  }
  const code = await exit;
  await update({
    status: code === 0 ? "completed" : "failed",
    _meta: { terminal_exit: { terminal_id: toolCallId, exit_code: code, signal: null } },
  });
}

async function write(turn: Turn, toolCallId: string, text: string): Promise<void> {
  const [file, words] = firstWord(text);
  const path = resolve(turn.session.cwd, file);
  // Must come before the file changes, and is awaited so that the service has answered before the
  // write.
  await reportEdit(turn, "pre-edit", path);
  // Read before the write below, which would replace it; null tells that the file is new.
  const oldText = existsSync(path) ? readFileSync(path, "utf8") : null;
  const newText = `${words}\n`;
  const content: acp.ToolCallContent[] = [{ type: "diff", path, oldText, newText }];
  await turn.update({
    sessionUpdate: "tool_call",
    toolCallId,
    title: `Write ${path}`,
    kind: "edit",
    status: "in_progress",
    locations: [{ path }],
    rawInput: { file_path: path, content: newText },
    content,
  });
  writeFileSync(path, newText);
  await reportEdit(turn, "post-edit", path);
  await turn.update({ sessionUpdate: "tool_call_update", toolCallId, status: "completed", content });
}

async function reportEdit(turn: Turn, moment: string, path: string): Promise<void> {
  const origin = process.env.ORVEK_FILE_HISTORY_ORIGIN;
  if (!turn.reportsEdits || !origin) return;
  // A failed request is ignored, so the edit doesn't depend on the service being there.
  await fetch(`${origin}/api/file-history/${moment}?session=${encodeURIComponent(turn.session.id)}`, {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ tool_input: { file_path: path } }),
  }).catch(() => {});
}

function writeLine(line: string): Promise<void> {
  // Settles once the line has been written out, so a huge line holds up the next scene until then.
  return new Promise((done) => process.stdout.write(`${line}\n`, () => done()));
}

function shown(turn: Turn, what: string, name: string): string {
  const { session } = turn;
  const things: Record<string, unknown> = {
    prompt: turn.blocks,
    options: Object.fromEntries(session.options.map((option) => [option.id, option.currentValue])),
    servers: session.servers,
    meta: session.meta,
    cwd: session.cwd,
    pid: process.pid,
    client: turn.clientCapabilities,
    memory: session.memory.map((one) => one.prompt),
    env: process.env[name] ?? null,
  };
  // Strings are said bare, without JSON quotes. An unknown thing or an unset variable is said as
  // "null".
  return typeof things[what] === "string" ? things[what] : JSON.stringify(things[what] ?? null);
}
