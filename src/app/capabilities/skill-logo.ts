/*
 * Finds the logo of a market skill by its author or, failing that, by its source, and adds the
 * class names to draw it with. Both tables have their keys in small letters, and the lookup lowers
 * its input to match. Logos listed as black get a further class that inverts them in dark mode.
 */
import alibaba from "@lobehub/icons-static-svg/icons/alibaba-color.svg";
import anthropic from "@lobehub/icons-static-svg/icons/anthropic.svg";
import baidu from "@lobehub/icons-static-svg/icons/baidu-color.svg";
import bytedance from "@lobehub/icons-static-svg/icons/bytedance-color.svg";
import github from "@lobehub/icons-static-svg/icons/github.svg";
import microsoft from "@lobehub/icons-static-svg/icons/microsoft-color.svg";
import minimax from "@lobehub/icons-static-svg/icons/minimax-color.svg";
import vercel from "@lobehub/icons-static-svg/icons/vercel.svg";
import type { MarketSkill } from "#service-api/skills.ts";

/** By who has written the skill. */
const SKILL_AUTHOR_LOGO_TABLE: Record<string, string> = {
  alibaba,
  anthropic,
  "baidu-drive": baidu,
  bytedance,
  microsoft,
  "minimax-ai": minimax,
  "vercel-labs": vercel,
};
/** By where it lies. */
const SKILL_SOURCE_LOGO_TABLE: Record<string, string> = {
  "baidu-drive": baidu,
  github,
  officecli: microsoft,
};
/** Drawn in black, which a dark page would swallow. */
const BLACK = [anthropic, github, vercel];

/**
 * The skill card spreads this into its IconTile, so the field names have to match the props there.
 */
export interface SkillLogo {
  src: string;
  className: string;
}

/** None where nobody is known by a logo. */
export function resolveSkillLogo({ author, from }: Partial<MarketSkill["source"]>): SkillLogo | undefined {
  // With author "Someone" and source "GitHub" the first table gives undefined, and the second
  // finds the entry for github. An author with a logo wins over the source.
  const src =
    SKILL_AUTHOR_LOGO_TABLE[author?.toLowerCase() ?? ""] ??
    SKILL_SOURCE_LOGO_TABLE[from?.toLowerCase() ?? ""];
  // Compares the imported values themselves, so BLACK has to list the same imports that the tables
  // use.
  return src ? { src, className: BLACK.includes(src) ? "p-1.5 dark:*:invert" : "p-1.5" } : undefined;
}
