import { execFile } from "node:child_process";
import { ServiceFailure } from "../http/failures.ts";

export interface GitCommandOptions {
  limitMs?: number;
  /** In place of the repository's own index. */
  indexFile?: string;
}

/** Enough to look at a large repository; also the time after which a page asks again. */
const READ_LIMIT_MS = 10_000;
/** More than a page can show. */
const LONGEST_ANSWER = 16 * 1024 * 1024;

const VARIABLES = {
  // Asked every few seconds, git would otherwise stand in the way of the commands that the user types himself.
  GIT_OPTIONAL_LOCKS: "0",
  // Nobody could answer.
  GIT_TERMINAL_PROMPT: "0",
  GIT_ASKPASS: "",
  SSH_ASKPASS_REQUIRE: "never",
  // Some answers are told apart by their words.
  LC_ALL: "C.UTF-8",
};
/** Paths are names of files, and names with other than English letters stay as they are. */
const SWITCHES = ["--literal-pathspecs", "-c", "core.quotePath=false"];

/** There is nothing to look at: no git, no repository or no commit. */
export class NothingThere extends ServiceFailure {}

/** What git says where the program has a better answer than its words. */
const KNOWN_WORDS: [words: RegExp, answer: (options: { cause: unknown }) => ServiceFailure][] = [
  [
    /not a git repository/,
    (options) => new NothingThere(409, "This folder is in no git repository.", options),
  ],
  [/does not have any commits yet/, (options) => new NothingThere(409, "There are no commits yet.", options)],
  [/bad (object|revision)/, (options) => new ServiceFailure(404, "There is no such commit.", options)],
];

/** Runs the user's own git and answers what it prints. */
export function runGit(
  folder: string,
  args: string[],
  { limitMs = READ_LIMIT_MS, indexFile }: GitCommandOptions = {},
): Promise<string> {
  const options = {
    cwd: folder,
    env: { ...process.env, ...VARIABLES, ...(indexFile && { GIT_INDEX_FILE: indexFile }) },
    timeout: limitMs,
    maxBuffer: LONGEST_ANSWER,
  };
  return new Promise((resolve, reject) => {
    const child = execFile("git", [...SWITCHES, ...args], options, (error, stdout, stderr) => {
      if (error) reject(failureOf(error, stderr.trim() || stdout.trim(), limitMs));
      else resolve(stdout);
    });
    child.stdin?.end();
  });
}

function failureOf(cause: Error & { code?: unknown; killed?: boolean }, words: string, limitMs: number) {
  if (cause.code === "ENOENT")
    return new NothingThere(409, "Git is not installed on this machine.", { cause });
  if (cause.code === "ERR_CHILD_PROCESS_STDIO_MAXBUFFER") {
    return new ServiceFailure(413, "This is too large to be shown.", { cause });
  }
  if (cause.killed) {
    return new ServiceFailure(503, `Git was not done within ${limitMs / 1000} seconds.`, { cause });
  }
  const [, answer] = KNOWN_WORDS.find(([known]) => known.test(words)) ?? [];
  return (
    answer?.({ cause }) ??
    new ServiceFailure(409, words.replace(/^(fatal|error): /gm, "") || "Git has failed.")
  );
}
