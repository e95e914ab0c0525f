import { joinUrl } from "./service-address.ts";
import { textField } from "./service-errors.ts";

export type JsonFetcher = <T = void>(path: string, init?: RequestInit) => Promise<T>;

/** Calls of the settings pages. They expect JSON, so that a page of a proxy in between never passes for an answer. */
export function createJsonFetcher(baseUrl: string): JsonFetcher {
  return async <T>(path: string, init?: RequestInit) => {
    const response = await fetch(joinUrl(baseUrl, path), init);
    if (response.status === 204) return undefined as T;
    if (!response.ok) {
      const body: unknown = await response.json().catch(() => ({}));
      const fallback = `${init?.method ?? "GET"} ${path} failed: ${response.status}`;
      throw new Error(textField(body, "error") ?? fallback);
    }
    const contentType = response.headers.get("content-type");
    if (!contentType?.includes("application/json")) {
      throw new Error(
        `${init?.method ?? "GET"} ${path} 返回了非 JSON 响应(content-type: ${contentType ?? "缺失"})`,
      );
    }
    return (await response.json()) as T;
  };
}

export function jsonBody(method: string, body: unknown): RequestInit {
  return { method, headers: { "content-type": "application/json" }, body: JSON.stringify(body) };
}

export function fileBody(file: File): RequestInit {
  const body = new FormData();
  body.append("file", file);
  return { method: "POST", body };
}
