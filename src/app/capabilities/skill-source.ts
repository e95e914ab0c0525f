/*
 * Tells by the prefix of a skill's source whether a plug-in brought it, and names the provider:
 * the plug-in's name or a fixed label.
 */
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import type { Skill } from "#service-api/skills.ts";

const PLUGIN_SKILL_SOURCE_PREFIX = "plugin:";

export const isOfPlugin = ({ source }: Skill) => source.startsWith(PLUGIN_SKILL_SOURCE_PREFIX);

/** Who it comes from. */
export function useSkillProvider(skill: Skill): string {
  // For "plugin:abc" the slice gives "abc". Hooks can't be called conditionally, so this runs for
  // other sources too, and the next step ignores the name.
  const { name } = usePluginWords(skill.source.slice(PLUGIN_SKILL_SOURCE_PREFIX.length));
  return isOfPlugin(skill) ? name : "Local Upload";
}
