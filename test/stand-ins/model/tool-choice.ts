import { isAbsolute, join } from "node:path";
import type { Answer, ModelRequest, Schema } from "./dialogue.ts";

/** What the model wants done, before it knows which tools the asking agent has. */
export type Wish =
  | { kind: "write"; path: string; content: string }
  | { kind: "edit"; path: string; from: string; to: string }
  | { kind: "read"; path: string }
  | { kind: "shell"; command: string; purpose: string }
  | { kind: "plan"; steps: { step: string; status: string }[] }
  | { kind: "ask"; question: string; header: string; options: { label: string }[] }
  | { kind: "named"; name: string; input: unknown };

/** Finds the agent's tool for a wish and fills its schema; undefined when no tool can do it. */
export function callFor(wish: Wish, request: ModelRequest): Answer["call"] {
  const isFit = (name: string) =>
    wish.kind === "named"
      ? name.toLowerCase().endsWith(wish.name.toLowerCase())
      : TOOL_NAMES[wish.kind].test(name);
  const tool = request.tools.find(({ name }) => isFit(name));
  if (tool)
    return {
      tool: tool.name,
      input: wish.kind === "named" ? wish.input : fill(tool.schema, valuesOf(wish, request)),
    };

  // Some agents only name most of their tools, and hand out the schema on request.
  const named = request.system.split("\n").find((line) => /^[\w-]+$/.test(line) && isFit(line));
  // What was searched for just now and still isn't there has gone since it was named.
  const last = request.messages.findLast(({ from }) => from !== "user");
  const isSearched = last?.from === "tool" && last.tool === TOOL_SEARCH;
  if (named && !isSearched && request.tools.some(({ name }) => name === TOOL_SEARCH))
    return { tool: TOOL_SEARCH, input: { query: `select:${named}` } };

  const command = asCommand(wish);
  return command ? callFor({ kind: "shell", command, purpose: "Work on a file" }, request) : undefined;
}

export const TOOL_SEARCH = "ToolSearch";

function valuesOf(wish: Wish, request: ModelRequest): Record<string, unknown> {
  if ("path" in wish) return { ...wish, path: absolute(wish.path, request) };
  // Has a sandboxed agent ask its user.
  return wish.kind === "shell" ? { ...wish, access: "require_escalated" } : { ...wish };
}

/** The agents' names for the same tool, behind whatever prefix a tool server puts before them. */
const TOOL_NAMES: Record<Exclude<Wish["kind"], "named">, RegExp> = {
  write: /(^|[_/])(write|write_file|create_file)$/i,
  edit: /(^|[_/])(edit|edit_file|str_replace)$/i,
  read: /(^|[_/])(read|read_file)$/i,
  shell: /(^|[_/])(bash|shell|shell_command|exec_command|run_command)$/i,
  plan: /(^|[_/])(todowrite|todo_write|update_plan)$/i,
  ask: /(^|[_/])(askuserquestion|ask_user_question|question)$/i,
};

/** The agents' names for the same argument, in small letters and without underscores. */
const ARGUMENT_NAMES: Record<string, string[]> = {
  path: ["filepath", "path", "file", "filename"],
  content: ["content", "text", "contents"],
  from: ["oldstring", "oldtext", "oldstr"],
  to: ["newstring", "newtext", "newstr"],
  command: ["command", "cmd"],
  purpose: ["description", "justification"],
  access: ["sandboxpermissions"],
  steps: ["todos", "plan", "items"],
  step: ["step", "content", "title"],
  label: ["label", "title"],
};

function fill(schema: Schema, values: Record<string, unknown>): unknown {
  const properties = Object.entries(schema.properties ?? {}).flatMap(([name, property]) => {
    const value = valueFor(name, values);
    if (value !== undefined) return [[name, shaped(value, property)]];
    return schema.required?.includes(name) ? [[name, placeholder(property, values)]] : [];
  });
  return Object.fromEntries(properties);
}

function valueFor(property: string, values: Record<string, unknown>): unknown {
  const wanted = property.toLowerCase().replaceAll("_", "");
  const key = Object.keys(values).find((key) => key === wanted || ARGUMENT_NAMES[key]?.includes(wanted));
  return key && values[key];
}

function shaped(value: unknown, schema: Schema): unknown {
  if (Array.isArray(value)) return value.map((item) => fill(schema.items ?? {}, item));
  // A command as a list of words.
  return schema.type === "array" ? ["bash", "-c", value] : value;
}

function placeholder(schema: Schema, values: Record<string, unknown>): unknown {
  if (schema.enum) return schema.enum[0];
  if (schema.anyOf?.[0]) return placeholder(schema.anyOf[0], values);
  switch (Array.isArray(schema.type) ? schema.type[0] : schema.type) {
    case "object":
      return fill(schema, values);
    case "array":
      return [placeholder(schema.items ?? {}, values)];
    case "number":
    case "integer":
      return 1;
    case "boolean":
      return false;
    default:
      return "medium";
  }
}

/** An answer in the form that a background request demands. */
export function fillAnswer(schema: Schema, values: Record<string, unknown>): unknown {
  return placeholder({ type: "object", ...schema }, values);
}

function asCommand(wish: Wish): string | undefined {
  switch (wish.kind) {
    case "write":
      return `cat > ${quoted(wish.path)} <<'END'\n${wish.content.replace(/\n?$/, "\n")}END`;
    case "edit":
      return `node -e 'const [, path, from, to] = process.argv; const fs = require("fs"); fs.writeFileSync(path, fs.readFileSync(path, "utf8").replace(from, () => to))' ${[wish.path, wish.from, wish.to].map(quoted).join(" ")}`;
    case "read":
      return `cat ${quoted(wish.path)}`;
  }
}

function quoted(word: string): string {
  return `'${word.replaceAll("'", `'\\''`)}'`;
}

function absolute(path: string, { system, messages }: ModelRequest): string {
  if (isAbsolute(path)) return path;
  const told = [system, ...messages.map((message) => message.text)].join("\n");
  const folder = told.match(/(?:working directory: *|<cwd>)([^\n<]+)/i)?.[1];
  return folder ? join(folder.trim(), path) : path;
}
