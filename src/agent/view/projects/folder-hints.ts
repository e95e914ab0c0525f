import type { Workspace } from "#service-api/conversations.ts";

/** Projects of the same name are told apart by as much of their folders' places as it takes. By id. */
export function folderHints(projects: readonly Workspace[]): ReadonlyMap<string, string> {
  const hints = new Map<string, string>();
  for (const namesakes of Map.groupBy(projects, ({ name }) => name).values()) {
    if (namesakes.length === 1) continue;
    const parents = namesakes.map(({ path }) => path.split(/[/\\]/).slice(0, -1));
    const longest = Math.max(...parents.map((parent) => parent.length));
    let tails: string[] = [];
    for (let length = 1; length <= longest; length++) {
      tails = parents.map((parent) => parent.slice(-length).join("/"));
      if (new Set(tails).size === tails.length) break;
    }
    for (const [index, { id }] of namesakes.entries()) hints.set(id, tails[index] ?? "");
  }
  return hints;
}
