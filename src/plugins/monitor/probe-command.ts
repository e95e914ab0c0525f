import { type ChildProcess, spawn } from "node:child_process";
import { LineSplitter, LineWindow, pushChunk } from "./output-lines.ts";

export interface ProbeBounds {
  scanWindowLines: number;
  maxLineChars: number;
  /** How much of the output's end the patterns see. Nobody reads the text before it. */
  matchWindowChars: number;
}

export interface ProbeResult {
  window: LineWindow;
  /** Null when the command could not be started or did not end by itself. */
  exitCode: number | null;
}

/** After a kill, what is left in the pipes still arrives. Then somebody who got away would hold them open for ever. */
const LAST_WORDS_WAIT_MS = 200;

/** Runs the command once, in a process group of its own. */
export function runProbeCommand(
  command: string,
  { cwd, env }: { cwd: string; env?: NodeJS.ProcessEnv | undefined },
  timeoutMs: number,
  { scanWindowLines, maxLineChars, matchWindowChars }: ProbeBounds,
  signal: AbortSignal,
): Promise<ProbeResult> {
  const window = new LineWindow(scanWindowLines, maxLineChars, matchWindowChars);
  const failed = (error: unknown): ProbeResult => {
    if (window.totalLines === 0) window.push([(error as Error).message]);
    return { window, exitCode: null };
  };
  let child: ChildProcess;
  try {
    child = spawn(command, {
      shell: true,
      cwd,
      env,
      stdio: ["ignore", "pipe", "pipe"],
      detached: process.platform !== "win32",
      windowsHide: true,
    });
  } catch (error) {
    return Promise.resolve(failed(error));
  }

  const streams = [child.stdout, child.stderr].flatMap((stream) => stream ?? []);
  const kill = () => {
    killTree(child);
    setTimeout(() => {
      for (const stream of streams) stream.destroy();
    }, LAST_WORDS_WAIT_MS);
  };
  const timer = setTimeout(kill, timeoutMs);
  signal.addEventListener("abort", kill);
  if (signal.aborted) kill();

  const splitters = streams.map((stream) => {
    const splitter = new LineSplitter(maxLineChars);
    stream.on("data", (chunk: Buffer) => pushChunk(chunk, splitter, window));
    return splitter;
  });
  return new Promise((resolve) => {
    const end = (result: () => ProbeResult) => {
      clearTimeout(timer);
      signal.removeEventListener("abort", kill);
      for (const splitter of splitters) window.push(splitter.end());
      resolve(result());
    };
    child.once("error", (error) => end(() => failed(error)));
    child.once("close", (exitCode) => end(() => ({ window, exitCode })));
  });
}

/** Ends the command with all that it has started. */
export function killTree(child: ChildProcess): void {
  if (!child.pid) return;
  if (process.platform === "win32") {
    const ending = spawn("taskkill", ["/pid", String(child.pid), "/T", "/F"], { stdio: "ignore" });
    ending.once("error", () => {});
    return;
  }
  try {
    process.kill(-child.pid, "SIGKILL");
  } catch {
    child.kill("SIGKILL");
  }
}
