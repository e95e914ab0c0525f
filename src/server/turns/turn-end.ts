/*
 * Brings every way in which a turn can end into one TurnEnd value and derives the rest from it:
 * the conversation's status, the stored stop reason, the settled transcript and the last frame for
 * the window. Failures found while running are built through failed, so they share one shape and
 * the status "failed". The readers tell the two variants apart by whether the key "failure" or
 * "response" is there. errorKind sorts an agent's error text by the likely cause at its model
 * provider.
 */
import type { ConversationStatus } from "#service-api/conversations.ts";
import type { ConversationFrame, PromptResponse } from "#service-api/events.ts";
import type { FailureWords } from "#service-api/failures.ts";
import type { EditedFile } from "#service-api/messages.ts";
import { failTurn, finishTurn, type TurnFailure } from "#transcript/turn-end.ts";
import { failureWords } from "../http/failures.ts";
import { describeError } from "../process/log.ts";
import type { Transcript } from "../transcripts/transcript.ts";

/** How a turn ended: the agent has answered the prompt, or something went wrong. */
export type TurnEnd =
  { response: PromptResponse } | { failure: TurnFailure & { error: string }; status: ConversationStatus };

/**
 * Counts as a response, not as a failure: the transcript is finished normally, but statusAfter
 * still makes the conversation "interrupted".
 */
export const CANCELLED: TurnEnd = { response: { stopReason: "cancelled" } };

/**
 * Written out instead of built with failed, because its status is "interrupted" and not "failed".
 */
export const SERVICE_STOPPED: TurnEnd = {
  failure: {
    stopReason: "disconnect",
    error: "The program has ended while the agent was working.",
    errorCode: "program_ended",
  },
  status: "interrupted",
};

/**
 * Below two minutes the time is told in seconds, so "1 minutes" can't occur: 90000 gives 90
 * seconds, 120000 gives 2 minutes, 150000 is rounded to 3. The code names the unit, as values
 * holds only the number.
 */
export function agentSilent(limitMs: number): TurnEnd {
  const inSeconds = limitMs < 120_000;
  const time = Math.round(limitMs / (inSeconds ? 1000 : 60_000));
  return failed("timeout", {
    error: `The agent has said nothing for ${time} ${inSeconds ? "seconds" : "minutes"} and was stopped.`,
    code: inSeconds ? "agent_silent_seconds" : "agent_silent_minutes",
    values: { time },
  });
}

/**
 * When the agent left nothing but white space, words is empty, the sentence about last words falls
 * away and the code changes with it.
 */
export function agentGone(lastWords: string): TurnEnd {
  const words = lastWords.trim();
  return failed("disconnect", {
    error: `The agent has ended unexpectedly.${words && ` Its last words:\n${words}`}`,
    code: words ? "agent_ended_saying" : "agent_ended",
    values: { words },
  });
}

/**
 * The kind is read from the worded error, so it depends on the agent's text surviving in
 * failureWords.
 */
export function agentFailed(error: unknown): TurnEnd {
  const words = failureWords(error);
  return failed("error", words, errorKind(words.error));
}

export function notSaved(error: unknown): TurnEnd {
  return failed("error", describeSaveFailure(error));
}

/**
 * A full disk is told apart by SQLite's own code because the user can do something about it; other
 * causes are quoted in the message.
 */
export function describeSaveFailure(cause: unknown): FailureWords {
  if (cause instanceof Error && "code" in cause && cause.code === "SQLITE_FULL") {
    const error = "The conversation can't be saved: the disk is full. Make room and try again.";
    return { error, code: "disk_full" };
  }
  const words = describeError(cause);
  const error = `The conversation can't be saved: ${words}. Check the disk and try again.`;
  return { error, code: "not_saved", values: { words } };
}

/**
 * Optional parts are left out rather than set to undefined, since lastFrame copies whatever keys
 * the failure has.
 */
function failed(stopReason: string, { error, code, values }: FailureWords, kind?: string): TurnEnd {
  return {
    failure: {
      stopReason,
      error,
      ...(kind && { errorKind: kind }),
      ...(code && { errorCode: code }),
      ...(values && { errorValues: values }),
    },
    status: "failed",
  };
}

/**
 * Only a cancelled response interrupts. Any other stop reason of the agent, "max_tokens" for
 * example, leaves the conversation idle.
 */
export function statusAfter(end: TurnEnd): ConversationStatus {
  if ("failure" in end) return end.status;
  return end.response.stopReason === "cancelled" ? "interrupted" : "idle";
}

export function stopReasonOf(end: TurnEnd): string {
  return "failure" in end ? (end.failure.stopReason ?? "error") : end.response.stopReason;
}

export function settleTranscript(transcript: Transcript, end: TurnEnd): void {
  transcript.settle((entries, context) =>
    "failure" in end
      ? failTurn(entries, end.failure, context)
      : finishTurn(entries, end.response.stopReason, context),
  );
}

/** For what an agent still says when its turn is over. */
export function settleLateEntries(transcript: Transcript): void {
  transcript.settle((entries, context) => finishTurn(entries, "end_turn", context));
}

/** What a window wants to know beside how the turn has ended. */
export interface TurnOutcome {
  usage: PromptResponse["usage"];
  editedFiles: EditedFile[] | undefined;
}

/**
 * After a failure, usage and edited files aren't sent. The error is renamed to message, and
 * stopReason, errorKind, errorCode and errorValues go along where present.
 */
export function lastFrame(conversationId: string, end: TurnEnd, outcome: TurnOutcome): ConversationFrame {
  if ("response" in end) return completeFrame(conversationId, end.response, outcome);
  // A window shows the failure just as the stored transcript does.
  const { error: message, ...failure } = end.failure;
  return { name: "error", payload: { message, ...failure } };
}

/**
 * A usage in the outcome replaces the one in the response; without it the response's own stays.
 */
export function completeFrame(
  sessionId: string,
  response: PromptResponse,
  { usage, editedFiles }: TurnOutcome,
): ConversationFrame {
  return {
    name: "session/prompt/complete",
    payload: {
      sessionId,
      response: { ...response, ...(usage && { usage }) },
      ...(editedFiles && { editedFiles }),
    },
  };
}

/** What an agent passes on when its model provider refuses, by the status that the text names. */
const ERROR_KINDS: readonly [kind: string, test: (text: string, status: string | undefined) => boolean][] = [
  [
    "model_tool_calling_unsupported",
    (text) =>
      /\b(tools?|functions?)\b[^.]*\b(not support|unsupported)|\bnot support\w* (tool|function)/i.test(text),
  ],
  ["model_endpoint_not_found", (_text, status) => status === "404"],
  ["model_request_blocked", (text, status) => status === "403" && /<(!doctype|html|head|body)\b/i.test(text)],
  ["model_auth_failed", (text, status) => status === "401" || (status === "403" && text.includes("{"))],
];
/**
 * The status stands either after a word, as in "status code: 404" (first group), or before a
 * telling sign, as in "HTTP/1.1 403 Forbidden" (second group). Only 4xx is recognized.
 */
const HTTP_STATUS =
  /\b(?:error|status|code|http)\b\D{0,12}\b(4\d\d)\b|\b(4\d\d)\b\s*(?:[{<]|not found|unauthorized|forbidden)/i;

/**
 * The first matching entry wins, so the order of ERROR_KINDS counts: a 403 with an HTML page is a
 * blocked request even if the page contains "{", which alone would mean failed authentication.
 * "error 403: denied" has neither and gives undefined.
 */
export function errorKind(text: string): string | undefined {
  const found = HTTP_STATUS.exec(text);
  const status = found?.[1] ?? found?.[2];
  return ERROR_KINDS.find(([, test]) => test(text, status))?.[0];
}
