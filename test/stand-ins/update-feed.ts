/** The web server from which installed programs update themselves, with the troubles that such servers have. */
import { once } from "node:events";
import { createReadStream, existsSync, statSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { Transform } from "node:stream";

export interface UpdateFeed {
  url: string;
  /** What has been asked for, with the place in the file where it was gone on. */
  asked: { name: string; from: number }[];
  /** Bytes of files that have been sent. */
  sent(): number;
  /** Happens to every file of at least this size, until it's set to undefined. */
  trouble: { atBytes: number; what: "lost connection" | "changed byte" | "silence" } | undefined;
  close(): Promise<void>;
}

export async function startUpdateFeed(folder: string): Promise<UpdateFeed> {
  let sent = 0;
  const server = createServer((request, response) => {
    const name = decodeURIComponent(request.url ?? "").slice(1);
    const file = join(folder, name);
    if (!existsSync(file)) {
      response.writeHead(404).end();
      return;
    }
    const { size } = statSync(file);
    const from = Number(/^bytes=(\d+)-$/.exec(request.headers.range ?? "")?.[1] ?? 0);
    feed.asked.push({ name, from });
    response.writeHead(from > 0 ? 206 : 200, { "content-length": size - from });
    createReadStream(file, { start: from })
      .pipe(troubled(from, size, response))
      .pipe(response);
  });

  function troubled(from: number, size: number, response: ServerResponse): Transform {
    const trouble = feed.trouble && size >= feed.trouble.atBytes ? feed.trouble : undefined;
    let at = from;
    return new Transform({
      transform(chunk: Buffer, _encoding, done) {
        const place = trouble ? trouble.atBytes - 1 - at : -1;
        at += chunk.length;
        sent += chunk.length;
        if (!trouble || place < 0 || place >= chunk.length) {
          done(null, chunk);
        } else if (trouble.what === "changed byte") {
          const changed = Buffer.from(chunk);
          changed[place] = (changed[place] ?? 0) ^ 1;
          done(null, changed);
        } else {
          response.write(chunk.subarray(0, place), () => {
            if (trouble.what === "lost connection") response.destroy();
          });
        }
      },
    });
  }

  await once(server.listen(0, "127.0.0.1"), "listening");
  const feed: UpdateFeed = {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    asked: [],
    sent: () => sent,
    trouble: undefined,
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  };
  return feed;
}
