/** The PDF viewer. */
export const pdf = {
  search: "Search",
  searchPlaceholder: "Press Enter to search",
  close: "Close",
  previousResult: "Previous",
  nextResult: "Next",
  prevPage: "Previous page",
  nextPage: "Next page",
  zoomIn: "Zoom in",
  zoomOut: "Zoom out",
  fitPage: "Fit page",
  fitWidth: "Fit width",
  enterFullscreen: "Enter fullscreen",
  exitFullscreen: "Exit fullscreen",
};
