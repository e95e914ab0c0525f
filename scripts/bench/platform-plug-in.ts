import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, writeFileSync } from "node:fs";
import { open } from "node:fs/promises";
import { type AddressInfo, createServer } from "node:net";
import { join } from "node:path";
import { CloudVantrelClient } from "../../src/vantrel-sdk/cloud/client.ts";
import { LocalPathPolicy } from "../../src/vantrel-sdk/core/local-path-policy.ts";
import { openConversation, startServiceWithAgents } from "../../test/fixtures/agents-service.ts";
import { scratchFolder, startService, type TestService } from "../../test/fixtures/service.ts";
import { NATIVE_MODULE, SERVICE } from "../build.ts";
import { type Figure, median } from "./figure.ts";
import { memoryOf } from "./process-memory.ts";

const CALLS = 300;
const CALL_ALLOWANCE_MS = 3;
const FILE_MB = 1000;
const MOST_MEMORY_MB = 100;
const ROUNDS = 5;
const UNREACHABLE_ALLOWANCE_MS = 2000;
const PROXY = "/api/plugins/vantrel/proxy";

/** What the platform costs pages that use it, and agents that don't. */
export async function platformPlugIn(): Promise<Figure[]> {
  // One part ends before the other starts, so they don't compete for the machine.
  return [...(await throughProxy()), ...(await firstAnswers())];
}

async function throughProxy(): Promise<Figure[]> {
  const home = scratchFolder();
  const standIn = fork(join(import.meta.dirname, "..", "..", "test", "stand-ins", "platform.ts"), {
    silent: true,
  });
  const [address] = (await once(standIn, "message")) as [string];
  // The credentials go into the home folder that the service is given next, so signing in has to
  // come before the start of the service.
  const client = await CloudVantrelClient.login({
    backendBaseUrl: address,
    username: "practice",
    password: "practice",
    credentialsPath: join(home, ".vantrel", "config.json"),
  });
  const entry = join(SERVICE, "index.js");
  const service = await startService({ home, entry, env: { ORVEK_NATIVE_BINDING: NATIVE_MODULE } });
  try {
    return [await calls(client, service), await download(client, service, home)];
  } finally {
    await service.stop();
    standIn.kill();
  }
}

async function calls(client: CloudVantrelClient, service: TestService): Promise<Figure> {
  const { access_token: token } = await client.credentialProvider.get();
  const headers = { authorization: `Bearer ${token}`, "vantrel-api": "true" };
  const path = "/api/v1/user/detail";
  // Reading the JSON is part of the time, so a call counts until its whole answer is there.
  const timed = async (address: string, init?: RequestInit) => {
    const start = performance.now();
    await (await fetch(address, init)).json();
    return performance.now() - start;
  };
  const [bare, measured]: [number[], number[]] = [[], []];
  // Direct and proxied calls take turns, so a slow spell of the machine touches both medians. With
  // a direct median of 2 ms the limit is 5 ms.
  for (let call = 0; call < CALLS; call++) {
    bare.push(await timed(client.backendBaseUrl + path, { headers }));
    // No token is sent here, unlike in the direct call.
    measured.push(await timed(service.origin + PROXY + path));
  }
  return {
    what: "A page's call to the platform",
    measured: median(measured),
    limit: median(bare) + CALL_ALLOWANCE_MS,
    unit: "ms",
  };
}

async function download(client: CloudVantrelClient, service: TestService, folder: string): Promise<Figure> {
  const source = join(folder, "large.bin");
  const file = await open(source, "w");
  // A million bytes, written 1000 times, make a file of 1 GB without holding it in memory.
  const piece = Buffer.alloc(1_000_000, "platform");
  for (let written = 0; written < FILE_MB; written++) await file.write(piece);
  await file.close();
  // The client sends the file straight to the platform, before the service's memory is first read,
  // so the upload is no part of the figure.
  await client.files.upload(source, "/bench", new LocalPathPolicy([folder]), {
    pollIntervalMilliseconds: 10,
  });

  const before = memoryOf(service.process);
  // Starts at the first reading, so the growth can't fall below zero. A peak shorter than the 20
  // ms between readings may be missed.
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, memoryOf(service.process));
  }, 20);
  // The path travels as one segment of the address, and base64url has no slashes.
  const token = Buffer.from("/bench/large.bin").toString("base64url");
  const answer = await fetch(`${service.origin}${PROXY}/api/v1/file/download/${token}`);
  let bytes = 0;
  // Pieces are counted and dropped, so this process doesn't gather the file either. An answer
  // without a body leaves the count at 0 and fails below.
  for await (const part of answer.body ?? []) bytes += part.length;
  clearInterval(watch);
  if (bytes !== FILE_MB * 1_000_000) throw new Error(`Only ${bytes} bytes have arrived.`);
  return {
    what: "The service's memory while a page downloads 1 GB",
    measured: most - before,
    limit: MOST_MEMORY_MB,
    unit: "MB",
  };
}

/** In conversations that have nothing to do with the platform, while that takes every connection and never answers. */
async function firstAnswers(): Promise<Figure[]> {
  // Takes connections and never writes to them. Port 0 lets the system choose a free one, which is
  // known only once the server listens.
  const hanging = createServer(() => {}).listen(0, "127.0.0.1");
  await once(hanging, "listening");
  const { service, stop } = await startServiceWithAgents();
  mkdirSync(join(service.home, ".vantrel"), { recursive: true });
  writeFileSync(
    join(service.home, ".vantrel", "config.json"),
    JSON.stringify({
      edition: "private",
      backend_base_url: `http://127.0.0.1:${(hanging.address() as AddressInfo).port}`,
      access_token: "practice",
    }),
  );
  try {
    const figures: Figure[] = [];
    for (const backend of ["claude-code", "opencode", "pi"]) {
      const times: Record<"enable" | "disable", number[]> = { enable: [], disable: [] };
      for (let round = 0; round < ROUNDS; round++) {
        // Off and on alternate within each round, and the switch is made before the clock starts.
        // A new conversation each time makes every answer a first one.
        for (const state of ["disable", "enable"] as const) {
          await service.call("POST", `/api/plugins/vantrel/${state}`);
          const { say } = await openConversation(service, backend);
          // The conversation is already open here; only the answer to the message is timed.
          const start = performance.now();
          await say("Hello");
          times[state].push(performance.now() - start);
        }
      }
      // If the usual median is 800 ms, an answer may take up to 2800 ms with the platform hanging.
      figures.push({
        what: `First answer of ${backend} while the platform hangs`,
        measured: median(times.enable),
        limit: median(times.disable) + UNREACHABLE_ALLOWANCE_MS,
        unit: "ms",
      });
    }
    return figures;
  } finally {
    await stop();
    hanging.close();
  }
}
