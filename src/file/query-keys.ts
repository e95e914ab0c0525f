/** Where the query cache keeps file listings and searches. Invalidating the root refreshes all of them. */
export const fsQueryKeys = {
  root: ["fs"],
  dir: (path: string) => ["fs", "dir", path],
  searchRoot: ["fs", "search"],
  search: (query: string) => ["fs", "search", query.trim()],
} as const;
