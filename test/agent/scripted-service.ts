import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { json } from "node:stream/consumers";

/** One request, with the verbs that a test needs to answer it well or badly. */
export interface Exchange {
  method: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingMessage["headers"];
  body: unknown;
  answer(value: unknown, status?: number): void;
  /** Opens an event stream; call it before the others. */
  open(): void;
  /** Writes this line for line, as one event. */
  write(...lines: string[]): void;
  /** One frame of a conversation. */
  frame(name: string, payload: unknown, id?: string): void;
  end(): void;
  /** Breaks the connection off. */
  cut(): void;
  /** Settles when the connection is over, whoever ended it. */
  closed: Promise<void>;
}

/** An HTTP server that answers as the test says. */
export async function startScriptedService(
  script: (exchange: Exchange) => void,
): Promise<{ origin: string; stop(): Promise<void> }> {
  const server = createServer(async (request, response) => {
    response.setHeaders(
      new Headers({
        "access-control-allow-origin": request.headers.origin ?? "*",
        "access-control-allow-headers": "content-type, last-event-id",
      }),
    );
    if (request.method === "OPTIONS") response.end();
    else script(await toExchange(request, response));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    stop: () =>
      new Promise((resolve) => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}

async function toExchange(request: IncomingMessage, response: ServerResponse): Promise<Exchange> {
  const url = new URL(request.url ?? "/", "http://service");
  const write = (...lines: string[]) => void response.write(`${lines.join("\n")}\n\n`);
  return {
    method: request.method ?? "",
    path: url.pathname,
    query: url.searchParams,
    headers: request.headers,
    body: request.headers["content-type"]?.includes("json") ? await json(request) : undefined,
    answer(value, status = 200) {
      response.writeHead(status, { "content-type": "application/json" });
      response.end(value === undefined ? "" : JSON.stringify(value));
    },
    open() {
      response.writeHead(200, { "content-type": "text/event-stream" });
      response.flushHeaders();
    },
    write,
    frame: (name, payload, id) =>
      write(...(id ? [`id: ${id}`] : []), `data: ${JSON.stringify({ name, payload })}`),
    end: () => void response.end(),
    cut: () => void response.destroy(),
    closed: new Promise((resolve) => response.once("close", resolve)),
  };
}
