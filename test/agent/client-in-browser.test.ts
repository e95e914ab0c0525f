/*
 * Runs the service's client in a real Chromium page against a scripted service, to test what
 * depends on a browser: its connection limit and its upload progress. The client is bundled in
 * memory and added to an empty page under the app's origin. The service keeps message requests
 * open and collects them in turns, until a cancel request completes them all. Both tests share the
 * page and the service.
 */
import { build } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { APP_BROWSER_ORIGIN } from "#service-api/origins.ts";
import type { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { type Exchange, startScriptedService } from "./scripted-service.ts";

/**
 * Exists only inside the page, where the bundle defines it; here it just gives the evaluated
 * functions their types.
 */
declare const pageClient: { createAcpApiClient: typeof createAcpApiClient };

/**
 * More than the six HTTP/1.1 connections that Chromium opens to one host, so turns that each held
 * one would leave none for the cancel request.
 */
const TURNS = 8;

let browser: Browser;
let page: Page;
let service: Awaited<ReturnType<typeof startScriptedService>>;
const turns: Exchange[] = [];

beforeAll(async () => {
  service = await startScriptedService((exchange) => {
    if (exchange.path.endsWith("/messages") && exchange.method === "POST") {
      exchange.open();
      turns.push(exchange);
    } else if (exchange.path.endsWith("/cancel")) {
      exchange.answer(undefined);
      // One cancel ends all the turns, though it names only c0, so that the wait for all eight can
      // finish.
      for (const turn of turns) {
        turn.frame("session/prompt/complete", { response: { stopReason: "cancelled" } });
      }
    } else if (exchange.path === "/api/fs/upload") {
      const isTooLarge = exchange.query.get("conversation") === "full";
      if (isTooLarge) exchange.answer({ error: "Too large" }, 413);
      else exchange.answer({ success: true, data: { absPath: "/stored/a.txt" } });
    } else {
      exchange.open();
    }
  });
  browser = await chromium.launch({
    executablePath: "/usr/bin/chromium",
    // The program's own window runs with the second one too.
    args: ["--no-sandbox", "--disable-features=LocalNetworkAccessChecks"],
  });
  page = await browser.newPage();
  // Answers for the app's origin without a server there, so the page's requests carry that origin.
  await page.route(`${APP_BROWSER_ORIGIN}/`, (route) =>
    route.fulfill({ contentType: "text/html", body: "<title>Page</title>" }),
  );
  await page.goto(`${APP_BROWSER_ORIGIN}/`);
  const { outputFiles } = await build({
    entryPoints: ["src/service-client/client/acp-api-client.ts"],
    bundle: true,
    write: false,
    globalName: "pageClient",
  });
  await page.addScriptTag({ content: outputFiles[0]?.text });
});

afterAll(async () => {
  // Either may be undefined if beforeAll failed halfway.
  await browser?.close();
  await service?.stop();
});

test("the page can still stop a turn while eight of them run", async () => {
  // Not awaited yet, as it resolves only after the cancel below. The function runs in the page and
  // can't see this module's constants, so the address and the count are passed in.
  const running = page.evaluate(
    async ([baseUrl, count]) => {
      const client = pageClient.createAcpApiClient({ baseUrl });
      client.subscribeGlobalEvents(() => {});
      const ends = Array.from({ length: count }, (_, n) =>
        client.streamMessage(`c${n}`, { prompt: [] }, { onEvent() {} }),
      );
      return (await Promise.all(ends)).map(({ sessionId }) => sessionId);
    },
    [service.origin, TURNS] as const,
  );
  // All eight must have reached the service first, or the cancel would not be tested against a
  // full load.
  await expect.poll(() => turns.length).toBe(TURNS);
  await page.evaluate(
    (baseUrl) => pageClient.createAcpApiClient({ baseUrl }).cancelTurn("c0", "c0"),
    service.origin,
  );
  expect(await running).toHaveLength(TURNS);
});

test("a file goes up with its progress, or fails with the reason", async () => {
  const result = await page.evaluate(async (baseUrl) => {
    const { uploadFile } = pageClient.createAcpApiClient({ baseUrl });
    // 3,000,000 bytes give the upload something to report on.
    const file = new File(["x".repeat(3_000_000)], "a.txt");
    const progress: number[] = [];
    // Turns a failure into its message, so that one result can carry both the successes and the
    // failures out of the page.
    const text = (error: Error) => error.message;
    return {
      stored: await uploadFile("c", file, { onProgress: (percent) => progress.push(percent) }),
      progress,
      tooLarge: await uploadFile("full", file).catch(text),
      aborted: await uploadFile("c", file, { signal: AbortSignal.abort() }).catch(text),
    };
  }, service.origin);
  // The 413 is told as the client's own code, not as the service's "Too large". The last upload
  // gets a signal that is aborted beforehand.
  expect(result).toMatchObject({
    stored: { absPath: "/stored/a.txt" },
    tooLarge: "FILE_TOO_LARGE",
    aborted: "Upload aborted",
  });
  expect(result.progress.at(-1)).toBe(100);
});
