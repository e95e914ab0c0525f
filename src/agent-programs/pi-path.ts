import { homedir } from "node:os";
import { delimiter, resolve } from "node:path";
import { fileURLToPath } from "node:url";

const UNUSUAL_SPACES = /[\u00a0\u2000-\u200a\u202f\u205f\u3000]/g;

/** The file that one of Pi's tools means by a path; models write it in many ways, and Pi understands them all. */
export function toolPath(written: string, cwd: string): string {
  const path = written.replace(UNUSUAL_SPACES, " ").replace(/^@/, "");
  if (path.startsWith("file://")) return fileURLToPath(path);
  return resolve(cwd, path.replace(/^~(?=\/|$)/, homedir()));
}

/** The program hands lists of folders over in variables. */
export function foldersIn(variable: string): string[] {
  return (process.env[variable] ?? "").split(delimiter).filter(Boolean);
}
