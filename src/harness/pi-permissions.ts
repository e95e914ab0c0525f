/** What Pi may do unasked. In each table the last pattern that fits decides. */
import { PI_ASK_RULES } from "./tool-servers/permissions.ts";

type Action = "allow" | "ask" | "deny";

const PI_PATH_RULES: Record<string, Action> = {
  "*": "allow",
  "*.env": "deny",
  "*.env.*": "deny",
  "*.env.example": "allow",
  "~/.ssh/*": "deny",
  "~/.aws/credentials": "deny",
  "*.pem": "deny",
  "*id_rsa*": "deny",
};

const PI_BASH_READONLY_ALLOWLIST = [
  "cd *",
  "echo *",
  "ls *",
  "pwd",
  "git status *",
  "git log *",
  "cat *",
  "head *",
  "grep *",
  "find *",
];

/** With these options the commands above do more than read. */
const PI_BASH_WRITING_OPTIONS = [
  "find *-delete*",
  "find *-exec*",
  "find *-ok*",
  "find *-fprint*",
  "find *-fls*",
  "git log *--ou*",
];

export function buildPiPermissionConfig(): string {
  const rules = (patterns: string[], action: Action) =>
    Object.fromEntries(patterns.map((pattern) => [pattern, action]));
  const permission = {
    "*": "allow",
    edit: "ask",
    write: "ask",
    ...PI_ASK_RULES,
    path: PI_PATH_RULES,
    bash: {
      "*": "ask",
      ...rules(PI_BASH_READONLY_ALLOWLIST, "allow"),
      ...rules(PI_BASH_WRITING_OPTIONS, "ask"),
    },
  };
  return JSON.stringify({ permission }, null, 2);
}
