/**
 * A program started from the desktop doesn't have the PATH of the user's terminal, so the agents and tools that the user
 * has installed would not be found.
 */
import { spawn } from "node:child_process";
import { homedir } from "node:os";
import { delimiter } from "node:path";

const PATH_MARKER_BEGIN = "__orvek_path_begin__";
const PATH_MARKER_END = "__orvek_path_end__";
const LOGIN_SHELL_PROBE_TIMEOUT_MS = 3000;
const PROBE_MAX_BUFFER_BYTES = 1024 * 1024;
const HOMEBREW_ARM_BIN = "/opt/homebrew/bin";
const HOMEBREW_INTEL_BIN = "/usr/local/bin";
const LOCAL_BIN_SUFFIX = ".local/bin";

export interface UserPathResult {
  path: string;
  source: "skipped" | "login-shell" | "fallback-dirs";
  /** The folders that PATH lacked. */
  added: string[];
}

/** Completes this process's PATH, which everything started from now on inherits. */
export async function ensureUserPath(): Promise<UserPathResult> {
  const result = await resolveUserPath({
    platform: process.platform,
    home: homedir(),
    path: process.env.PATH ?? "",
    separator: delimiter,
    probe: probeLoginShellPath,
  });
  if (result.added.length > 0) process.env.PATH = result.path;
  return result;
}

export async function resolveUserPath(user: {
  platform: NodeJS.Platform;
  home: string;
  path: string;
  separator: string;
  probe(): Promise<string | null>;
}): Promise<UserPathResult> {
  const { platform, home, path, separator, probe } = user;
  if (platform === "win32") return { path, source: "skipped", added: [] };
  const probed = await probe().catch(() => null);
  const present = path.split(separator).filter(Boolean);
  const known = new Set(present.map(normalizeDir));
  const added: string[] = [];
  for (const candidate of [...(probed?.split(separator) ?? []), ...fallbackBinDirs(platform, home)]) {
    const folder = normalizeDir(candidate);
    if (!folder || known.has(folder)) continue;
    known.add(folder);
    added.push(candidate);
  }
  return {
    path: [...present, ...added].join(separator),
    source: probed ? "login-shell" : "fallback-dirs",
    added,
  };
}

/** What the user's own shell says its PATH is; null when it doesn't say. */
export async function probeLoginShellPath(shell = process.env.SHELL): Promise<string | null> {
  if (!shell) return null;
  // A session of its own: an interactive shell would take the terminal away from whoever started this program.
  const child = spawn(shell, loginShellPathCommand(), {
    detached: true,
    env: { ...process.env, DISABLE_AUTO_UPDATE: "true" },
    stdio: ["ignore", "pipe", "ignore"],
  });
  const { promise: output, resolve, reject } = Promise.withResolvers<string>();
  let text = "";
  let hasEnded = false;
  // What the shell's start files leave running keeps the output open, so its end is no sign.
  const settle = () => {
    if (hasEnded && parseLoginShellPath(text)) resolve(text);
  };
  child.stdout.setEncoding("utf8").on("data", (piece: string) => {
    text += piece;
    if (text.length > PROBE_MAX_BUFFER_BYTES) reject(new Error("The login shell says too much."));
    settle();
  });
  child.once("error", reject);
  child.once("exit", (code) => {
    hasEnded = true;
    if (code !== 0) reject(new Error(`The login shell ended with ${code}.`));
    settle();
  });
  child.once("close", () => resolve(text));
  const limit = setTimeout(reject, LOGIN_SHELL_PROBE_TIMEOUT_MS, new Error("The login shell hangs."));
  try {
    return parseLoginShellPath(await output);
  } catch (error) {
    endGroup(child.pid);
    throw error;
  } finally {
    clearTimeout(limit);
    child.stdout.destroy();
  }
}

function loginShellPathCommand(): string[] {
  return ["-ilc", `printf '%s' "${PATH_MARKER_BEGIN}\${PATH}${PATH_MARKER_END}"`];
}

export function parseLoginShellPath(output: string): string | null {
  const begin = output.indexOf(PATH_MARKER_BEGIN);
  if (begin < 0) return null;
  const start = begin + PATH_MARKER_BEGIN.length;
  const end = output.indexOf(PATH_MARKER_END, start);
  return (end >= 0 && output.slice(start, end).trim()) || null;
}

function fallbackBinDirs(platform: NodeJS.Platform, home: string): string[] {
  const homebrew = platform === "darwin" ? [HOMEBREW_ARM_BIN, HOMEBREW_INTEL_BIN] : [HOMEBREW_INTEL_BIN];
  return [...homebrew, `${home}/${LOCAL_BIN_SUFFIX}`];
}

function normalizeDir(folder: string): string {
  return folder.replace(/\/+$/, "");
}

function endGroup(pid: number | undefined): void {
  try {
    if (pid) process.kill(-pid, "SIGKILL");
  } catch {
    // It has just ended by itself.
  }
}
