import { fetchEventSource } from "@microsoft/fetch-event-source";
import type { AcpEvent, ConversationFrames, PromptResponse } from "#service-api/events.ts";
import type { FailureValues } from "#service-api/failures.ts";
import { nonEmptyString } from "#transcript/values.ts";
import { joinUrl } from "../client/service-address.ts";
import { createChunkCoalescer } from "./chunk-coalescer.ts";
import { deliverEvent, parseEventFrame } from "./event-frames.ts";
import { createInactivityWatchdog } from "./inactivity-watchdog.ts";
import { leaseStreamAddress } from "./stream-address.ts";

export interface PromptBlock {
  type: string;
  text?: string;
  [key: string]: unknown;
}

export interface PromptInput {
  prompt: PromptBlock[];
  /** Absolute paths of files that the service has stored. */
  files?: string[];
}

export type TurnResponse = PromptResponse & { sessionId: string };

/** The service reported that the turn has failed, and perhaps how. */
export class TurnStreamError extends Error {
  override name = "TurnStreamError";
  readonly stopReason: string | undefined;
  readonly errorKind: string | undefined;
  readonly code: string | undefined;
  readonly values: FailureValues | undefined;

  constructor({ message, stopReason, errorKind, errorCode, errorValues }: ConversationFrames["error"]) {
    super(message || "Stream error");
    this.stopReason = stopReason;
    this.errorKind = errorKind;
    this.code = errorCode;
    this.values = errorValues;
  }
}

/** The service can't be heard any more. The turn may go on there, or have ended with it. */
export class ConnectionLostError extends Error {
  override name = "ConnectionLostError";
}

/**
 * Sends a prompt and hands on what the agent does until the turn is over. The request is never repeated: the service
 * would take a second one for a second prompt.
 */
export function postMessageStream(
  baseUrl: string,
  conversationId: string,
  { prompt, files = [] }: PromptInput,
  { onEvent }: { onEvent: (event: AcpEvent) => void },
): Promise<TurnResponse> {
  return new Promise((resolve, reject) => {
    const address = leaseStreamAddress(baseUrl);
    const request = new AbortController();
    const coalescer = createChunkCoalescer((event) => deliverEvent(onEvent, event));
    const watchdog = createInactivityWatchdog(() =>
      fail(new ConnectionLostError("Stream inactive: no frames received from server")),
    );
    let hasEnded = false;

    function end(settle: () => void) {
      if (hasEnded) return;
      hasEnded = true;
      watchdog.stop();
      coalescer.flush();
      settle();
      request.abort();
      address.release();
    }
    const fail = (error: unknown) =>
      end(() => reject(error instanceof Error ? error : new Error(String(error))));

    fetchEventSource(
      joinUrl(address.baseUrl, `/api/conversations/${encodeURIComponent(conversationId)}/messages`),
      {
        method: "POST",
        headers: { "content-type": "application/json" },
        body: JSON.stringify({ content: joinPromptText(prompt), files }),
        signal: request.signal,
        openWhenHidden: true,
        onmessage({ data }) {
          // What follows the end in the same piece of the answer is still handed in.
          if (hasEnded) return;
          watchdog.touch();
          const event = parseEventFrame(data);
          if (event?.name === "error") {
            fail(new TurnStreamError((event.payload ?? {}) as ConversationFrames["error"]));
          } else if (event) {
            coalescer.handle(event);
            if (event.name !== "session/prompt/complete") return;
            const { response } = event.payload as ConversationFrames["session/prompt/complete"];
            end(() => resolve({ ...response, sessionId: conversationId }));
          }
        },
        onclose: () => fail(new ConnectionLostError("Stream closed before the turn completed")),
        onerror(error) {
          // So the browser calls a request that found nobody, or was cut.
          throw error instanceof TypeError ? new ConnectionLostError(error.message) : error;
        },
      },
    ).catch(fail);
  });
}

export function joinPromptText(prompt: readonly PromptBlock[]): string {
  return prompt.flatMap((block) => (block.type === "text" && nonEmptyString(block.text)) || []).join("\n");
}
