/*
 * Starts the program several times and reads start-up times from its log, then starts it once more
 * to measure it while it runs. In that second part the order counts: memory is read after a quiet
 * spell, before the timed calls, and each tree of files is written just before its own
 * measurement. The calls are made inside the page over the desktop bridge, so a time covers the
 * way there and back.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { prompt } from "../../test/e2e/conversation.ts";
import { startProgram } from "../../test/e2e/program.ts";
import { type Figure, median, medianOf } from "./figure.ts";
import { memoryOf } from "./process-memory.ts";
import { bareWindow } from "./window-start.ts";

const ROUNDS = 5;
const BOOT_ALLOWANCE_MS = 300;
const IDLE_MS = 10_000;

/** What the desktop host costs by itself: at its start, at rest, and for each thing that a page asks of it. */
export async function host(): Promise<Figure[]> {
  const starts: Record<"boot" | "health" | "check", number>[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Wall-clock time, because it is compared with a time from the program's log;
    // performance.now() counts from a different zero in each process.
    const startedAt = Date.now();
    const program = await startProgram();
    await prompt(program.page).waitFor();
    const log = program.log();
    const entry = (name: string): Record<string, unknown> => log.find(({ msg }) => msg === name) ?? {};
    starts.push({
      boot: Date.parse(String(entry("renderer.boot.paintOpportunity").time)) - startedAt,
      health: Number(entry("server.startup.summary").spawnToHealthyMs),
      check: Number(entry("resources.integrity.verify.done").durationMs),
    });
    await program.end();
  }
  const of = (name: keyof (typeof starts)[number]) => median(starts.map((start) => start[name]));
  // The boot screen's limit depends on the machine: a bare median of 400 ms allows 700 ms.
  const bare = await medianOf(ROUNDS, bareWindow);
  return [
    { what: "Boot screen", measured: of("boot"), limit: bare + BOOT_ALLOWANCE_MS, unit: "ms" },
    { what: "Service healthy after its start", measured: of("health"), limit: 1000, unit: "ms" },
    { what: "Check of all that ships", measured: of("check"), limit: 2000, unit: "ms" },
    ...(await whileRunning()),
  ];
}

async function whileRunning(): Promise<Figure[]> {
  const program = await startProgram();
  try {
    const { page, workspace } = program;
    await prompt(page).waitFor();
    await page.waitForTimeout(IDLE_MS);
    const memory = memoryOf(program.process);
    const calls = await callTimes(page, 1000);
    // fill is done before timeList is called, so writing the files isn't timed.
    const listing = await timeList(page, fill(join(workspace, "flat"), 1, 10_000));
    // 1000 folders of 100 files make the 100,000. They are written before the search starts.
    const during = await callTimesDuringSearch(page, fill(join(workspace, "tree"), 1000, 100));
    return [
      { what: "Memory of the idle host", measured: memory, limit: 100, unit: "MB" },
      { what: "A call over the bridge", measured: median(calls), limit: 1, unit: "ms" },
      { what: "List of 10,000 files", measured: listing, limit: 50, unit: "ms" },
      {
        what: "Longest call during a search of 100,000 files",
        measured: Math.max(...during),
        limit: 50,
        unit: "ms",
      },
    ];
  } finally {
    await program.end();
  }
}

/**
 * Hands its folder back, so that a call to it can stand where the path is needed.
 */
function fill(folder: string, folders: number, files: number): string {
  for (let each = 0; each < folders; each++) {
    const inside = join(folder, `folder-${each}`);
    mkdirSync(inside, { recursive: true });
    for (let file = 0; file < files; file++) writeFileSync(join(inside, `some-file-${file}.txt`), "");
  }
  return folder;
}

function callTimes(page: Page, calls: number): Promise<number[]> {
  return page.evaluate(async (count) => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    const times: number[] = [];
    // Each call is awaited before the next is sent, so a time holds one round trip and no queue.
    for (let call = 0; call < count; call++) {
      const start = performance.now();
      await desktop.getAppVersion();
      times.push(performance.now() - start);
    }
    return times;
  }, calls);
}

async function timeList(page: Page, root: string): Promise<number> {
  return medianOf(ROUNDS, () =>
    page.evaluate(async (folder) => {
      const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
      const start = performance.now();
      // folder-0 is the one folder that fill made under this root.
      await desktop.fs.list(folder, "folder-0");
      return performance.now() - start;
    }, root),
  );
}

function callTimesDuringSearch(page: Page, root: string): Promise<number[]> {
  return page.evaluate(async (folder) => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    const times: number[] = [];
    let isSearching = true;
    // Not awaited yet: the search has to be under way while the calls below are timed.
    const search = desktop.fs.search(folder, "nowhere").then(() => {
      isSearching = false;
    });
    // The flag starts out true, so at least one call is timed and the maximum isn't taken of an
    // empty list. The await inside lets the end of the search come through and stop the loop.
    while (isSearching) {
      const start = performance.now();
      await desktop.getAppVersion();
      times.push(performance.now() - start);
    }
    await search;
    return times;
  }, root);
}
