/** What the fields of tools are made of, and the groups of fields that many tools share. */
import { z } from "zod";

export type Fields = Record<string, z.ZodType>;

/** Ids, names and whatever else a cloud call can't do without: a blank one is refused by its name. */
export const requiredText = z.string();

export const text = z.string();
/** Of the private edition, which has two minds about blanks. */
export const filledText = z.string().min(1);
export const trimmedText = z.string().trim().min(1);
export const texts = z.array(text);
export const textMap = z.record(z.string(), z.string());
export const flag = z.boolean();
export const number = z.number();
export const whole = z.int();
/** From 1. */
export const count = z.int().positive();
/** From 0. */
export const amount = z.int().nonnegative();
export const size = z.number().nonnegative();
/** What it holds is the platform's business. */
export const jsonObject = z.record(z.string(), z.unknown());
export const jsonObjects = z.array(jsonObject);
export const url = z.url();
export const platformDirectory = z.string().startsWith("/");

type Optional<Group extends Fields> = { [Field in keyof Group]: z.ZodOptional<Group[Field]> };

export function optional<Group extends Fields>(fields: Group): Optional<Group> {
  return Object.fromEntries(
    Object.entries(fields).map(([name, type]) => [name, type.optional()]),
  ) as Optional<Group>;
}

export function oneOf<const Value extends string>(...values: [Value, ...Value[]]) {
  return z.enum(values);
}

export const mine = flag.default(false);

const CLOUD_SCOPE = {
  workspace_id: text.describe("工作空间 ID；不传则复用当前 Cloud Context"),
  project_id: text.describe("项目 ID；不传则复用当前 Cloud Context"),
  logic_compute_group_id: text.describe("逻辑计算组 ID；不传则复用当前 Cloud Context"),
};
export const cloudScope = optional(CLOUD_SCOPE);
export const cloudPage = optional({
  page: count.describe("页码"),
  page_size: count.max(200).describe("每页数量"),
});
export const cloudWait = optional({ poll_interval_ms: amount, timeout_ms: count });

export const privateScope = optional({ workspace_id: text, project_id: text, logic_compute_group_id: text });
export const privateWait = optional({ poll_interval_ms: amount, timeout_ms: amount });

export function requiredString(input: Readonly<Record<string, unknown>>, field: string, when = ""): void {
  const value = input[field];
  if (typeof value !== "string" || !value.trim()) throw new Error(`${when}${field} 不能为空`);
}
