/** The built program as its user has it: a home of its own, a window on a screen, and hands on mouse and keyboard. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium, type Page } from "playwright-core";
import type { AgentDescriptor } from "#harness-contract/agents.ts";
import type { ModelSettings } from "#service-api/models.ts";
import { PROGRAM } from "../../scripts/build.ts";
import { LOOK_EVERY_MS, PATIENCE_MS } from "../fixtures/patience.ts";

export interface ProgramOptions {
  /** The user's folder; a new one when absent. */
  home?: string;
  models?: ModelSettings;
  /** One of the user's own that he works with. Otherwise each start makes OpenCode ready, which takes long. */
  agent?: AgentDescriptor;
  env?: NodeJS.ProcessEnv;
  /** Another copy of the built program. */
  program?: string;
}

export interface RunningProgram {
  home: string;
  /** An empty folder for agents to work in. */
  workspace: string;
  process: ChildProcess;
  page: Page;
  /** The page that the window shows after its last one, or the whole browser, has died. */
  nextPage(): Promise<Page>;
  /** The host's log, entry by entry. */
  log(): { msg: string; [field: string]: unknown }[];
  /** Closes the window as the user does, and waits until the program has ended. */
  close(): Promise<number | null>;
  /** Ends the program whatever it does, and removes its home unless that was given. */
  end(): Promise<void>;
}

export async function startProgram(options: ProgramOptions = {}): Promise<RunningProgram> {
  const home = options.home ?? mkdtempSync(join(tmpdir(), "home-"));
  const workspace = join(home, "reef-survey");
  mkdirSync(workspace, { recursive: true });
  if (options.models) writeModels(home, options.models);
  if (options.agent) writeSettings(home, { agents: [options.agent], activeAgent: options.agent.id });

  const program = launch(home, options);
  const exited = once(program, "exit") as Promise<[number | null]>;
  const browsers: Browser[] = [];
  const openPage = async () => {
    const browser = await connect(home);
    browsers.push(browser);
    return firstPage(browser);
  };
  const end = async () => {
    program.kill("SIGTERM");
    await exited;
    for (const browser of browsers) await browser.close().catch(() => undefined);
    if (!options.home) rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  };
  try {
    const page = await Promise.race([
      openPage(),
      exited.then(([code]) => {
        throw new Error(`The program has ended with code ${code} before it opened a window.`);
      }),
    ]);
    return {
      home,
      workspace,
      process: program,
      page,
      nextPage: openPage,
      log: () => readLog(home),
      async close() {
        await page.close();
        const [code] = await exited;
        return code;
      },
      end,
    };
  } catch (error) {
    await end();
    throw error;
  }
}

/** Starts the program without waiting for a window. */
export function launch(
  home: string,
  { env, program = PROGRAM, output = false }: ProgramOptions & { output?: boolean } = {},
): ChildProcess {
  rmSync(portFile(home), { force: true });
  return spawn(program, [], {
    env: { ...process.env, HOME: home, XDG_CONFIG_HOME: "", ORVEK_TEST_DEBUGGING_PORT: "0", ...env },
    stdio: output ? "pipe" : process.env.SHOW_OUTPUT ? "inherit" : "ignore",
  });
}

/** Changes the user's models in the file, as long as no screen does. */
export function writeModels(home: string, models: ModelSettings): void {
  writeSettings(home, { models });
}

function writeSettings(home: string, changed: object): void {
  const file = join(home, ".orvek", "settings.json");
  mkdirSync(join(file, ".."), { recursive: true });
  const settings = existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : {};
  writeFileSync(file, JSON.stringify({ ...settings, ...changed }));
}

export function readLog(home: string): { msg: string; [field: string]: unknown }[] {
  const folder = join(home, ".orvek", "logs");
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .filter((name) => name.startsWith("desktop."))
    .sort()
    .flatMap((name) => readFileSync(join(folder, name), "utf8").split("\n"))
    .filter(Boolean)
    .map((line) => JSON.parse(line));
}

const portFile = (home: string) =>
  join(home, ".config", "zodivu", "browser", "profile", "DevToolsActivePort");

/** The file with the port can still be that of a browser which has ended. */
async function connect(home: string): Promise<Browser> {
  return until("the browser", async () => {
    const [port] = existsSync(portFile(home)) ? readFileSync(portFile(home), "utf8").split("\n") : [];
    if (!port) return undefined;
    return chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined);
  });
}

function firstPage(browser: Browser): Promise<Page> {
  return until("the window's page", async () =>
    browser
      .contexts()
      .flatMap((context) => context.pages())
      .find((page) => page.url().includes("index.html")),
  );
}

async function until<T>(what: string, look: () => Promise<T | undefined>): Promise<T> {
  const limit = Date.now() + PATIENCE_MS;
  for (;;) {
    const found = await look();
    if (found) return found;
    if (Date.now() > limit) throw new Error(`There is no sign of ${what}.`);
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
  }
}
