/*
 * Reads a JSON body against a schema, and whole numbers from the query. A bad body fails with 400,
 * while a bad number quietly gives way to the fallback.
 */
import type { Context } from "hono";
import type { ZodType } from "zod";
import { ServiceFailure } from "./failures.ts";

export async function readJson<T>(c: Context, schema: ZodType<T>): Promise<T> {
  const text = await c.req.text();
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch (cause) {
    throw new ServiceFailure(400, "The request holds no valid JSON.", { cause });
  }
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  const [issue] = result.error.issues;
  const place = issue?.path.join(".") || "The request";
  throw new ServiceFailure(400, `${place}: ${issue?.message ?? "not understood"}`);
}

/** Reads a number from an address; whatever is no whole number counts as not told. */
export function wholeNumberQuery(c: Context, name: string, fallback: number): number {
  const text = c.req.query(name);
  // "0" is a text that isn't empty, so it gives 0; "-3", "1.5" and ten digits give the fallback.
  return text && /^\d{1,9}$/.test(text) ? Number(text) : fallback;
}
