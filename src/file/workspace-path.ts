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
