/*
 * Describes the scheduling tools to agents and carries out their calls. A call goes to `callTool`,
 * which turns its input into one request to the given routes and hands back the parsed answer. For
 * creating and updating, `buildTrigger` first makes a trigger from the loose time fields, reading
 * one-shot times in the right zone. Whatever goes wrong on the way, bad input as well as a refusal
 * by the routes, ends as a thrown error whose message says why.
 */
import { Cron } from "croner";
import type { Hono } from "hono";
import type { CronTrigger } from "#service-api/crons.ts";

/**
 * Shared by the schemas below; it is spread where a field adds a description or an enum, so the
 * object itself never changes.
 */
const text = { type: "string" };

/**
 * The schema for `cron_create` can't tell through `required` that one of `cron_expr` and `once_at`
 * is needed; the description says so and `callTool` checks it.
 */
export const CRON_MCP_TOOLS = [
  {
    name: "cron_create",
    description:
      "Create a scheduled task (cron). Provide either cron_expr (recurring) or once_at (ISO datetime, run once). The task runs in the project bound to this conversation, or in a fresh temp directory when the conversation has no project.",
    inputSchema: {
      type: "object",
      properties: {
        name: { ...text, description: "Short task name" },
        prompt: { ...text, description: "Instruction sent to the agent on each run" },
        cron_expr: { ...text, description: "5-field cron expression, e.g. '0 9 * * *'" },
        once_at: { ...text, description: "ISO datetime for a one-shot run" },
        tz: { ...text, description: "IANA timezone (from the user context block)" },
        agent_id: { ...text, description: "Backend agent id; defaults to current agent" },
      },
      required: ["name", "prompt"],
    },
  },
  {
    name: "cron_list",
    description: "List all scheduled tasks with status, next run time and last run summary.",
    inputSchema: { type: "object", properties: {} },
  },
  {
    name: "cron_update",
    description:
      "Update a scheduled task. Updatable: name, prompt, cron_expr/once_at (+tz), pause/resume via `action`.",
    inputSchema: {
      type: "object",
      properties: {
        id: text,
        name: text,
        prompt: text,
        cron_expr: text,
        once_at: text,
        tz: text,
        action: { ...text, enum: ["pause", "resume"] },
      },
      required: ["id"],
    },
  },
  {
    name: "cron_delete",
    description: "Delete a scheduled task by id (run history goes with it).",
    inputSchema: { type: "object", properties: { id: text }, required: ["id"] },
  },
];

/** What a call's headers tell about the conversation that it comes from. */
export interface CronCallContext {
  /**
   * Empty when the call belongs to no conversation. Only `cron_create` looks at it, and refuses to
   * go on without it.
   */
  conversationId: string;
  /**
   * May be empty; then `cron_create` needs an `agent_id` in the call.
   */
  defaultAgent: string;
  defaultTz: string;
}

/** Each tool is a request to the routes that pages use, so that both see and refuse the same. */
export async function callTool(
  routes: Pick<Hono, "request">,
  tool: string,
  input: Record<string, unknown>,
  { conversationId, defaultAgent, defaultTz }: CronCallContext,
): Promise<unknown> {
  const { id, name, prompt, agent_id, action } = input;
  // Encoding keeps an id with a slash within one path segment. `cron_list` and `cron_create` have
  // no id and don't use this path.
  const path = `/${encodeURIComponent(String(id))}`;
  switch (tool) {
    case "cron_list":
      return ask("GET", "/");
    case "cron_create": {
      const trigger = buildTrigger(input, defaultTz);
      if (!trigger) throw new Error("provide cron_expr (recurring) or once_at (one-shot)");
      if (!conversationId)
        throw new Error(
          "conversation context missing — cron tools are only available in a cron-manager conversation",
        );
      // `||` rather than `??`, so an empty `agent_id` falls back to the default as well.
      const agentId = agent_id || defaultAgent;
      if (!agentId)
        throw new Error("agent is required: no default backend agent configured — pass agent_id explicitly");
      return ask("POST", "/", { name, prompt, trigger, agentId, conversationId, createdBy: "agent" });
    }
    case "cron_update": {
      // Pausing and resuming have routes of their own and end the call here; other fields in the
      // same call aren't sent.
      if (action === "pause" || action === "resume") return ask("POST", `${path}/${action}`);
      const trigger = buildTrigger(input, defaultTz);
      // Only fields with content are sent, so an empty name leaves the old one. `tz` counts only
      // together with a new `cron_expr` or `once_at`, because without either there is no trigger.
      return ask("PATCH", path, {
        ...(name ? { name } : {}),
        ...(prompt ? { prompt } : {}),
        ...(trigger && { trigger }),
      });
    }
    case "cron_delete":
      // The id is returned as confirmation, whatever the route answers; a refusal has already
      // thrown inside `ask`.
      await ask("DELETE", path);
      return { deleted: id };
    default:
      throw new Error(`unknown tool: ${tool}`);
  }

  // `routes.request` runs the handlers within this process, without a network, so paths are
  // relative to the routes themselves.
  async function ask(method: string, path: string, body?: object): Promise<unknown> {
    const response = await routes.request(path, {
      method,
      headers: { "content-type": "application/json" },
      ...(body && { body: JSON.stringify(body) }),
    });
    // Read as text first, since parsing an empty answer as JSON would throw; empty becomes `null`,
    // and a refusal can be quoted word for word.
    const answer = await response.text();
    if (!response.ok) throw new Error(`${method} ${path} → ${response.status}: ${answer}`);
    return answer ? JSON.parse(answer) : null;
  }
}

/**
 * `cron_expr` wins if both are given, and with neither the result is `undefined`, which creating
 * treats as an error and updating as "leave the schedule alone". The cron expression isn't checked
 * here, only passed on.
 */
export function buildTrigger(
  { cron_expr, once_at, tz }: Record<string, unknown>,
  defaultTz: string,
): CronTrigger | undefined {
  const timeZone = String(tz || defaultTz);
  if (cron_expr) return { type: "cron", expr: String(cron_expr), tz: timeZone };
  if (!once_at) return undefined;
  // Milliseconds since the epoch: 09:00 without an offset in Asia/Tokyo becomes 00:00 UTC of the
  // same day.
  const at = readTime(String(once_at), timeZone);
  if (Number.isNaN(at)) throw new Error(`once_at is not a valid ISO datetime: ${once_at}`);
  return { type: "once", at };
}

/** Without an offset the time is that of the user's clocks, wherever this machine stands. */
function readTime(text: string, timeZone: string): number {
  // Fails with the name of a zone that doesn't exist.
  const { timeZone: timezone } = Intl.DateTimeFormat("en", { timeZone }).resolvedOptions();
  // The zone is resolved before the `try`, so an unknown one is reported by name and not as a bad
  // time.
  try {
    // `getOnce` gives `null` for a recurring pattern, so "0 9 * * *" passed as `once_at` turns
    // into NaN and is refused by `buildTrigger`.
    return new Cron(text, { timezone }).getOnce()?.getTime() ?? Number.NaN;
  } catch {
    return Number.NaN;
  }
}
