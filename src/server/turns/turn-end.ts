import type { ConversationStatus } from "#service-api/conversations.ts";
import type { ConversationFrame, PromptResponse } from "#service-api/events.ts";
import type { EditedFile } from "#service-api/messages.ts";
import { failTurn, finishTurn, type TurnFailure } from "#transcript/turn-end.ts";
import { describeError } from "../process/log.ts";
import type { Transcript } from "../transcripts/transcript.ts";

/** How a turn ended: the agent has answered the prompt, or something went wrong. */
export type TurnEnd =
  { response: PromptResponse } | { failure: TurnFailure & { error: string }; status: ConversationStatus };

export const CANCELLED: TurnEnd = { response: { stopReason: "cancelled" } };

export const SERVICE_STOPPED: TurnEnd = {
  failure: { stopReason: "disconnect", error: "The program has ended while the agent was working." },
  status: "interrupted",
};

export function agentSilent(limitMs: number): TurnEnd {
  const time =
    limitMs < 120_000 ? `${Math.round(limitMs / 1000)} seconds` : `${Math.round(limitMs / 60_000)} minutes`;
  return failed("timeout", `The agent has said nothing for ${time} and was stopped.`);
}

export function agentGone(lastWords: string): TurnEnd {
  const words = lastWords.trim();
  return failed("disconnect", `The agent has ended unexpectedly.${words && ` Its last words:\n${words}`}`);
}

export function agentFailed(error: string): TurnEnd {
  return failed("error", error, errorKind(error));
}

export function notSaved(error: unknown): TurnEnd {
  return failed("error", describeSaveFailure(error));
}

export function describeSaveFailure(error: unknown): string {
  const code = error instanceof Error && "code" in error ? String(error.code) : "";
  return code === "SQLITE_FULL"
    ? "The conversation can't be saved: the disk is full. Make room and try again."
    : `The conversation can't be saved: ${describeError(error)}. Check the disk and try again.`;
}

function failed(stopReason: string, error: string, kind?: string): TurnEnd {
  return { failure: { stopReason, error, ...(kind && { errorKind: kind }) }, status: "failed" };
}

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

export function lastFrame(conversationId: string, end: TurnEnd, outcome: TurnOutcome): ConversationFrame {
  if ("response" in end) return completeFrame(conversationId, end.response, outcome);
  const { error: message, stopReason, errorKind } = end.failure;
  return {
    name: "error",
    payload: {
      message,
      // With it a window shows the failure just as the stored transcript does.
      ...(stopReason && { stopReason }),
      ...(errorKind && { errorKind }),
    },
  };
}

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
const HTTP_STATUS =
  /\b(?:error|status|code|http)\b\D{0,12}\b(4\d\d)\b|\b(4\d\d)\b\s*(?:[{<]|not found|unauthorized|forbidden)/i;

export function errorKind(text: string): string | undefined {
  const found = HTTP_STATUS.exec(text);
  const status = found?.[1] ?? found?.[2];
  return ERROR_KINDS.find(([, test]) => test(text, status))?.[0];
}
