import { readdirSync, readFileSync } from "node:fs";

export interface ProgramProcess {
  pid: number;
  command: string;
}

/** Everything that runs on behalf of the program with this home, also what has lost its parent. */
export function processesOf(home: string): ProgramProcess[] {
  return readdirSync("/proc")
    .filter((name) => /^\d+$/.test(name) && Number(name) !== process.pid)
    .map((pid) => ({ pid: Number(pid), command: read(pid, "cmdline"), environment: read(pid, "environ") }))
    .filter(({ command, environment }) => `${environment}\0${command}`.includes(home))
    .map(({ pid, command }) => ({ pid, command: command.replaceAll("\0", " ").trim() }));
}

/** By a part of their command lines. */
export const COMMANDS = {
  host: /app\/main\/index\.js/,
  service: /server\/index\.js --settings/,
  browser: /--remote-debugging-pipe/,
  graphics: /--type=gpu-process/,
  page: /--type=renderer(?!.*--extension-process)/,
} as const;

export function signal(home: string, what: RegExp, name: NodeJS.Signals): ProgramProcess[] {
  const found = processesOf(home).filter(({ command }) => what.test(command));
  for (const { pid } of found) process.kill(pid, name);
  return found;
}

/** Empty for a process that has just ended. */
function read(pid: string, what: "cmdline" | "environ"): string {
  try {
    return readFileSync(`/proc/${pid}/${what}`, "utf8");
  } catch {
    return "";
  }
}
