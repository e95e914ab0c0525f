/*
 * Holds the wording of the notice for a web page that failed to load, in English and Chinese with
 * the same keys; `{{reason}}` takes the failure's description or code.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "desktop",
  en: {
    webPage: {
      loadFailed: "This page can't be opened in the app",
      loadFailedHint: "The site may block embedding, or the network is unavailable. ({{reason}})",
      retry: "Retry",
      showContent: "View fetched content",
      openExternal: "Open in browser",
    },
  },
  cn: {
    webPage: {
      loadFailed: "无法在应用内打开此网页",
      loadFailedHint: "该网站可能禁止嵌入，或网络不可用。（{{reason}}）",
      retry: "重试",
      showContent: "查看抓取内容",
      openExternal: "在浏览器中打开",
    },
  },
});
