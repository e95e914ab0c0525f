import { execFile } from "node:child_process";
import { ServiceFailure } from "#harness-contract/failures.ts";

export interface GitCommandOptions {
  limitMs?: number;
  /** The user has asked for a change, so his hooks and filters take part as they would in a terminal. */
  isChange?: boolean;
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
/**
 * A repository's own settings can name programs that git runs as soon as somebody looks, and whoever has made the folder
 * may have written them, or an agent that must ask before it runs anything.
 */
const LOOKING_SWITCHES = ["-c", "core.fsmonitor=false", "-c", "core.hooksPath=/dev/null"];
/** What is missing in a repository would be fetched, by whatever program it names for that. */
const LOOKING_VARIABLES = { GIT_ALLOW_PROTOCOL: "none" };

/** There is nothing to look at: no git, no repository or no commit. */
export class NothingThere extends ServiceFailure {}

/** What git says where the program has a better answer than its words. */
const KNOWN_WORDS: [words: RegExp, answer: (options: { cause: unknown }) => ServiceFailure][] = [
  [
    /not a git repository/,
    (options) =>
      new NothingThere(409, "This folder is in no git repository.", {
        code: "git_no_repository",
        ...options,
      }),
  ],
  [
    /does not have any commits yet/,
    (options) => new NothingThere(409, "There are no commits yet.", { code: "git_no_commits", ...options }),
  ],
  [
    /bad (object|revision)/,
    (options) =>
      new ServiceFailure(404, "There is no such commit.", { code: "git_no_such_commit", ...options }),
  ],
  [
    /transport '.*' not allowed/,
    (options) =>
      new ServiceFailure(409, "Not all of this is on this machine. Open it with git in a terminal first.", {
        code: "git_incomplete",
        ...options,
      }),
  ],
];

/** Runs the user's own git and answers what it prints. Unless it is to change something, it runs no other program. */
export async function runGit(
  folder: string,
  args: string[],
  { limitMs = READ_LIMIT_MS, isChange = false, indexFile }: GitCommandOptions = {},
): Promise<string> {
  const variables = { ...VARIABLES, ...(indexFile && { GIT_INDEX_FILE: indexFile }) };
  if (isChange) return execute(folder, args, variables, limitMs);
  const looking = { ...variables, ...LOOKING_VARIABLES };
  const filters = await execute(folder, FILTERS, looking, limitMs).then(withoutOwnFilters, nothingFound);
  return execute(folder, [...LOOKING_SWITCHES, ...args], { ...looking, ...filters }, limitMs);
}

/** Programs through which files pass before git compares them. */
const FILTERS = ["config", "--null", "--show-scope", "--get-regexp", "^filter\\."];
const OWN_SCOPES = ["local", "worktree"];

/** Variables that put back what the user has set for all repositories, or nothing, where one has filters of its own. */
function withoutOwnFilters(text: string): Record<string, string> {
  const everywhere = new Map<string, string>();
  const own = new Set<string>();
  const fields = text.split("\0");
  for (let at = 0; at + 1 < fields.length; at += 2) {
    const [name = "", ...value] = fields[at + 1]?.split("\n") ?? [];
    if (OWN_SCOPES.includes(fields[at] ?? "")) own.add(name);
    else everywhere.set(name, value.join("\n"));
  }
  // The user may hand git settings in the same way.
  const first = Number(process.env.GIT_CONFIG_COUNT) || 0;
  const variables = [...own].flatMap((name, index) => [
    [`GIT_CONFIG_KEY_${first + index}`, name],
    [`GIT_CONFIG_VALUE_${first + index}`, everywhere.get(name) ?? ""],
  ]);
  return { ...Object.fromEntries(variables), GIT_CONFIG_COUNT: String(first + own.size) };
}

/** Git fails where there are none. Where they could not all be read, nobody knows what would run. */
function nothingFound(failure: ServiceFailure): Record<string, string> {
  if (failure.status === 409) return {};
  throw failure;
}

function execute(
  folder: string,
  args: string[],
  variables: Record<string, string>,
  limitMs: number,
): Promise<string> {
  const options = {
    cwd: folder,
    env: { ...process.env, ...variables },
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
    return new NothingThere(409, "Git is not installed on this machine.", { code: "git_missing", cause });
  if (cause.code === "ERR_CHILD_PROCESS_STDIO_MAXBUFFER") {
    return new ServiceFailure(413, "This is too large to be shown.", { code: "git_too_large", cause });
  }
  if (cause.killed) {
    const seconds = limitMs / 1000;
    return new ServiceFailure(503, `Git was not done within ${seconds} seconds.`, {
      code: "git_slow",
      values: { seconds },
      cause,
    });
  }
  const [, answer] = KNOWN_WORDS.find(([known]) => known.test(words)) ?? [];
  if (answer) return answer({ cause });
  // Its own words need no others.
  const said = words.replace(/^(fatal|error): /gm, "");
  return said
    ? new ServiceFailure(409, said)
    : new ServiceFailure(409, "Git has failed.", { code: "git_failed" });
}
