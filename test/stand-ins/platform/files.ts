import { createHash } from "node:crypto";
import { Refusal, type Row } from "./records.ts";

interface Upload {
  chunks: Buffer[];
  polls: number;
}

/** The files of the cloud edition, by their path. */
export class FileTree {
  readonly files = new Map<string, Buffer>();
  readonly #uploads = new Map<string, Upload>();

  /** Where a file of that name and size lies already. */
  find(form: Row): Row {
    const path = pathOf(form);
    const isThere = this.files.has(path) && tagOf(form, this.files.get(path)?.length) === form.file_tag;
    return isThere ? { file_path: encoded(path) } : {};
  }

  take(form: Row): Row {
    const key = String(form.file_tag);
    const upload = this.#uploads.get(key) ?? { chunks: [], polls: 0 };
    upload.chunks[Number(form.chunk_index)] = form.chunk as Buffer;
    this.#uploads.set(key, upload);
    return {};
  }

  /** Refuses what isn't whole: the tag tells how long the file is. */
  complete(form: Row): Row {
    const whole = Buffer.concat(this.#uploads.get(String(form.file_tag))?.chunks ?? []);
    if (tagOf(form, whole.length) !== form.file_tag) throw new Refusal(400, "Incomplete", "文件不完整");
    this.files.set(pathOf(form), whole);
    return {};
  }

  /** Known at the second question, as with a platform that moves the file first. */
  status(form: Row): Row {
    const upload = this.#uploads.get(String(form.file_tag));
    if (upload && upload.polls++ === 0) return {};
    this.#uploads.delete(String(form.file_tag));
    return this.find(form);
  }

  list(directory: string): Row[] {
    return [...this.files].flatMap(([path, content]) =>
      path.startsWith(`${directory}/`)
        ? [{ name: path.slice(directory.length + 1), is_dir: false, size: content.length }]
        : [],
    );
  }

  read(token: string): Buffer {
    const content = this.files.get(Buffer.from(token, "base64url").toString());
    if (!content) throw new Refusal(404, "NotFound", "文件不存在");
    return content;
  }
}

function pathOf(form: Row): string {
  return `${form.target_dir}/${form.file_name}`;
}

function tagOf(form: Row, size = 0): string {
  return createHash("md5").update(`${form.file_name}${size}`).digest("hex");
}

function encoded(path: string): string {
  return Buffer.from(path).toString("base64");
}
