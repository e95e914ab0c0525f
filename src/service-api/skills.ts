/** What agents have learnt beyond what they bring, and where more of it can be had. */

export interface Skill {
  name: string;
  description: string;
  enabled: boolean;
  version?: string;
  /** "plugin:" and an id for one that came with a plug-in. */
  source: string;
}

export interface LocalizedText {
  en: string;
  zh: string;
}

export interface MarketSkill {
  /** The skill's name once it is installed. */
  id: string;
  name: string;
  version: string;
  description: LocalizedText;
  tags: string[];
  source: { author?: string; from: string; url: string };
  isInstalled: boolean;
}

export interface SkillMarket {
  skills: MarketSkill[];
  tags: ({ id: string } & LocalizedText)[];
}
