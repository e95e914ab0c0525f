import { basename } from "node:path";
import { z } from "zod";
import { readFrontMatter } from "#harness/front-matter.ts";
import type { SpecialistDefinition } from "#harness-contract/agents.ts";

export const SPECIALIST_FILE = ".md";

/** It becomes a file, and the word by which agents call for it. */
const name = z.string().regex(/^[\p{L}\p{N}][\p{L}\p{N} ._-]{0,63}$/u);
const line = z.string().trim().min(1).optional().catch(undefined);
/** "Read, Bash(git log:*)" or a list; a star stands for all. */
const tools = z
  .union([z.string().transform((text) => text.split(/,(?![^(]*\))/)), z.array(z.string())])
  .transform((names) => names.map((tool) => tool.trim()).filter(Boolean))
  .transform((names) => (names.includes("*") ? undefined : names))
  .nullish();

/**
 * Some agents have other ways to say what a specialist may not do. Whoever leaves them out gives it more rights than its
 * author wanted.
 */
const OTHER_LIMITS = ["disallowedTools", "permission"];

const definition = z.object({ name, description: line, model: line, tools });

export type SpecialistFile = Omit<SpecialistDefinition, "description"> & { description?: string | undefined };

export type Unreadable = "specialist_without_head" | "specialist_name" | "specialist_limits";

/** What a definition says, or what is wrong with it. Without a name of its own the file's counts. */
export function readSpecialist(text: string, fileName: string): SpecialistFile | Unreadable {
  const { head, body } = readFrontMatter(text);
  const instructions = body.trim();
  if (Object.keys(head).length === 0 || !instructions) return "specialist_without_head";
  const isLimited = OTHER_LIMITS.some((limit) => head[limit] !== undefined);
  if (isLimited || !tools.safeParse(head.tools).success) return "specialist_limits";
  const { data } = definition.safeParse({ name: basename(fileName, SPECIALIST_FILE), ...head });
  if (!data) return "specialist_name";
  const { model, tools: allowed, ...others } = data;
  return { ...others, instructions, ...(model && { model }), ...(allowed && { tools: allowed }) };
}
