/*
 * Turns what a request carries into typed values, or throws a `ServiceFailure` with status 400.
 * The readers for body, query and numbers all end in `check`, which words the fault for the user.
 */
import { isAbsolute } from "node:path";
import type { Context } from "hono";
import { type ZodType, z } from "zod";
import { ServiceFailure } from "#harness-contract/failures.ts";

/** No program and no file can be given a text with this character in it. */
export const plainText = z
  .string()
  .refine((text) => !text.includes("\0"), "This holds a character that can't be used.");

/**
 * Empty text fails here too, since it is no absolute path.
 */
export const fullPath = plainText.refine(isAbsolute, "This must be the full path of a file or folder.");

export async function readJson<T>(c: Context, schema: ZodType<T>): Promise<T> {
  const text = await c.req.text();
  let value: unknown;
  try {
    // Parsed apart from the schema check, so that broken JSON, an empty body included, gets a code
    // of its own.
    value = JSON.parse(text);
  } catch (cause) {
    throw new ServiceFailure(400, "The request holds no valid JSON.", { code: "request_unreadable", cause });
  }
  return check(value, schema);
}

/** Reads what stands behind the "?" of an address. */
export function readQuery<T>(c: Context, schema: ZodType<T>): T {
  return check(c.req.query(), schema);
}

/**
 * Nine digits at most keep the number exact; signs, fractions and an empty text are refused.
 */
const wholeNumber = z.string().regex(/^\d{1,9}$/, "This must be a whole number.");

export function wholeNumberQuery(c: Context, name: string, fallback: number): number {
  // The fallback stands in only for a missing parameter; one that is malformed fails under its own
  // name.
  return Number(readQuery(c, z.object({ [name]: wholeNumber.optional() }))[name] ?? fallback);
}

/** Fails with a sentence that names what is wrong. */
export function check<T>(value: unknown, schema: ZodType<T>): T {
  const result = schema.safeParse(value, { error: describeFault });
  if (result.success) return result.data;
  const [issue] = result.error.issues;
  // A fault in the first entry of `paths` reads "paths.0"; one in the value as a whole has an
  // empty path.
  const place = issue?.path.join(".") || "The request";
  throw new ServiceFailure(400, `${place}: ${issue?.message}`, {
    code: "request_invalid",
    values: { place, fault: issue?.message ?? "" },
  });
}

const KINDS: Record<string, string> = {
  string: "a text",
  number: "a number",
  boolean: "true or false",
  array: "a list",
  object: "a record",
  record: "a record",
};

/** For what a schema has no words of its own. */
function describeFault(issue: z.core.$ZodRawIssue): string | undefined {
  // Must come first: a missing value is also of an invalid type, and would be reported as that.
  if (issue.input === undefined) return "This is missing.";
  if (issue.code === "invalid_type") return `This must be ${KINDS[issue.expected] ?? issue.expected}.`;
  if (issue.code === "invalid_key") return issue.issues[0]?.message;
  if (issue.code === "invalid_value") return `This must be one of ${JSON.stringify(issue.values)}.`;
  return undefined;
}
