/*
 * Holds the words of two namespaces, "agent" and "markdown", in English and Chinese. Both bundles
 * are built once, when the module loads, and share nothing. Within a bundle the two languages have
 * the same keys in the same nesting, so a key that is added or renamed in one belongs in the other
 * too.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const agentTexts = defineLocaleBundle({
  ns: "agent",
  en: {
    chat: {
      copy: "Copy",
    },
  },
  cn: {
    chat: {
      copy: "复制",
    },
  },
});

/**
 * The names in double braces are the same in both languages, but their place differs: {{host}}
 * ends the English text and stands inside the Chinese one.
 */
export const markdownTexts = defineLocaleBundle({
  ns: "markdown",
  en: {
    copyCode: "Copy Code",
    copySuccess: "Copied",
    copyFailed: "Copy failed",
    showPicture: "Show picture from {{host}}",
    diffUnchangedLines: "{{count}} unchanged lines",
    diffExpandAll: "Expand all",
    diffExpandUp: "Expand up",
    diffExpandDown: "Expand down",
    diffCommentPlaceholder: "Comment on this line…",
    diffCommentAdd: "Add to chat",
    diffCommentCancel: "Cancel",
    diffCommentButton: "Comment on line",
    searchLog: "Search",
    searchLogPlaceholder: "Search log content",
    searchPrev: "Previous match",
    searchNext: "Next match",
    scrollLogTop: "Scroll to top",
    scrollLogBottom: "Scroll to bottom",
  },
  cn: {
    copyCode: "复制代码",
    copySuccess: "已复制",
    copyFailed: "复制失败",
    showPicture: "显示来自 {{host}} 的图片",
    diffUnchangedLines: "{{count}} 行未修改",
    diffExpandAll: "全部展开",
    diffExpandUp: "向上展开",
    diffExpandDown: "向下展开",
    diffCommentPlaceholder: "对这一行发表评论…",
    diffCommentAdd: "添加到对话",
    diffCommentCancel: "取消",
    diffCommentButton: "评论此行",
    searchLog: "搜索",
    searchLogPlaceholder: "搜索日志内容",
    searchPrev: "上一个",
    searchNext: "下一个",
    scrollLogTop: "滚动到顶部",
    scrollLogBottom: "滚动到底部",
  },
});
