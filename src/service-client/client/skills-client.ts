/*
 * Builds the HTTP calls for installed skills and for the market they can come from, all through
 * one JSON fetcher bound to the base URL. Callers get the fetcher's promise and must reload their
 * lists themselves.
 */
import type { LocalizedText, Skill, SkillMarket } from "#service-api/skills.ts";
import { createJsonFetcher, fileBody, jsonBody } from "./json-fetcher.ts";

export function createSkillsClient({ baseUrl = "" }: { baseUrl?: string } = {}) {
  const call = createJsonFetcher(baseUrl);
  // Without the encoding, a name like "a?b" would end the path at "a" and turn the rest into a
  // query.
  const skill = (name: string) => `/api/skills/${encodeURIComponent(name)}`;
  return {
    listSkills: () => call<Skill[]>("/api/skills"),
    installSkill: (sourcePath: string) => call("/api/skills/install", jsonBody("POST", { sourcePath })),
    uploadSkill: (file: File) => call("/api/skills/upload", fileBody(file)),
    enableSkill: (name: string) => call(`${skill(name)}/enable`, { method: "POST" }),
    disableSkill: (name: string) => call(`${skill(name)}/disable`, { method: "POST" }),
    deleteSkill: (name: string) => call(skill(name), { method: "DELETE" }),
    getMarketplace: () => call<SkillMarket>("/api/skills/marketplace"),
    installFromMarket: (id: string) => call("/api/skills/marketplace/install", jsonBody("POST", { id })),
  };
}

/** The market writes in the languages that its authors speak, so it has codes of its own for them. */
export function pickLocalizedText(texts: LocalizedText, language: string): string {
  return language === "en" ? texts.en : texts.zh;
}
