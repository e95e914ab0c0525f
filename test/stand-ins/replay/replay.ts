#!/usr/bin/env node
/**
 * Stands where Claude Code's program would and plays a recorded conversation: the first prompt gets the first answer,
 * whatever it says, the second the second, and after the last it begins again. Nothing is really run or changed.
 * `scripts/record-conversation.ts` makes new recordings.
 */
import { randomUUID } from "node:crypto";
import { createInterface } from "node:readline";
import { setTimeout as pause } from "node:timers/promises";
import { parseArgs } from "node:util";
import recording from "./recording.json" with { type: "json" };
import type { Message, RecordedMessage } from "./recording.ts";

/** About as fast as a model writes. */
const PIECE_PAUSE_MS = 12;

const { values } = parseArgs({ strict: false });
const sessionId = String(values["session-id"] ?? values.resume ?? randomUUID());

const entries = recording as RecordedMessage[];
const turns = recordedTurns();
/** The program's questions that the adapter has not answered yet. */
const open = new Map<string, (answer: Message) => void>();
let nextTurn = 0;
let isInterrupted = false;
let playing = Promise.resolve();

for await (const line of createInterface({ input: process.stdin })) {
  const message: Message = JSON.parse(line);
  if (message.type === "control_request") answer(message);
  if (message.type === "control_response") open.get(message.response.request_id)?.(message.response);
  if (message.type === "user") playing = playing.then(() => play(message));
}

async function play(prompt: Message): Promise<void> {
  isInterrupted = false;
  const turn = turns[nextTurn++ % turns.length] ?? [];
  for (const recorded of turn) {
    const message = isInterrupted ? stopped(filled(recorded, prompt)) : filled(recorded, prompt);
    if (!message) continue;
    if (message.type === "control_request") {
      const { response } = await ask(message);
      if (message.request.subtype === "can_use_tool" && response?.behavior !== "allow") isInterrupted = true;
    } else {
      if (message.type === "stream_event") await pause(PIECE_PAUSE_MS);
      say(message);
    }
  }
}

function ask(question: Message): Promise<Message> {
  const request_id = randomUUID();
  return new Promise((resolve) => {
    open.set(request_id, resolve);
    say({ ...question, request_id });
  });
}

/** What is left of a turn when the user has refused or stopped something: failed tools and the end. */
function stopped(message: Message): Message | undefined {
  if (message.type === "result") return message;
  const { tool_use_result: _, ...others } = message;
  const blocks = message.type === "user" && !message.isReplay ? message.message.content : [];
  const failed = blocks
    .filter((block: Message) => block.type === "tool_result")
    .map((block: Message) => ({ ...block, content: "The user did not allow this.", is_error: true }));
  return failed.length > 0 ? { ...others, message: { ...message.message, content: failed } } : undefined;
}

/** As it was answered in the recording; what was not asked there is not known here. */
function answer({ request_id, request }: Message): void {
  if (request.subtype === "interrupt") {
    isInterrupted = true;
    for (const resolve of open.values()) resolve({});
  }
  const asked = entries.find(
    ({ from, message }) => from === "adapter" && message.request?.subtype === request.subtype,
  );
  const answered = entries.find(
    ({ from, message }) =>
      from === "program" && asked && message.response?.request_id === asked.message.request_id,
  );
  const response = answered
    ? { ...answered.message.response, request_id }
    : { subtype: "error", request_id, error: `The recording holds no answer to ${request.subtype}.` };
  say({ type: "control_response", response });
}

/** The program's messages of each turn. */
function recordedTurns(): Message[][] {
  const found: Message[][] = [];
  for (const { from, message } of entries) {
    if (from === "adapter" && message.type === "user") found.push([]);
    else if (from === "program" && message.type !== "control_response") found.at(-1)?.push(message);
  }
  return found;
}

/** The recording names neither folders nor ids, so that it fits everywhere. */
function filled(recorded: Message, prompt: Message): Message {
  const facts: Record<string, string> = {
    "{session}": sessionId,
    "{folder}": process.cwd(),
    "{prompt}": prompt.uuid,
  };
  const message = JSON.parse(JSON.stringify(recorded), (_key, value) =>
    typeof value === "string"
      ? value.replace(/\{(session|folder|prompt)\}/g, (name) => facts[name] ?? name)
      : value,
  );
  return message.isReplay ? { ...message, message: prompt.message } : message;
}

function say(message: Message): void {
  process.stdout.write(`${JSON.stringify(message)}\n`);
}
