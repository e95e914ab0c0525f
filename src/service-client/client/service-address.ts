/** An empty base means the page's own origin. Paths always begin with "/". */
export function joinUrl(base: string, path: string): string {
  return base.replace(/\/$/, "") + path;
}
