import type { AcpEvent } from "#service-api/events.ts";
import { isPlainObject } from "#transcript/values.ts";

/** The frame that an event's data holds; undefined for a sign of life and for what can't be read. */
export function parseEventFrame(text: string): AcpEvent | undefined {
  let record: unknown;
  try {
    record = JSON.parse(text);
  } catch {
    return undefined;
  }
  const event = isPlainObject(record) ? normalizeEventFrame(record) : undefined;
  return event?.name ? event : undefined;
}

/** Frames come as {name, payload}, older ones as {event, data}. */
export function normalizeEventFrame(record: Record<string, unknown>): AcpEvent {
  return {
    name: String(record.name || record.event || ""),
    payload: "payload" in record ? record.payload : record.data,
  };
}

/** One event that can't be handled must not end the stream for all that follow. */
export function deliverEvent(onEvent: (event: AcpEvent) => void, event: AcpEvent): void {
  try {
    onEvent(event);
  } catch (error) {
    console.error(`The event ${event.name} could not be handled.`, error);
  }
}
