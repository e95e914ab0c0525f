import i18next from "i18next";
import LanguageDetector from "i18next-browser-languagedetector";
import { initReactI18next } from "react-i18next";
import { agent } from "./agent.ts";
import { harnessPresentation } from "./harness-presentation.ts";
import { markdown } from "./markdown.ts";
import { web } from "./web.ts";

/** The code "cn" is the program's own; whoever needs a locale takes it from `LOCALES`. */
export const SUPPORTED_LANGUAGES = ["en", "cn"] as const;
export type Language = (typeof SUPPORTED_LANGUAGES)[number];
export const LOCALES: Record<Language, string> = { en: "en", cn: "zh-CN" };

const NAMESPACES = { web, agent, markdown, "harness-presentation": harnessPresentation };

function tablesOf(language: Language) {
  return Object.fromEntries(Object.entries(NAMESPACES).map(([name, tables]) => [name, tables[language]]));
}

function toLanguage(detected: string): Language {
  const code = detected.toLowerCase();
  return code === "cn" || code.startsWith("zh") ? "cn" : "en";
}

i18next.on("languageChanged", (language) => {
  document.documentElement.lang = LOCALES[toLanguage(language)];
});

/** All texts are here before the first frame; nothing is fetched. */
i18next
  .use(LanguageDetector)
  .use(initReactI18next)
  .init({
    fallbackLng: "en",
    supportedLngs: [...SUPPORTED_LANGUAGES],
    detection: {
      order: ["localStorage", "navigator"],
      caches: ["localStorage"],
      convertDetectedLanguage: toLanguage,
    },
    ns: Object.keys(NAMESPACES),
    defaultNS: "web",
    resources: { en: tablesOf("en"), cn: tablesOf("cn") },
    // React escapes what it draws.
    interpolation: { escapeValue: false },
  });
