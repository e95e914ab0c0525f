import type { MarketSkill, SkillMarket } from "#service-api/skills.ts";

export interface MarketCategory {
  /** Absent for the one that holds all. */
  tag?: SkillMarket["tags"][number];
  skills: MarketSkill[];
}

/** Small and capital letters make no difference, where there are any. */
export function filterMarketSkills(skills: MarketSkill[], search: string): MarketSkill[] {
  const text = search.trim();
  const query = text.toLowerCase();
  return skills.filter(
    ({ name, description }) =>
      name.toLowerCase().includes(query) ||
      description.en.toLowerCase().includes(query) ||
      description.zh.includes(text),
  );
}

export function categoriesOf(skills: MarketSkill[], tags: SkillMarket["tags"]): MarketCategory[] {
  const tagged = tags.map((tag) => ({ tag, skills: skills.filter((skill) => skill.tags.includes(tag.id)) }));
  return [{ skills }, ...tagged.filter((category) => category.skills.length > 0)];
}
