import i18next, { type BackendModule } from "i18next";
import LanguageDetector from "i18next-browser-languagedetector";
import { initReactI18next } from "react-i18next";
import { en } from "./en.ts";

/** The code "cn" is the program's own; whoever needs a locale takes it from `LOCALES`. */
export const SUPPORTED_LANGUAGES = ["en", "cn"] as const;
export type Language = (typeof SUPPORTED_LANGUAGES)[number];
export const LOCALES: Record<Language, string> = { en: "en", cn: "zh-CN" };

/** English is there from the start, since it fills every gap; other languages come when they are first needed. */
const tables: BackendModule = {
  type: "backend",
  init() {},
  read(_language, namespace, done) {
    import("./cn.ts").then(
      ({ cn }) => done(null, cn[namespace as keyof typeof cn]),
      (error) => done(error, false),
    );
  },
};

i18next.on("languageChanged", (language) => {
  document.documentElement.lang = LOCALES[toLanguage(language)];
});

/** Settles when the texts of the user's language are there; nothing that shows text is drawn before. */
export const textsReady = i18next
  .use(tables)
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
    ns: Object.keys(en),
    defaultNS: "web",
    resources: { en },
    partialBundledLanguages: true,
    // React escapes what it draws.
    interpolation: { escapeValue: false },
  });

function toLanguage(detected: string): Language {
  const code = detected.toLowerCase();
  return code === "cn" || code.startsWith("zh") ? "cn" : "en";
}
