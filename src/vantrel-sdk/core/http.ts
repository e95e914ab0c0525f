import { Agent, fetch, type RequestInit, type Response } from "undici";
import { codeOf, VantrelApiError, VantrelError } from "./errors.ts";
import { trustSystemAuthorities } from "./trusted-authorities.ts";

export type HttpCall = (address: string | URL, request?: RequestInit) => Promise<Response>;

const agents = new Map<boolean, Agent>();

/** One kept agent for each answer to "are certificates checked?", so that calls share their connections. */
export function agentWithSslVerification(verify: boolean): Agent {
  let agent = agents.get(verify);
  if (!agent) {
    trustSystemAuthorities();
    agent = new Agent({ connect: { rejectUnauthorized: verify } });
    agents.set(verify, agent);
  }
  return agent;
}

export function fetchWithSslVerification(verify: boolean): HttpCall {
  const dispatcher = agentWithSslVerification(verify);
  return (address, request) => fetch(address, { ...request, dispatcher });
}

interface Call {
  address: string;
  message: (cause: unknown) => string;
  service?: string;
  action?: string;
}

/**
 * Runs a step that needs the platform's answer: the request, or the reading of what comes back. Without an answer nobody
 * may repeat the call, since the platform may have done what it asked for, and bills it.
 */
export async function answered<T>(call: Call, step: () => Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (cause) {
    if (cause instanceof VantrelError) throw cause;
    throw new VantrelApiError(call.message(cause), {
      service: call.service,
      action: call.action,
      cause,
      details: {
        endpoint: call.address,
        response_received: false,
        outcome_unknown: true,
        cause: describeCause(cause),
      },
    });
  }
}

const UNREACHED = [
  "ECONNREFUSED",
  "ENOTFOUND",
  "EAI_AGAIN",
  "EHOSTUNREACH",
  "ENETUNREACH",
  "UND_ERR_CONNECT_TIMEOUT",
];
const SILENT = ["UND_ERR_HEADERS_TIMEOUT", "UND_ERR_BODY_TIMEOUT"];

export function callTo(address: string) {
  return { address, message: unansweredMessage };
}

/** Only where no connection came about is it certain that nothing has been done. */
export function unansweredMessage(cause: unknown): string {
  const code = networkCodeOf(cause) ?? "";
  if (UNREACHED.includes(code))
    return `无法连接岚序 Backend（${code}），本次请求未送达，请检查网络或 Backend 地址`;
  if (SILENT.includes(code)) return `岚序 Backend 长时间没有响应（${code}），调用结果未知`;
  if (/CERT|SSL|TLS/.test(code)) return `岚序 Backend 的 TLS 证书无法验证（${code}），本次请求未送达`;
  return "请求未收到 HTTP 响应，调用结果未知";
}

/** The system's or the HTTP client's code, however deep it lies. */
export function networkCodeOf(error: unknown): string | undefined {
  for (let at = error; at instanceof Error; at = at.cause) {
    const code = codeOf(at);
    if (code) return code;
    if (at instanceof AggregateError) return networkCodeOf(at.errors[0]);
  }
  return undefined;
}

/** A failure as plain data, for agents: JSON knows neither errors nor circles. */
export function describeCause(value: unknown, above: readonly unknown[] = []): unknown {
  if (typeof value === "bigint") return String(value);
  if (typeof value !== "object" || value === null) return value;
  if (above.includes(value)) return "[Circular]";
  const inside = (part: unknown) => describeCause(part, [...above, value]);
  if (Array.isArray(value)) return value.map(inside);
  const described: Record<string, unknown> = Object.create(null);
  const told = value instanceof Error ? ["name", "message", "cause"] : [];
  for (const name of told) {
    const part = (value as unknown as Record<string, unknown>)[name];
    if (name !== "cause" || part !== undefined) described[name] = inside(part);
  }
  for (const name of Object.keys(value)) {
    if (told.includes(name)) continue;
    try {
      described[name] = inside((value as Record<string, unknown>)[name]);
    } catch {
      described[name] = "[Unable to serialize value]";
    }
  }
  return described;
}
