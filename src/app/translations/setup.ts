import i18next from "i18next";
import LanguageDetector from "i18next-browser-languagedetector";
import { initReactI18next } from "react-i18next";
import { tables } from "./tables.ts";

/** The code "cn" is the program's own; whoever needs a locale takes it from `LOCALES`. */
export const SUPPORTED_LANGUAGES = ["en", "cn"] as const;
export type Language = (typeof SUPPORTED_LANGUAGES)[number];
export const LOCALES: Record<Language, string> = { en: "en", cn: "zh-CN" };

i18next.on("languageChanged", (language) => {
  document.documentElement.lang = LOCALES[toLanguage(language)];
});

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
    ns: Object.keys(tables.en),
    defaultNS: "web",
    resources: tables,
    // All texts are there, so the first thing drawn has its words.
    initAsync: false,
    // React escapes what it draws.
    interpolation: { escapeValue: false },
  });

function toLanguage(detected: string): Language {
  const code = detected.toLowerCase();
  return code === "cn" || code.startsWith("zh") ? "cn" : "en";
}
