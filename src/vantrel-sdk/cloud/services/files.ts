/*
 * Moves files between the local disk and the platform, and lists the platform's directories and
 * storages. An upload asks first whether the platform already has the file, then sends chunks in
 * order, declares them complete and polls until a path comes back; the same form fields accompany
 * each of these steps. A download has its local destination approved before anything is requested.
 * The bound filesystem keeps no state but a base directory: it joins relative paths to it and
 * leaves the work to the service.
 */
import { createHash } from "node:crypto";
import { type FileHandle, open } from "node:fs/promises";
import { basename, posix } from "node:path";
import { compactRecord, listItems } from "../../calls/body.ts";
import { waitUntil } from "../../calls/waiting.ts";
import { draftBeside, saveDownload } from "../../core/download.ts";
import { messageOf } from "../../core/errors.ts";
import type { LocalPathPolicy } from "../../core/local-path-policy.ts";
import type { Wire } from "../../core/values.ts";
import { type CloudScope, CloudService } from "../service.ts";

const DEFAULT_CHUNK_SIZE = 5 * 1024 * 1024;
const STORAGE_DIRECTORY_TYPES = ["global_public", "project", "global_user"];

const DOWNLOAD_TEXTS = {
  empty: "文件下载失败：响应没有正文",
  unwritable: "文件本地写入失败",
  broken: "文件下载中断，没有保存任何内容，请重试",
};

/**
 * The polling options take effect only if the file really has to be sent; a file the platform
 * already knows returns at once.
 */
interface UploadOptions extends Pick<CloudScope, "workspaceId"> {
  chunkSize?: number;
  pollIntervalMilliseconds?: number;
  pollTimeoutMilliseconds?: number;
}

export class CloudFilesService extends CloudService {
  fromDirectory(directory: string): BoundCloudFilesystem {
    if (!directory.startsWith("/")) throw new Error("平台目录必须是绝对路径");
    // "/data/" becomes "/data". The root would become an empty string, so it is put back as "/".
    return new BoundCloudFilesystem(this, directory.replace(/\/+$/, "") || "/");
  }

  async list(directory: string): Promise<Wire[]> {
    // The workspace is a hint from the context here, not a requirement: listing goes ahead without
    // one.
    const filter = compactRecord({ directory, workspace_id: this.context.workspaceId });
    const answer = await this.executor.execute("filesList", { body: { filter } });
    return listItems(answer, ["files", "list", "items"]);
  }

  async upload(
    localPath: string,
    directory: string,
    policy: LocalPathPolicy,
    options: UploadOptions = {},
  ): Promise<string> {
    // The policy decides on the local path before the file is opened, and its answer, not the
    // caller's text, is what gets opened and named.
    const source = await policy.requireSource(localPath);
    const name = basename(source);
    const file = await open(source);
    try {
      const { size } = await file.stat();
      // These fields tie the separate calls of one upload together, so they are built once and
      // reused unchanged. The tag comes from name and size alone: "a.txt" with 12 bytes hashes the
      // text "a.txt12".
      const form = {
        file_name: name,
        target_dir: directory,
        workspace_id: this.requireScope("workspaceId", options.workspaceId),
        file_tag: createHash("md5").update(`${name}${size}`).digest("hex"),
      };
      const stored = await this.executor.execute("filesCheckBeforeUpload", { body: form });
      const known = decodePlatformPath(stored?.file_path);
      // A path in the first answer means the platform has the file already, and no chunk is sent.
      if (known) return known;
      await this.#sendChunks(file, size, form, options.chunkSize ?? DEFAULT_CHUNK_SIZE);
      await this.executor.execute("filesUploadComplete", { body: form });
      // The `await` matters: without it the `finally` block would close the file before the
      // polling has ended.
      return await waitUntil(
        "turns",
        {
          pollIntervalMilliseconds: options.pollIntervalMilliseconds ?? 2000,
          timeoutMilliseconds: options.pollTimeoutMilliseconds ?? 30_000,
        },
        async () => {
          const status = await this.executor.execute("filesCheckUploadStatus", { body: form });
          // Undefined means there is no path yet and the polling goes on.
          return decodePlatformPath(status?.file_path);
        },
        () => `上传状态查询超时：${name}`,
      );
    } finally {
      await file.close();
    }
  }

  async download(path: string, localPath: string, policy: LocalPathPolicy): Promise<string> {
    const destination = await policy.requireDestination(localPath);
    const draft = await draftBeside(policy, destination);
    // The path travels as one segment of the address, where its slashes would split it. In
    // base64url "/a/b" becomes "L2EvYg".
    const token = Buffer.from(path).toString("base64url");
    const response = await this.executor.download("filesDownload", { path: { token } });
    await saveDownload(response, draft, destination, DOWNLOAD_TEXTS);
    return destination;
  }

  async listWorkspaceStorageDirectories(workspaces: readonly Wire[]) {
    const found: Record<string, { storages: unknown[]; error?: string }> = {};
    for (const workspace of workspaces) {
      const id = firstString(workspace, ["id", "workspace_id"]);
      // A workspace without an id can't be asked about and doesn't appear in the result.
      if (!id) continue;
      try {
        const storages = await this.listSystemStorages(id);
        found[id] = {
          storages: await Promise.all(
            storages.map((storage) => this.listStorageDirectories(workspace, storage)),
          ),
        };
      } catch (error) {
        // This catches a failure to list the storages, so one unreachable workspace doesn't cost
        // the others their results. Failures for single directories are caught further down, in
        // `listStorageDirectories`.
        found[id] = { storages: [], error: messageOf(error) };
      }
    }
    return found;
  }

  async listSystemStorages(workspaceId: string): Promise<Wire[]> {
    const body = { filter: { workspace_id: workspaceId } };
    return listItems(await this.executor.execute("filesListSystemStorages", { body }), ["system_storages"]);
  }

  async listStorageDirectories(workspace: Wire, storage: Wire) {
    const clusterId = firstString(storage, ["cluster_id"]);
    const storageType = firstString(storage, ["name", "storage_type"]);
    const region = firstString(workspace, ["region_id"]);
    const directories: Record<string, { items: Wire[]; error?: string }> = {};
    // The types are asked for one after the other, and each keeps its own error. A failure for
    // "project" thus leaves the entries of the other two intact.
    for (const name of STORAGE_DIRECTORY_TYPES) {
      const filter = {
        workspace_id: firstString(workspace, ["id", "workspace_id"]),
        system_storage_type: storageType,
        cluster_id: clusterId,
        name,
        ...(region && { region_id: region }),
      };
      try {
        directories[name] = { items: await this.listDirectories(filter) };
      } catch (error) {
        directories[name] = { items: [], error: messageOf(error) };
      }
    }
    return { clusterId, directories, storageType };
  }

  async listDirectories(filter: Wire): Promise<Wire[]> {
    return listItems(await this.executor.execute("filesListDirectories", { body: { filter } }), ["files"]);
  }

  async #sendChunks(file: FileHandle, size: number, form: Wire, chunkSize: number): Promise<void> {
    // One buffer serves all chunks. That works because a Blob copies the bytes it is given, so the
    // next read can't change a chunk already made.
    const buffer = Buffer.alloc(Math.min(chunkSize, size));
    let index = 0;
    // The offset grows by what was really read, since a read may return less than asked. With the
    // default size, 12 MiB go out as chunks 0, 1 and 2 of 5, 5 and 2 MiB. An empty file sends no
    // chunk.
    for (let offset = 0; offset < size; index++) {
      const { bytesRead } = await file.read(buffer, 0, Math.min(chunkSize, size - offset), offset);
      // Completed all the same, the platform would keep the short file as the whole one.
      if (bytesRead === 0) throw new Error(`上传中止：文件在上传期间变短：${form.file_name}`);
      const chunk = new Blob([buffer.subarray(0, bytesRead)]);
      await this.executor.execute("filesUploadChunk", { body: { ...form, chunk_index: index, chunk } });
      offset += bytesRead;
    }
  }
}

/** One directory of the platform; whoever has it can name nothing outside. */
export class BoundCloudFilesystem {
  readonly service: CloudFilesService;
  readonly directory: string;

  constructor(service: CloudFilesService, directory: string) {
    this.service = service;
    this.directory = directory;
  }

  async list(directory = ""): Promise<Wire[]> {
    return this.service.list(joinPlatformPath(this.directory, directory));
  }

  async upload(localPath: string, policy: LocalPathPolicy, directory = ""): Promise<string> {
    // No options are passed on, so the workspace must be set in the context, and the default chunk
    // size and polling times apply.
    return this.service.upload(localPath, joinPlatformPath(this.directory, directory), policy);
  }

  async download(path: string, localPath: string, policy: LocalPathPolicy): Promise<string> {
    return this.service.download(joinPlatformPath(this.directory, path), localPath, policy);
  }
}

export function joinPlatformPath(base: string, relative: string): string {
  if (relative === "") return base;
  // An absolute path starts with an empty segment, so "/etc" fails this test, as do "a//b", "a/"
  // and "../a". With base "/data", "a/b" gives "/data/a/b".
  if (relative.split("/").some((segment) => ["", ".", ".."].includes(segment)))
    throw new Error("平台相对路径不得是绝对路径，也不得包含空段、. 或 ..");
  return posix.join(base, relative);
}

function decodePlatformPath(value: unknown): string | undefined {
  // The platform sends paths in base64. Anything but a string, and a string that decodes to
  // nothing, counts as no path.
  return (typeof value === "string" && Buffer.from(value, "base64").toString()) || undefined;
}

function firstString(record: Wire, keys: readonly string[]): string {
  // The order of the keys is their priority. An empty string counts as found, a number becomes
  // text, and a record with none of the keys gives an empty string.
  return String(keys.map((key) => record[key]).find((value) => value !== undefined && value !== null) ?? "");
}
