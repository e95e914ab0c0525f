import { randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { SchemeRequest, SchemeResponse } from "../port.ts";

const SECRET_HEADER = "x-shell-secret";
const ADDRESS_HEADER = "x-shell-address";

/**
 * Sends answers to the browser piece by piece, which its protocol can't. The requests come here only by way of the
 * shell, which adds a secret: any web site and every user of the machine can reach this port, and gets nothing from it.
 */
export class StreamServer {
  readonly #answer: (request: SchemeRequest) => Promise<SchemeResponse>;
  readonly #secret = randomBytes(32).toString("hex");
  #address: Promise<string> | undefined;

  constructor(answer: (request: SchemeRequest) => Promise<SchemeResponse>) {
    this.#answer = answer;
  }

  /** Where the browser finds the answer to a page's request for `url`, and what it must send along. */
  async route(url: string, headers: Record<string, string>) {
    this.#address ??= this.#listen();
    return {
      url: await this.#address,
      headers: { ...headers, [SECRET_HEADER]: this.#secret, [ADDRESS_HEADER]: encodeURIComponent(url) },
    };
  }

  async #listen(): Promise<string> {
    // Takes long to load, and no window needs it to open.
    const { createServer } = await import("node:http");
    const server = createServer((request, response) => {
      this.#serve(request, response).catch((error) => {
        // A page that has heard enough hangs up; anything else is worth knowing.
        if (!response.destroyed) console.error("A streamed answer broke off:", error);
        response.destroy();
      });
    });
    server.unref();
    await once(server.listen(0, "127.0.0.1"), "listening");
    return `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { [SECRET_HEADER]: secret, [ADDRESS_HEADER]: address, ...headers } = request.headers;
    if (!this.#isSecret(secret) || typeof address !== "string") {
      response.writeHead(403).end();
      return;
    }
    const answer = await this.#answer({
      url: decodeURIComponent(address),
      method: request.method ?? "GET",
      headers: headers as Record<string, string>,
    });
    response.writeHead(answer.status, answer.headers);
    if (answer.body instanceof ReadableStream)
      await pipeline(Readable.fromWeb(answer.body as never), response);
    else response.end(answer.body);
  }

  #isSecret(value: unknown): boolean {
    const given = Buffer.from(String(value));
    return given.length === this.#secret.length && timingSafeEqual(given, Buffer.from(this.#secret));
  }
}
