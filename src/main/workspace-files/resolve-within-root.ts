import { resolve, sep } from "node:path";

/** The absolute path of something below `root`; links are not looked at, since people link folders into workspaces. */
export function resolveWithinRoot(root: string, path: string): string {
  if (!root) throw new Error("Workspace root must be non-empty");
  const absoluteRoot = resolve(root);
  const absolute = resolve(absoluteRoot, path.replace(/^[/\\]+/, ""));
  const inside = absoluteRoot.endsWith(sep) ? absoluteRoot : absoluteRoot + sep;
  if (absolute !== absoluteRoot && !absolute.startsWith(inside)) {
    throw new Error(`Path escapes workspace root: ${path}`);
  }
  return absolute;
}
