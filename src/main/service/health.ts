/*
 * Asks over HTTP whether the service is well, once or again and again until it is. The waiting
 * form builds on the single probe, which turns failures into values, so that only the time limit
 * or the caller's signal ends the wait with an error.
 */
import { setTimeout as wait } from "node:timers/promises";
import { errorText } from "../log/bounded-fields.ts";

const PROBE_LIMIT_MS = 2000;
const PAUSE_MS = 50;
const HEALTH_LIMIT_MS = 30_000;

export interface Health {
  ok: boolean;
  status?: number;
  error?: string;
}

/** Never fails: where nothing answers, that is the answer. */
export async function checkServerHealth(url: string): Promise<Health> {
  try {
    const answer = await fetch(url, { signal: AbortSignal.timeout(PROBE_LIMIT_MS) });
    // Only the status counts, but a body left unread could keep the connection occupied.
    await answer.body?.cancel();
    return { ok: answer.ok, status: answer.status };
  } catch (error) {
    return { ok: false, error: errorText(error) };
  }
}

export async function waitForServer(url: string, signal?: AbortSignal): Promise<void> {
  const limit = Date.now() + HEALTH_LIMIT_MS;
  for (;;) {
    signal?.throwIfAborted();
    const health = await checkServerHealth(url);
    if (health.ok) return;
    // Looked at only after a failed probe, so a last probe may overrun the limit: the wait can
    // take about 32 s.
    if (Date.now() > limit) {
      const reason = health.error ?? `it answered with status ${health.status}`;
      throw new Error(
        `The background service did not become healthy within ${HEALTH_LIMIT_MS / 1000} s: ${reason}`,
      );
    }
    await wait(PAUSE_MS);
  }
}
