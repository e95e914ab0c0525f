/** Files of a workspace go by their path below its folder, with "/" on every system. */
export function toWorkspaceRelative(path: string, root?: string | null): string {
  const plain = tidy(path);
  if (!root || !isAbsolute(path)) return plain;
  const folder = tidy(root);
  if (plain === folder) return "";
  const start = folder.endsWith("/") ? folder : `${folder}/`;
  return plain.startsWith(start) ? plain.slice(start.length) : plain;
}

/** Whether the viewer can open the path as a file of the workspace. */
export function isWorkspacePath(path: string, root?: string | null): boolean {
  if (!root || !path) return false;
  const relative = toWorkspaceRelative(path, root);
  return (
    relative !== "" && !isAbsolute(relative) && !/^\.\.(\/|$)/.test(relative) && !/^[a-z]{2,}:/i.test(path)
  );
}

/** What a file names relative to itself. A path that begins with "/" starts from the top of the workspace. */
export function resolveFrom(file: string, path: string): string {
  const steps = path.startsWith("/") ? [] : file.split("/").slice(0, -1);
  for (const step of path.split("/")) {
    if (step === "..") steps.pop();
    else if (step && step !== ".") steps.push(step);
  }
  return steps.join("/");
}

/**
 * Agents add the line to a file's path as "#L12" or ":12". Where the extension comes only behind such a letter, that is
 * part of the name.
 */
export function filePathOfLink(href: string): string | undefined {
  if (/^([a-z][a-z\d+.-]+:|\/\/|[#?])/i.test(href)) return undefined;
  const path = href.replace(/(?<=\.\w+)[?#].*$|[?#][^.]*$/, "").replace(/(:\d+){1,2}$/, "");
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}

function isAbsolute(path: string): boolean {
  return /^([/\\]|[a-z]:[/\\])/i.test(path);
}

/** Without "." and "..", as far as they lead to a folder that the path names. */
function tidy(path: string): string {
  const steps: string[] = [];
  // A backslash is a letter like any other, unless the path is one of Windows.
  const plain = /^([a-z]:)?\\|^[a-z]:/i.test(path) ? path.replaceAll("\\", "/") : path;
  for (const step of plain.split("/")) {
    if (step === "" || step === ".") continue;
    if (step === ".." && steps.length > 0 && steps.at(-1) !== "..") steps.pop();
    else steps.push(step);
  }
  return (plain.startsWith("/") ? "/" : "") + steps.join("/");
}
