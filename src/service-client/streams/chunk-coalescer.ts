import type { AcpEvent } from "#service-api/events.ts";
import { isPlainObject } from "#transcript/values.ts";

const WINDOW_MS = 40;

const CHUNK_KINDS: readonly unknown[] = ["agent_message_chunk", "agent_thought_chunk"];

interface TextChunk {
  /** Chunks of one message share it. */
  key: string;
  text: string;
  withText(text: string): AcpEvent;
}

/**
 * Joins the small pieces in which agents send text, so that the page draws at most once in a window. Everything else
 * passes at once, after the text that came before it.
 */
export function createChunkCoalescer(
  emit: (event: AcpEvent) => void,
  windowMs = WINDOW_MS,
): { handle(event: AcpEvent): void; flush(): void } {
  let held: TextChunk | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function flush() {
    clearTimeout(timer);
    const run = held;
    held = undefined;
    if (run) emit(run.withText(run.text));
  }

  function handle(event: AcpEvent) {
    const chunk = readTextChunk(event);
    if (chunk && held?.key === chunk.key) {
      held.text += chunk.text;
      return;
    }
    flush();
    if (!chunk) {
      emit(event);
      return;
    }
    held = chunk;
    timer = setTimeout(flush, windowMs);
  }

  return { handle, flush };
}

function readTextChunk({ name, payload }: AcpEvent): TextChunk | undefined {
  if (name !== "session/update" || !isPlainObject(payload) || !isPlainObject(payload.update))
    return undefined;
  const { update } = payload;
  const { content } = update;
  if (!CHUNK_KINDS.includes(update.sessionUpdate) || !isPlainObject(content)) return undefined;
  if (content.type !== "text" || typeof content.text !== "string") return undefined;
  return {
    key: `${payload.sessionId}|${update.sessionUpdate}|${update.messageId ?? ""}`,
    text: content.text,
    withText: (text) => ({
      name,
      payload: { ...payload, update: { ...update, content: { ...content, text } } },
    }),
  };
}
