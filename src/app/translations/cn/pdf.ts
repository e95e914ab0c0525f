/** The PDF viewer. */
export const pdf = {
  search: "搜索",
  searchPlaceholder: "回车搜索",
  close: "关闭",
  previousResult: "上一个",
  nextResult: "下一个",
  prevPage: "上一页",
  nextPage: "下一页",
  zoomIn: "放大",
  zoomOut: "缩小",
  fitPage: "适合页面",
  fitWidth: "适合宽度",
  enterFullscreen: "进入全屏",
  exitFullscreen: "退出全屏",
};
