import { readFileSync } from "node:fs";
import { join } from "node:path";
import { z } from "zod";
import { readFrontMatter } from "#harness/front-matter.ts";

export const SKILL_FILE = "SKILL.md";

/** It becomes a folder and a command. */
const name = z.string().regex(/^[\p{L}\p{N}][\p{L}\p{N}._-]{0,63}$/u);
const head = z.object({
  name,
  description: z.string().trim().min(1),
  version: z.coerce.string().optional().catch(undefined),
});

export type SkillHead = z.infer<typeof head>;

/** What a skill says of itself at the beginning of its file, if that is one. */
export function readSkillHead(folder: string): SkillHead | undefined {
  try {
    return head.safeParse(readFrontMatter(readFileSync(join(folder, SKILL_FILE), "utf8")).head).data;
  } catch {
    return undefined;
  }
}
