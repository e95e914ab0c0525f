import { fork } from "node:child_process";
import { once } from "node:events";
import { createWriteStream } from "node:fs";
import { mkdtemp, open, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { monitorEventLoopDelay } from "node:perf_hooks";
import { pipeline } from "node:stream/promises";
import { CloudVantrelClient } from "../../src/vantrel-sdk/cloud/client.ts";
import { LocalPathPolicy } from "../../src/vantrel-sdk/core/local-path-policy.ts";
import { type Figure, median } from "./figure.ts";

const CALLS = 300;
const CALL_ALLOWANCE_MS = 3;
const FILE_MB = 1000;
const CHUNK_BYTES = 5 * 1024 * 1024;
const MOST_MEMORY_MB = 100;
/**
 * The longest time for which the event loop may be held up during both transfers.
 */
const LONGEST_STOP_MS = 100;

/** The remote platform's client beside bare requests to the same stand-in. */
export async function platform(): Promise<Figure[]> {
  const folder = await mkdtemp(join(tmpdir(), "platform-"));
  const standIn = fork(join(import.meta.dirname, "..", "..", "test", "stand-ins", "platform.ts"), {
    silent: true,
  });
  try {
    const [address] = (await once(standIn, "message")) as [string];
    const signIn = { backendBaseUrl: address, username: "practice", password: "practice" };
    const client = await CloudVantrelClient.login({
      ...signIn,
      credentialsPath: join(folder, "config.json"),
    });
    return [await oneCall(client), ...(await largeFile(client, folder))];
  } finally {
    standIn.kill();
    await rm(folder, { recursive: true, force: true });
  }
}

async function oneCall(client: CloudVantrelClient): Promise<Figure> {
  const { headers, address } = await bareRequest(client);
  const [bare, measured]: [number[], number[]] = [[], []];
  // Alternating the two kinds lets both medians see the same state of the machine.
  for (let call = 0; call < CALLS; call++) {
    bare.push(
      await timed(
        async () => void (await (await fetch(`${address}/api/v1/user/detail`, { headers })).json()),
      ),
    );
    measured.push(await timed(() => client.users.getCurrent({ refresh: true })));
  }
  return {
    what: "A call to the platform through a connected client",
    measured: median(measured),
    limit: median(bare) + CALL_ALLOWANCE_MS,
    unit: "ms",
  };
}

/**
 * The order matters: the plain download at the end fetches the file that the client's upload has
 * put there. The plain transfers stay outside the watch, so memory and stops are those of the
 * client's work alone.
 */
async function largeFile(client: CloudVantrelClient, folder: string): Promise<Figure[]> {
  const source = join(folder, "large.bin");
  const file = await open(source, "w");
  // Written piece by piece, since the file as a whole would spoil the memory reading.
  const piece = Buffer.alloc(1_000_000, "platform");
  for (let written = 0; written < FILE_MB; written++) await file.write(piece);
  await file.close();
  const { headers, address } = await bareRequest(client);
  const policy = new LocalPathPolicy([folder]);

  const bareUp = await timed(() => bareUpload(source, `${address}/api/v1/file/upload`, headers));
  const watched = await watchedWork(async () => {
    const up = await timed(() =>
      client.files.upload(source, "/bench", policy, { pollIntervalMilliseconds: 10 }),
    );
    const down = await timed(() =>
      client.files.download("/bench/large.bin", join(folder, "copy.bin"), policy),
    );
    return { up, down };
  });
  const token = Buffer.from("/bench/large.bin").toString("base64url");
  const bareDown = await timed(async () => {
    const { body } = await fetch(`${address}/api/v1/file/download/${token}`, { headers });
    // The pipeline ends when the last byte has been written to the file, and it reads no faster
    // than the disk takes the data.
    if (body) await pipeline(body, createWriteStream(join(folder, "bare.bin")));
  });
  // Transfers may take twice as long as the plain ones: 4 s for a plain upload allow 8 s.
  return [
    { what: "A file of 1 GB to the platform", measured: watched.up, limit: 2 * bareUp, unit: "ms" },
    { what: "A file of 1 GB from the platform", measured: watched.down, limit: 2 * bareDown, unit: "ms" },
    { what: "Memory for both", measured: watched.memoryMb, limit: MOST_MEMORY_MB, unit: "MB" },
    { what: "The longest stop of other work", measured: watched.stopMs, limit: LONGEST_STOP_MS, unit: "ms" },
  ];
}

/**
 * The work must give an object, because the two readings are added to its fields. Memory is the
 * highest reading above the first, taken every 20 ms, in millions of bytes.
 */
async function watchedWork<T>(work: () => Promise<T>): Promise<T & { memoryMb: number; stopMs: number }> {
  const before = process.memoryUsage().rss;
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, process.memoryUsage().rss);
  }, 20);
  const delays = monitorEventLoopDelay({ resolution: 5 });
  delays.enable();
  const result = await work();
  delays.disable();
  clearInterval(watch);
  // The delay comes in nanoseconds, so dividing by a million gives milliseconds.
  return { ...result, memoryMb: (most - before) / 1e6, stopMs: delays.max / 1e6 };
}

/** The same bytes in the same pieces, and nothing else. */
async function bareUpload(source: string, address: string, headers: Record<string, string>): Promise<void> {
  const file = await open(source);
  const buffer = Buffer.alloc(CHUNK_BYTES);
  for (let index = 0; ; index++) {
    // Each piece is read from its own position: index 2 starts at byte 10,485,760. Reading at the
    // end of the file gives 0 bytes and ends the loop, so an empty file sends nothing.
    const { bytesRead } = await file.read(buffer, 0, CHUNK_BYTES, index * CHUNK_BYTES);
    if (bytesRead === 0) break;
    const body = new FormData();
    body.append("file_tag", "bare");
    body.append("chunk_index", String(index));
    // The last piece is shorter: after 190 full ones, 3,852,800 bytes remain of the 1 GB. A Blob
    // copies its bytes, which is why one buffer can serve every round.
    body.append("chunk", new Blob([buffer.subarray(0, bytesRead)]));
    // Waits for the whole answer, so pieces go one after another.
    await (await fetch(address, { method: "POST", headers, body })).text();
  }
  await file.close();
}

/**
 * Uses the token and address of the signed-in client, so both sides ask the same platform as the
 * same user.
 */
async function bareRequest(client: CloudVantrelClient) {
  const { access_token: token } = await client.credentialProvider.get();
  return {
    address: client.backendBaseUrl,
    headers: { Authorization: `Bearer ${token}`, "vantrel-api": "true" },
  };
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}
