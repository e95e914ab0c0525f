/*
 * Recognises calls that load a skill or read a file beside it, first by the title's prefix and
 * then by the call's input or path.
 */
import { contentText, pickPath, pickString, type ToolCallContent, type ToolCallView } from "./readers.ts";

export interface LoadedSkill {
  name: string;
  markdown?: string;
}

const LOADED = "Loaded skill:";

/** A call by which an agent has read a skill's instructions. */
export function detectSkill(
  title?: string,
  content?: ToolCallContent[],
  rawInput?: unknown,
): LoadedSkill | undefined {
  const fromTitle = title?.startsWith(LOADED) ? title.slice(LOADED.length).trim() : undefined;
  // A title with nothing after the prefix gives an empty name, so the input is asked next.
  const name = fromTitle || pickString(rawInput, ["skill"]);
  if (!name) return undefined;
  const text = contentText(content) ?? "";
  // A name from the input alone doesn't show that the text is the skill's instructions; the tag
  // must be there too.
  if (!fromTitle && !text.includes("<skill_content")) return { name };
  // Without a complete block the whole text is taken.
  const inner = /<skill_content\b[^>]*>([\s\S]*?)<\/skill_content>/.exec(text)?.[1] ?? text;
  const markdown = inner.split("\nBase directory for this skill:")[0]?.trim();
  return { name, ...(markdown && { markdown }) };
}

export interface SkillReference {
  skill: string;
  file: string;
  path?: string;
}

const REFERENCE = "Skill reference:";

/** A call that reads a document which lies beside a skill's instructions. */
export function detectSkillReference(
  title?: string,
  rawInput?: unknown,
  locations?: ToolCallView["locations"],
): SkillReference | undefined {
  const path = pickPath(rawInput, locations);
  if (title?.startsWith(REFERENCE)) {
    const pieces = title.slice(REFERENCE.length).trim().split("/");
    const [skill, file] = [pieces[0], pieces.at(-1)];
    if (skill && file) return { skill, file, path };
  }
  // Backslashes become slashes first, so "C:\skills\pdf\docs\forms.md" gives skill "pdf" and file
  // "forms.md".
  const match = /(?:^|\/)skills\/([^/]+)\/(.+)$/.exec(path?.replaceAll("\\", "/") ?? "");
  const [, skill, rest] = match ?? [];
  const file = rest?.split("/").at(-1);
  return skill && file && file !== "SKILL.md" ? { skill, file, path } : undefined;
}
