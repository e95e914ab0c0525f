import type { SchemeOptions, SchemeRequest, SchemeResponse, ShellSchemes } from "../port.ts";
import { readFileResponse } from "./file-response.ts";
import { StreamServer } from "./stream-server.ts";

type Handler = (request: SchemeRequest) => Promise<SchemeResponse>;

/**
 * The program's own schemes. The browser can't be taught a scheme from outside, so it knows each of their hosts by a
 * name below "localhost", which it counts as secure and looks up nowhere. Everyone else sees only the program's own
 * addresses.
 */
export class Schemes implements ShellSchemes {
  #schemes = new Map<string, SchemeOptions>();
  #handlers = new Map<string, Handler>();
  #streams = new StreamServer((request) => this.answer(request));

  register(schemes: SchemeOptions[]): void {
    for (const scheme of schemes) this.#schemes.set(scheme.scheme, scheme);
  }

  handle(scheme: string, handler: Handler): void {
    this.#handlers.set(scheme, handler);
  }

  serveFile(path: string, request: SchemeRequest): Promise<SchemeResponse> {
    return readFileResponse(path, request);
  }

  browserUrl(url: string): string {
    const [, scheme = "", host, rest] = /^([^:/?#]+):\/\/([^/?#]*)(.*)$/s.exec(url) ?? [];
    return this.#schemes.has(scheme) ? `http://${host}.${scheme}.localhost${rest}` : url;
  }

  /** The address that the program knows for one of the browser's. */
  programUrl(url: string): string {
    const [, host, scheme = "", rest] = /^http:\/\/([^/?#:]+)\.([^/?#:.]+)\.localhost(.*)$/s.exec(url) ?? [];
    return this.#schemes.has(scheme) ? `${scheme}://${host}${rest}` : url;
  }

  /** The scheme that one of the program's addresses belongs to, if it's one of those registered here. */
  of(programUrl: string): SchemeOptions | undefined {
    return this.#schemes.get(programUrl.slice(0, programUrl.indexOf(":")));
  }

  /** Matches the browser's addresses of all schemes, and perhaps some others. */
  get patterns(): string[] {
    return [...this.#schemes.keys()].map((scheme) => `http://*.${scheme}.localhost/*`);
  }

  /** Where the browser gets a streamed answer. */
  streamFrom(programUrl: string, headers: Record<string, string>) {
    return this.#streams.route(programUrl, headers);
  }

  async answer(request: SchemeRequest): Promise<SchemeResponse> {
    const handler = this.#handlers.get(this.of(request.url)?.scheme ?? "");
    if (!handler) return plainResponse(404, "Not Found");
    try {
      return await handler(request);
    } catch (error) {
      console.error(`No answer to ${request.url}:`, error);
      return plainResponse(500, "Internal Error");
    }
  }
}

export function plainResponse(status: number, body: string): SchemeResponse {
  return { status, headers: { "content-type": "text/plain; charset=utf-8" }, body };
}
