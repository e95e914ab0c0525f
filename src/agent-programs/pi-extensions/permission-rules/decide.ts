import { realpathSync, statSync } from "node:fs";
import { homedir } from "node:os";
import { join, sep } from "node:path";
import { toolPath } from "../../pi-path.ts";
import { type PlainCommand, plainCommands } from "./plain-commands.ts";

export type Action = "allow" | "ask" | "deny";
/** From pattern to action. The last one that fits decides. */
type Patterns = Record<string, Action>;

/** One entry for each tool, "*" for all others, and "path" for the files that any of them touches. */
export type PermissionRules = Record<string, Action | Patterns>;

export interface ToolUse {
  toolName: string;
  input: Record<string, unknown>;
  cwd: string;
}

export interface Decision {
  action: Action;
  /** What the user's "always" covers. */
  scope: string;
}

const STRICTEST_FIRST: Action[] = ["deny", "ask", "allow"];
/** Names them apart in the rules, and changes files all the same. */
const EDITING_TOOLS = ["edit", "write"];

export function decide(rules: PermissionRules, { toolName, input, cwd }: ToolUse): Decision {
  if (typeof input.command === "string" && ["bash", "powershell"].includes(toolName)) {
    // The rules speak of the one shell's language only.
    const commands = toolName === "bash" ? plainCommands(input.command) : undefined;
    return { action: commandAction(rules, commands, cwd), scope: `${toolName} ${input.command}` };
  }
  const byTool = rules[toolName] ?? rules["*"] ?? "ask";
  const actions = typeof byTool === "string" ? [byTool] : [lastFit(byTool, "")];
  if (typeof input.path === "string") actions.push(pathAction(rules, input.path, cwd));
  // Also a server's tool may run commands, and one that was allowed says nothing about the next.
  const scope = typeof input.command === "string" ? `${toolName} ${input.command}` : undefined;
  return { action: strictest(actions), scope: scope ?? scopeOf(toolName, input.path, cwd) };
}

/** Who allows all edits means those in the folder that he works in. */
function scopeOf(toolName: string, path: unknown, cwd: string): string {
  if (!EDITING_TOOLS.includes(toolName) || typeof path !== "string") return toolName;
  const file = toolPath(path, cwd);
  return file.startsWith(cwd + sep) ? "edit" : `edit ${file}`;
}

function commandAction(rules: PermissionRules, commands: PlainCommand[] | undefined, cwd: string): Action {
  const patterns: Patterns = typeof rules.bash === "object" ? rules.bash : { "*": rules.bash ?? "ask" };
  if (!commands) return lastFit(patterns, "");
  return strictest(
    commands.map(({ words, mayGainOptions }) => {
      const action = lastFit(patterns, words.join(" "));
      // A closed file may be needed for good reasons; the user sees the command and decides.
      const opensClosed = words.some((word) => pathAction(rules, word, cwd) === "deny");
      const isUnclear = mayGainOptions && hasForbiddenOptions(patterns, words[0]);
      return action === "allow" && (opensClosed || isUnclear) ? "ask" : action;
    }),
  );
}

/** Whether the command is harmless only without some of its options. */
function hasForbiddenOptions(patterns: Patterns, program = ""): boolean {
  return Object.entries(patterns).some(
    ([pattern, action]) => action !== "allow" && pattern.startsWith(`${program} `),
  );
}

function pathAction({ path: patterns }: PermissionRules, path: string, cwd: string): Action {
  if (typeof patterns !== "object") return patterns ?? "allow";
  const asked = toolPath(path, cwd);
  return strictest([asked, whatItOpens(asked)].map((place) => lastFit(patterns, place, "allow")));
}

/** A link must not open what its target's name closes, nor a folder what is closed inside it. */
function whatItOpens(path: string): string {
  try {
    const real = realpathSync(path);
    return statSync(real).isDirectory() ? join(real, "any") : real;
  } catch {
    return path;
  }
}

function lastFit(patterns: Patterns, text: string, otherwise: Action = "ask"): Action {
  return Object.entries(patterns).findLast(([pattern]) => fits(pattern, text))?.[1] ?? otherwise;
}

/** "*" stands for any text; "ls *" also means a bare "ls". */
function fits(pattern: string, text: string): boolean {
  const literal = pattern.replace(/^~\//, join(homedir(), "/")).replace(/[.+?^${}()|[\]\\]/g, "\\$&");
  const source = literal.replaceAll("*", ".*").replace(/ \.\*$/, "( .*)?");
  return new RegExp(`^${source}$`, "s").test(text);
}

function strictest(actions: Action[]): Action {
  return STRICTEST_FIRST.find((action) => actions.includes(action)) ?? "ask";
}
