/** Code, differences and logs. */
export const markdown = {
  en: {
    copyCode: "Copy Code",
    copySuccess: "Copied",
    copyFailed: "Copy failed",
    diffUnchangedLines: "{{count}} unchanged lines",
    diffExpandAll: "Expand all",
    diffExpandUp: "Expand up",
    diffExpandDown: "Expand down",
  },
  cn: {
    copyCode: "复制代码",
    copySuccess: "已复制",
    copyFailed: "复制失败",
    diffUnchangedLines: "{{count}} 行未修改",
    diffExpandAll: "全部展开",
    diffExpandUp: "向上展开",
    diffExpandDown: "向下展开",
  },
};
