/*
 * Remembers on disk what one user last chose on one backend. Reading takes two steps:
 * loadForBackend compares the address, and acceptUser then compares the user. A choice that fails
 * either step is removed, but only after another look at the file, since its content may have
 * changed since it was read. File failures come out as a VantrelError that names the step and the
 * path.
 */
import nodePath, { posix } from "node:path";
import { type ContextShape, type ContextValues, fieldsOf } from "./context.ts";
import { defaultCredentialsPath } from "./credentials.ts";
import { VantrelError } from "./errors.ts";
import { AtomicJsonFile } from "./state-file.ts";
import { filledText, isRecord, normalizeBackendBaseUrl } from "./values.ts";

/**
 * A file with another number counts as unreadable, and the next load clears it away.
 */
const CONTEXT_SCHEMA_VERSION = 1;

export interface StoredContext<Field extends string> {
  backendBaseUrl: string;
  userId: string;
  context: { [F in Field]?: string };
}

/** The last choice of one user on one backend, beside the credential file. It goes when it is anybody else's. */
export class ContextStore<Field extends string> {
  readonly shape: ContextShape<Field>;
  readonly file: AtomicJsonFile;

  constructor(shape: ContextShape<Field>, credentialsPath = defaultCredentialsPath()) {
    this.shape = shape;
    // A path with forward slashes only is joined by POSIX rules on each system, so it keeps its
    // style on Windows too. For "/srv/u/config.json" and the shape name "Cloud" the result is
    // "/srv/u/cloud-context.json".
    const rules = credentialsPath.includes("/") && !credentialsPath.includes("\\") ? posix : nodePath;
    const name = `${shape.name.toLowerCase()}-context.json`;
    this.file = new AtomicJsonFile(rules.join(rules.dirname(credentialsPath), name));
  }

  get path(): string {
    return this.file.path;
  }

  async loadForBackend(backendBaseUrl: string): Promise<StoredContext<Field> | undefined> {
    let content: unknown;
    try {
      content = await this.file.read();
      if (content === undefined) return undefined;
    } catch (error) {
      // Broken JSON leaves `content` undefined and goes on to the clean-up below. Other failures
      // are reported, since they say nothing about the content.
      if (!(error instanceof SyntaxError)) throw this.#failure("读取", error);
    }
    const stored = this.#normalize(content);
    if (!stored) {
      await this.#attempt("清理无效", () => this.#removeUnreadable());
      return undefined;
    }
    // #normalize has put the stored address through the same function, so the two can be compared
    // as text.
    if (stored.backendBaseUrl === normalizeBackendBaseUrl(backendBaseUrl)) return stored;
    await this.#removeIfStill(stored);
    return undefined;
  }

  async acceptUser(
    stored: StoredContext<Field>,
    userId: string,
  ): Promise<{ [F in Field]?: string } | undefined> {
    // A copy, so that changes made by the caller don't reach the stored record.
    if (stored.userId === userId) return { ...stored.context };
    await this.#removeIfStill(stored);
    return undefined;
  }

  async save(
    identity: { backendBaseUrl: string; userId: string },
    context: ContextValues<Field>,
  ): Promise<void> {
    const { name, fields, optional } = this.shape;
    const required = fieldsOf(this.shape).filter((field) => !optional.includes(field));
    // Blank text counts as missing. The check comes before the write, so an incomplete choice
    // leaves the old file in place.
    const lacks = required.find((field) => !filledText(context[field]));
    if (lacks || !filledText(identity.userId)) {
      throw new VantrelError("CONFIGURATION_ERROR", `${name} Context 缺少 ${lacks ?? "userId"}，不能持久化`);
    }
    // Keys are the shape's outside names. An empty optional field is written as null, which
    // #normalize later reads as absent.
    const record = {
      schema_version: CONTEXT_SCHEMA_VERSION,
      backend_base_url: normalizeBackendBaseUrl(identity.backendBaseUrl),
      user_id: identity.userId.trim(),
      context: Object.fromEntries(
        fieldsOf(this.shape).map((field) => [fields[field], filledText(context[field]) ?? null]),
      ),
    };
    await this.#attempt("保存", () => this.file.write(record));
  }

  remove(): Promise<boolean> {
    return this.#attempt("清理", () => this.file.remove());
  }

  #normalize(content: unknown): StoredContext<Field> | undefined {
    if (!isRecord(content) || content.schema_version !== CONTEXT_SCHEMA_VERSION) return undefined;
    const { context: choice } = content;
    const backendBaseUrl = filledText(content.backend_base_url);
    const userId = filledText(content.user_id);
    if (!backendBaseUrl || !userId || !isRecord(choice)) return undefined;
    const context: { [F in Field]?: string } = {};
    for (const field of fieldsOf(this.shape)) {
      const value = filledText(choice[this.shape.fields[field]]);
      // A blank optional field is just left out; a blank required one makes the whole record
      // invalid.
      if (value) context[field] = value;
      else if (!this.shape.optional.includes(field)) return undefined;
    }
    return { backendBaseUrl: normalizeBackendBaseUrl(backendBaseUrl), userId, context };
  }

  #removeIfStill({ backendBaseUrl, userId }: StoredContext<Field>): Promise<boolean> {
    return this.#attempt("清理", () =>
      this.file.removeIf((content) => {
        // Only the owner is compared, not the choice: a file that now belongs to someone else
        // stays, and so does one that no longer reads as a valid record.
        const now = this.#normalize(content);
        return now?.backendBaseUrl === backendBaseUrl && now.userId === userId;
      }),
    );
  }

  /** Another program may have put a good one there meanwhile. */
  #removeUnreadable(): Promise<boolean> {
    // Read, check and removal happen under one lock, so no other holder of it can write in
    // between. The lock is already held, hence removeUnlocked.
    return this.file.runWithLock(async () => {
      const content = await this.file.read().catch(() => undefined);
      return !this.#normalize(content) && (await this.file.removeUnlocked());
    });
  }

  async #attempt<T>(verb: string, step: () => Promise<T>): Promise<T> {
    try {
      return await step();
    } catch (error) {
      throw this.#failure(verb, error);
    }
  }

  #failure(verb: string, cause: unknown): unknown {
    // Passed on as it is, so that its code and message aren't hidden behind a general one.
    if (cause instanceof VantrelError) return cause;
    return new VantrelError(
      "CONFIGURATION_ERROR",
      `${verb} ${this.shape.name} Context 文件失败：${this.path}`,
      {
        cause,
      },
    );
  }
}
