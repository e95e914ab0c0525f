/*
 * Decides whether a local path may be read from or written to, by comparing its real location with
 * the real locations of the allowed folders. The folders are resolved once, on construction, and
 * every check waits for that result. Sources and directories are resolved themselves, while a
 * destination is judged by its parent folder because it doesn't exist yet. Refusals share one
 * error code, FILESYSTEM_POLICY_DENIED.
 */
import { constants } from "node:fs";
import { access, type FileHandle, lstat, open, realpath, stat } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, relative, resolve } from "node:path";
import { codeOf, VantrelError } from "./errors.ts";

/**
 * Confines what agents upload and download to some folders. Sources count where they really are, whatever links lead
 * there; a destination is always a new name.
 */
export class LocalPathPolicy {
  readonly roots: Promise<string[]>;

  constructor(folders: readonly string[] = [process.cwd()]) {
    if (folders.length === 0)
      throw new VantrelError("CONFIGURATION_ERROR", "至少需要配置一个本地文件允许目录");
    // One folder that can't be resolved rejects the whole promise, so no check passes after that.
    this.roots = Promise.all(folders.map((folder) => realpath(resolve(folder))));
    // The first check reports it. Nobody may ever check.
    this.roots.catch(() => {});
  }

  async requireSource(path: string): Promise<string> {
    // Resolved before the check: a link inside an allowed folder that points outside is judged by
    // where it leads.
    const real = await realpath(resolve(path));
    await this.assertAllowed(real);
    if (!(await stat(real)).isFile()) throw denied(`上传源必须是普通文件：${real}`);
    await access(real, constants.R_OK);
    return real;
  }

  async requireDirectory(path: string): Promise<string> {
    const real = await realpath(resolve(path));
    await this.assertAllowed(real);
    if (!(await stat(real)).isDirectory()) throw denied(`路径不是目录：${real}`);
    return real;
  }

  async requireDestination(path: string): Promise<string> {
    const target = resolve(path);
    // The parent folder must already exist, or this fails with the system's error.
    const folder = await realpath(dirname(target));
    await this.assertAllowed(folder);
    try {
      // `lstat` doesn't follow links, so even a dangling link counts as a taken name.
      await lstat(join(folder, basename(target)));
    } catch (error) {
      if (codeOf(error) === "ENOENT") return target;
      throw error;
    }
    throw destinationExists(target);
  }

  async openDestination(path: string): Promise<FileHandle> {
    // "wx" fails if somebody has created the name since the check.
    return open(await this.requireDestination(path), "wx", 0o600);
  }

  async assertAllowed(path: string): Promise<void> {
    const allowedRoots = await this.roots;
    if (!allowedRoots.some((root) => isInside(root, path)))
      throw denied(`本地路径不在允许目录中：${path}`, { allowedRoots });
  }
}

export function destinationExists(target: string, cause?: unknown): VantrelError {
  return denied(`下载目标已存在，拒绝覆盖：${target}`, undefined, cause);
}

export function denied(message: string, details?: unknown, cause?: unknown): VantrelError {
  return new VantrelError("FILESYSTEM_POLICY_DENIED", message, { details, cause });
}

function isInside(root: string, path: string): boolean {
  // From `/data/in`, `/data/in/a.txt` gives `a.txt` and passes, `/data/out` gives `../out` and
  // doesn't. On Windows, a path on another drive stays absolute.
  const way = relative(root, path);
  return way === "" || (!way.startsWith("..") && !isAbsolute(way));
}
