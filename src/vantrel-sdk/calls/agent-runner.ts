/*
 * Sends one HTTP request to the runner address found on an instance record and returns the parsed
 * JSON answer. `askRunner` checks the endpoint, builds the address and makes the call inside
 * `answered`; a status outside 200 to 299 becomes a `VantrelApiError`, whose fields depend on the
 * calling side.
 */
import type { RequestInit, Response } from "undici";
import { platformCode, requestIdOf } from "../core/envelope.ts";
import { VantrelApiError } from "../core/errors.ts";
import { answered, type HttpCall } from "../core/http.ts";
import { isRecord, type Wire } from "../core/values.ts";

const MOST_ERROR_TEXT = 65_536;

/** Sessions and instances read a runner's refusal a little differently, as their callers know it. */
export type RunnerCaller = "instances" | "sessions";

/** Speaks to the program behind a managed agent's instance; it is no part of the platform's own API. */
export async function askRunner(
  fetch: HttpCall,
  caller: RunnerCaller,
  instance: Wire,
  instanceId: string,
  path: string,
  request?: RequestInit,
): Promise<unknown> {
  const endpoint = instance.runner_endpoint;
  if (typeof endpoint !== "string" || !endpoint)
    throw new Error(`Managed Agent 实例未运行或 Runner 未就绪：${instanceId}`);
  const address = runnerAddress(endpoint, path);
  const message = () => "AgentRunner 请求未收到 HTTP 响应，调用结果未知";
  return answered({ address, message, service: "agent-runner" }, async () => {
    const response = await fetch(address, request);
    if (!response.ok) throw await runnerApiError(response, caller);
    const text = await response.text();
    // A success with an empty body counts as an empty record, since `JSON.parse` would throw on
    // it.
    return text ? JSON.parse(text) : {};
  });
}

export function runnerAddress(endpoint: string, path: string): string {
  // Without the closing slash, URL resolution would drop the endpoint's last segment: `/run` with
  // `logs` gives `/logs`, but `/run/` gives `/run/logs`.
  return new URL(path, endpoint.endsWith("/") ? endpoint : `${endpoint}/`).href;
}

export function jsonRequest(method: string, body: Wire): RequestInit {
  return { method, headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) };
}

async function runnerApiError(response: Response, caller: RunnerCaller): Promise<VantrelApiError> {
  const isSession = caller === "sessions";
  const whole = await response.text();
  // JSON that is cut here no longer parses, so the cut text itself becomes the message and the
  // details.
  const text = isSession ? whole.slice(0, MOST_ERROR_TEXT) : whole;
  let parsed: unknown;
  try {
    parsed = JSON.parse(text);
  } catch {}
  const record = isRecord(parsed) ? parsed : undefined;
  // For sessions an empty string counts as an answer and stops the `??` chain; for instances it
  // falls through to the next source.
  const told = (value: unknown) => (typeof value === "string" && (value || isSession) ? value : undefined);
  return new VantrelApiError(
    told(record?.message) ?? (text || `AgentRunner 请求失败：HTTP ${response.status}`),
    {
      statusCode: response.status,
      apiCode: told(record?.error_code) ?? (isSession ? undefined : platformCode(record?.code)),
      requestId: told(record?.request_id) ?? requestIdOf(response),
      service: "agent-runner",
      details: (isSession ? parsed : record) ?? text,
    },
  );
}
