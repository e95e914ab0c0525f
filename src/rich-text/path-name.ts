/** The last piece of a path of any system. */
export function pathName(path = ""): string {
  return path.split(/[/\\]/).findLast((piece) => piece !== "") ?? path;
}
