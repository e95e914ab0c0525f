/*
 * Opens one event stream for the whole service and hands on each readable event, until the
 * returned function is called or the service refuses or closes the stream. Lost connections are
 * retried on the same leased address, which is given back when the stream ends.
 */
import { fetchEventSource } from "@microsoft/fetch-event-source";
import type { AcpEvent } from "#service-api/events.ts";
import { joinUrl } from "../client/service-address.ts";
import { deliverEvent } from "./event-frames.ts";
import { leaseStreamAddress } from "./stream-address.ts";
import { FatalEventsError, retryUnlessFatal } from "./stream-retry.ts";

/**
 * Follows what happens to all conversations. `onOpen` is called at every opening, since events in between are lost, and
 * `onLost` whenever the connection is gone and looked for again.
 */
export function subscribeGlobalEvents(
  baseUrl: string,
  onEvent: (event: AcpEvent) => void,
  onOpen?: () => void,
  onLost?: () => void,
): () => void {
  const address = leaseStreamAddress(baseUrl);
  const subscription = new AbortController();

  fetchEventSource(joinUrl(address.baseUrl, "/api/events"), {
    signal: subscription.signal,
    openWhenHidden: true,
    async onopen(response) {
      if (!response.ok) {
        throw new FatalEventsError(`global events channel failed with status ${response.status}`);
      }
      onOpen?.();
    },
    onmessage({ event: name, data }) {
      // One piece of the answer can hold several events, and the caller may unsubscribe while
      // handling the first.
      if (subscription.signal.aborted) return;
      const event = parseGlobalEvent(name, data);
      if (event) deliverEvent(onEvent, event);
    },
    onerror: retryUnlessFatal(onLost),
  })
    .catch((error: unknown) => console.error("The service's events have ended.", error))
    .finally(address.release);

  return () => subscription.abort();
}

/**
 * The name comes from the stream's event field, the payload from its data. Empty data gives {},
 * while a missing name or broken JSON skips that one event.
 */
function parseGlobalEvent(name: string, data: string): AcpEvent | undefined {
  if (!name) return undefined;
  try {
    return { name, payload: data ? JSON.parse(data) : {} };
  } catch {
    return undefined;
  }
}
