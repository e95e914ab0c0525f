/*
 * Gathers what is shown of an installed skill: provider, summary, version and logo. A market entry
 * whose id equals the skill's name takes precedence; without one the skill's own summary and
 * version are used, and the provider is the plug-in's name or a fixed label.
 */
import { useTranslation } from "react-i18next";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import type { Skill } from "#service-api/skills.ts";
import { pickLocalizedText } from "#service-client/client/skills-client.ts";
import { useSkillMarket } from "#service-client/queries/skill-market.ts";
import { resolveSkillLogo } from "./skill-logo.ts";

const PLUGIN_SKILL_SOURCE_PREFIX = "plugin:";

export const isOfPlugin = ({ source }: Skill) => source.startsWith(PLUGIN_SKILL_SOURCE_PREFIX);

/** How an installed skill is shown: the market knows more of it than it tells itself. */
export function useSkillView(skill: Skill) {
  const { i18n } = useTranslation();
  const { skills } = useSkillMarket();
  // Called for skills from elsewhere as well, because hooks have to run on each render; the name
  // is used only for a plug-in's skill.
  const ofPlugin = usePluginWords(skill.source.slice(PLUGIN_SKILL_SOURCE_PREFIX.length));
  const offer = skills.find(({ id }) => id === skill.name);
  // Undefined where the market has no such entry: the provider then takes its fallback, and the
  // logo lookup, given no author, finds none.
  const author = offer && (offer.source.author ?? offer.source.from);
  return {
    provider: author ?? (isOfPlugin(skill) ? ofPlugin.name : "Local Upload"),
    summary: offer ? pickLocalizedText(offer.description, i18n.language) : skill.description,
    version: offer?.version ?? skill.version,
    logo: resolveSkillLogo({ ...(author && { author }) }),
  };
}
