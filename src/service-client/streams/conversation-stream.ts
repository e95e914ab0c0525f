/*
 * Keeps one conversation's event stream going by replacing its request whenever that falls silent.
 * The requests share a leased address and the id of the last frame, while each has its own
 * watchdog and abort controller. Lost connections are retried within a request; a refusal or an
 * orderly close by the service ends the subscription.
 */
import { fetchEventSource } from "@microsoft/fetch-event-source";
import type { AcpEvent } from "#service-api/events.ts";
import { joinUrl } from "../client/service-address.ts";
import { deliverEvent, parseEventFrame } from "./event-frames.ts";
import { createInactivityWatchdog } from "./inactivity-watchdog.ts";
import { leaseStreamAddress } from "./stream-address.ts";
import { FatalEventsError, retryUnlessFatal } from "./stream-retry.ts";

export type ConnectionStatus = "connected" | "reconnecting";

export interface ConversationEventsOptions {
  onEvent: (event: AcpEvent) => void;
  /** Ends the subscription. */
  signal: AbortSignal;
  onStatus?: (status: ConnectionStatus) => void;
}

/**
 * Follows a conversation until the signal is aborted, whoever starts its turns. After a lost connection or a long silence
 * it goes on behind the last frame that it has seen.
 */
export function subscribeConversationEvents(
  baseUrl: string,
  conversationId: string,
  { onEvent, signal, onStatus }: ConversationEventsOptions,
): void {
  // A signal that is already aborted fires no further event, so an address leased now would never
  // be released.
  if (signal.aborted) return;
  const address = leaseStreamAddress(baseUrl);
  signal.addEventListener("abort", address.release, { once: true });
  const url = joinUrl(address.baseUrl, `/api/conversations/${encodeURIComponent(conversationId)}/events`);
  let lastId = "";
  open();

  function open() {
    const silence = new AbortController();
    const request = AbortSignal.any([signal, silence.signal]);
    const watchdog = createInactivityWatchdog(() => {
      // Aborted before the next request opens, so that late frames of this one are dropped and its
      // end leaves the shared address alone.
      silence.abort();
      onStatus?.("reconnecting");
      open();
    });
    request.addEventListener("abort", watchdog.stop, { once: true });

    fetchEventSource(lastId ? `${url}?after=${encodeURIComponent(lastId)}` : url, {
      signal: request,
      openWhenHidden: true,
      async onopen(response) {
        if (!response.ok) throw new FatalEventsError(`events channel failed with status ${response.status}`);
        watchdog.touch();
        onStatus?.("connected");
      },
      onmessage({ id, data }) {
        if (request.aborted) return;
        watchdog.touch();
        // Noted before parsing, so a frame that can't be read isn't asked for again. A frame
        // without an id keeps the earlier one: after id 7 and then none, a new request asks for
        // ?after=7.
        if (id) lastId = id;
        const event = parseEventFrame(data);
        if (event) deliverEvent(onEvent, event);
      },
      onerror: retryUnlessFatal(() => onStatus?.("reconnecting")),
    })
      .catch((error: unknown) => console.error("The conversation's events have ended.", error))
      .finally(() => {
        // Either a successor is using the address, or the caller's abort has released it.
        if (request.aborted) return;
        // The service has ended the stream for good.
        watchdog.stop();
        address.release();
      });
  }
}
