/*
 * Gives the settings clients one way to call the service: `createJsonFetcher` binds a base address
 * and returns a function that yields parsed JSON or throws JsonCallError. `jsonBody` and
 * `fileBody` build the request options to pass to it.
 */
import type { FailureValues, FailureWords } from "#service-api/failures.ts";
import { readFailure } from "./failure-text.ts";
import { joinUrl } from "./service-address.ts";

export type JsonFetcher = <T = void>(path: string, init?: RequestInit) => Promise<T>;

/** A settings page's call has failed. */
export class JsonCallError extends Error {
  override name = "JsonCallError";
  readonly code: string | undefined;
  readonly values: FailureValues | undefined;

  constructor({ error, code, values }: FailureWords) {
    super(error);
    this.code = code;
    this.values = values;
  }
}

/** Calls of the settings pages. They expect JSON, so that a page of a proxy in between never passes for an answer. */
export function createJsonFetcher(baseUrl: string): JsonFetcher {
  return async <T>(path: string, init?: RequestInit) => {
    const response = await fetch(joinUrl(baseUrl, path), init);
    // Must come before the content type check, since an answer without content would fail there.
    if (response.status === 204) return undefined as T;
    if (!response.ok) {
      // An error body that isn't JSON counts as empty, so the fallback text stands; otherwise
      // `readFailure` overrides only the fields it found.
      const body: unknown = await response.json().catch(() => ({}));
      const fallback = `${init?.method ?? "GET"} ${path} failed: ${response.status}`;
      throw new JsonCallError({ error: fallback, ...readFailure(body) });
    }
    const contentType = response.headers.get("content-type");
    // Matches by inclusion because the header may carry a suffix, as in "application/json;
    // charset=utf-8".
    if (!contentType?.includes("application/json")) {
      throw new JsonCallError({
        error: `${init?.method ?? "GET"} ${path} 返回了非 JSON 响应(content-type: ${contentType ?? "缺失"})`,
        code: contentType ? "not_json" : "not_json_untyped",
        values: { call: `${init?.method ?? "GET"} ${path}`, type: contentType ?? "" },
      });
    }
    return (await response.json()) as T;
  };
}

export function jsonBody(method: string, body: unknown): RequestInit {
  return { method, headers: { "content-type": "application/json" }, body: JSON.stringify(body) };
}

/**
 * Sets no content type, because `fetch` must add the multipart one with its boundary itself.
 */
export function fileBody(file: File): RequestInit {
  const body = new FormData();
  body.append("file", file);
  return { method: "POST", body };
}
