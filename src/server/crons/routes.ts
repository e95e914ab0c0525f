/*
 * Puts the tasks behind HTTP: bodies are checked against zod schemas, handed to the crons, and the
 * results answered as JSON. The checks on agents and projects ask their callbacks at validation
 * time, so they follow what exists at that moment. What a handler throws goes to answerFailures,
 * which is attached to the whole router.
 */
import { Hono } from "hono";
import { z } from "zod";
import type { CronTrigger } from "#service-api/crons.ts";
import { answerFailures } from "../http/failures.ts";
import { readJson } from "../http/input.ts";
import type { Log } from "../process/log.ts";
import type { Crons } from "./crons.ts";
import { faultOfExpression, isTimeZone } from "./timetable.ts";

/** Agents name a minute that has begun when they are told "now". */
const PAST_ALLOWED_MS = 60_000;
/**
 * The greatest time a JavaScript Date can hold; beyond it toISOString throws.
 */
const LAST_DATE = 8.64e15;

/**
 * Trimmed before it is measured, so blanks alone are refused and the value passed on has none at
 * its ends.
 */
const text = z.string().trim().min(1, "This must not be empty.");

const expression = text.superRefine((expr, context) => {
  const message = faultOfExpression(expr);
  if (message) context.addIssue({ code: "custom", message });
});
/**
 * With now at 1,000,000, a time of 940,000 still passes and 939,999 is refused.
 */
const timeToCome = z
  .number()
  .int("This must be a time in milliseconds since 1970.")
  .max(LAST_DATE, "This must be a time in milliseconds since 1970.")
  .superRefine((at, context) => {
    const now = Date.now();
    if (at >= now - PAST_ALLOWED_MS) return;
    const message = `${new Date(at).toISOString()} has passed; it is ${new Date(now).toISOString()} now.`;
    context.addIssue({ code: "custom", message });
  });
const trigger: z.ZodType<CronTrigger> = z.discriminatedUnion("type", [
  z.object({
    type: z.literal("cron"),
    expr: expression,
    tz: text.refine(isTimeZone, 'This must be a time zone such as "Europe/Berlin".'),
  }),
  z.object({ type: z.literal("once"), at: timeToCome }),
]);

interface CronRoutesOptions {
  crons: Crons;
  agentIds(): string[];
  isProject(id: string): boolean;
  log: Log;
}

/** Answers pages, and the agents' tools from within the service. */
export function cronRoutes({ crons, agentIds, isProject, log }: CronRoutesOptions) {
  const project = z.string().refine(isProject, "There is no such project.");
  const createCronSchema = z.object({
    name: text,
    prompt: text,
    trigger,
    agentId: text.superRefine((id, context) => {
      if (agentIds().includes(id)) return;
      const message = `There is no such agent. There are: ${agentIds().join(", ")}.`;
      context.addIssue({ code: "custom", message });
    }),
    conversationId: z.string().optional(),
    workspaceId: project.optional(),
    createdBy: z.enum(["user", "agent"]).optional(),
  });
  // zod drops keys that an object schema doesn't name, so an agentId or conversationId sent here
  // has no effect.
  const patchCronSchema = z.object({
    name: text.optional(),
    prompt: text.optional(),
    trigger: trigger.optional(),
    workspaceId: project.optional(),
  });

  return new Hono()
    .get("/", (c) => c.json(crons.list()))
    .post("/", async (c) => c.json(crons.create(await readJson(c, createCronSchema)), 201))
    .patch("/:id", async (c) => c.json(crons.update(c.req.param("id"), await readJson(c, patchCronSchema))))
    .delete("/:id", (c) => {
      // An unknown id fails with 404 inside remove, so 204 means that the task was there.
      crons.remove(c.req.param("id"));
      return c.body(null, 204);
    })
    .post("/:id/pause", (c) => c.json(crons.pause(c.req.param("id"))))
    .post("/:id/resume", (c) => c.json(crons.resume(c.req.param("id"))))
    .post("/:id/trigger", (c) => c.json(crons.trigger(c.req.param("id"))))
    .get("/:id/runs", (c) => c.json(crons.runs(c.req.param("id"))))
    .onError(answerFailures(log));
}
