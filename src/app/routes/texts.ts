/*
 * Holds these pages' words in English and Chinese under the namespace "web"; both languages carry
 * the same keys, so a new key belongs in both.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "web",
  en: {
    nav: {
      more: "More",
    },
    pluginApp: {
      unknown: "Unknown app entry",
    },
    notFound: {
      title: "There is nothing here",
      action: "New conversation",
    },
    pageFailure: {
      title: "This page could not be shown",
      action: "Reload",
    },
  },
  cn: {
    nav: {
      more: "更多",
    },
    pluginApp: {
      unknown: "未知的应用入口",
    },
    notFound: {
      title: "这里什么也没有",
      action: "新对话",
    },
    pageFailure: {
      title: "无法显示此页面",
      action: "重新加载",
    },
  },
});
