/*
 * Creates skills from files on the platform and reads, lists, changes and deletes them. Every
 * creation ends in createFromPath, which checks the path and the name before it sends anything
 * that creates; a local source is first uploaded through the files service to obtain such a path.
 * Scope is resolved by the callers of createFromPath, which uses the ids as given. Inspection
 * gathers detail, versions and one file, and survives the loss of the last two.
 */
import { type Given, listItems, named, snake } from "../../calls/body.ts";
import { messageOf } from "../../core/errors.ts";
import type { LocalPathPolicy } from "../../core/local-path-policy.ts";
import type { Wire } from "../../core/values.ts";
import type { VantrelContext } from "../context.ts";
import type { CloudExecutor } from "../executor.ts";
import { type CloudScope, CloudService } from "../service.ts";
import type { CloudFilesService } from "./files.ts";

const FILTER = snake("name", "projectIds", "creatorIds", "workspaceId");
const LIST = snake("page", "pageSize");
const UPDATE = snake("name", "description", "tags");
/**
 * 256 times 1024 bytes, the limit inspect applies to a file unless the caller sets another.
 */
const MOST_FILE_BYTES = 262_144;

interface SkillTexts {
  name: string;
  nameEn?: string;
  description?: string;
  tags?: unknown[];
}

interface SkillImport extends SkillTexts, CloudScope {
  source:
    | { kind: "platform"; platformPath: string }
    | { kind: "local"; localPath: string; platformDirectory?: string };
}

type ListOptions = Given<typeof FILTER> & Given<typeof LIST>;

/**
 * Skills, together with the files service that local imports need for their upload.
 */
export class CloudSkillsService extends CloudService {
  readonly files: CloudFilesService;

  constructor(executor: CloudExecutor, context: VantrelContext, files: CloudFilesService) {
    super(executor, context);
    this.files = files;
  }

  async import(input: SkillImport, policy?: LocalPathPolicy): Promise<Wire> {
    // Resolved once at the start, so that the upload and the creation use the same workspace.
    const { workspace_id: workspaceId, project_id: projectId } = this.place(input);
    const home = { workspaceId, projectId };
    const { source } = input;
    if (source.kind === "platform") {
      requirePlatformPath(source.platformPath, "source.platformPath");
      // The spreads go from weak to strong: the resolved ids replace those of the input, and the
      // source adds its platformPath.
      return this.createFromPath({ ...input, ...home, ...source, fileSourceType: "platform" });
    }
    // Only a local source reads from this machine, so only here is a policy demanded, before any
    // directory is asked for or file uploaded.
    if (!policy) throw new Error("本地 Skill 导入需要 CloudFilesService 和 LocalPathPolicy");
    // An empty platformDirectory counts as none and leads to the temporary directory of the
    // workspace.
    const directory = source.platformDirectory || (await this.#cacheDirectory(workspaceId));
    // Checked after the choice, so the directory named by the platform has to be absolute too.
    requirePlatformPath(directory, "source.platformDirectory");
    const platformPath = await this.files.upload(source.localPath, directory, policy, { workspaceId });
    // Tells the platform where the file lies: "platform" in a directory the caller chose, "upload"
    // in the temporary one.
    const fileSourceType = source.platformDirectory ? "platform" : "upload";
    return this.createFromPath({ ...input, ...home, platformPath, fileSourceType });
  }

  async createFromPlatform(input: SkillTexts & CloudScope & { platformPath: string }): Promise<Wire> {
    const { workspace_id: workspaceId, project_id: projectId } = this.place(input);
    return this.createFromPath({ ...input, workspaceId, projectId, fileSourceType: "platform" });
  }

  async createFromPath(
    input: SkillTexts & CloudScope & { platformPath: string; fileSourceType: "platform" | "upload" },
  ): Promise<Wire> {
    const { name, platformPath, projectId, workspaceId } = input;
    requirePlatformPath(platformPath, "platformPath");
    const query = { name, project_id: projectId };
    // The name is checked within the project before the creation is sent. For a local source the
    // upload has already happened by then.
    const taken = await this.executor.execute("skillsCheckName", { query });
    // Only an explicit true stops the creation; an answer without the field counts as free.
    if (taken?.is_exist === true) throw new Error(`Skill 名称已存在：${name}`);
    // An absent description or tag list is sent as an empty one, and an empty English name is
    // derived from the name.
    return this.executor.execute("skillsCreate", {
      body: {
        name,
        name_en: input.nameEn || slugOf(name),
        workspace_id: workspaceId,
        project_id: projectId,
        file_path: platformPath,
        file_source_type: input.fileSourceType,
        description: input.description ?? "",
        tags: input.tags ?? [],
      },
    });
  }

  get(skillId: string): Promise<Wire> {
    return this.executor.execute("skillsGet", { path: { skill_id: skillId } });
  }

  async list(options: ListOptions = {}): Promise<Wire[]> {
    // Page settings stand at the top of the body, the conditions inside filter.
    const body = { ...named(LIST, options), filter: named(FILTER, options) };
    return listItems(await this.executor.execute("skillsList", { body }));
  }

  async listMine(options: ListOptions = {}): Promise<Wire[]> {
    // The caller's own id comes last and replaces any creatorIds in the options.
    return this.list({ ...options, creatorIds: [await this.currentUserId()] });
  }

  async listVersions(skillId: string): Promise<Wire[]> {
    return listItems(await this.executor.execute("skillsListVersions", { path: { skill_id: skillId } }));
  }

  /**
   * The type stays unknown because the content may be text or something else; boundedFile deals
   * with both.
   */
  getFile(skillId: string, filePath: string): Promise<unknown> {
    const query = { file_path: filePath };
    return this.executor.execute<unknown>("skillsGetFile", { path: { skill_id: skillId }, query });
  }

  createVersionFromPlatform(
    skillId: string,
    { platformPath, description = "" }: { platformPath: string; description?: string },
  ): Promise<Wire> {
    return this.executor.execute("skillsCreateVersion", {
      path: { skill_id: skillId },
      body: { file_path: platformPath, file_source_type: "platform", description },
    });
  }

  async inspect(
    skillId: string,
    options: { includeVersions?: boolean; filePath?: string; maxFileBytes?: number } = {},
  ) {
    // Versions are fetched unless switched off, a file only if a path is given.
    const { includeVersions = true, filePath, maxFileBytes = MOST_FILE_BYTES } = options;
    const detail = await this.get(skillId);
    const partialErrors: Record<string, string> = {};
    const parts: { versions?: Wire[]; file?: unknown } = {};
    // Each part has its own try, so a failed version list does not cost the caller the file. A
    // part missing from the result was either not asked for or has its message in partialErrors.
    try {
      if (includeVersions) parts.versions = await this.listVersions(skillId);
    } catch (error) {
      partialErrors.versions = messageOf(error);
    }
    try {
      if (filePath) parts.file = boundedFile(await this.getFile(skillId, filePath), maxFileBytes);
    } catch (error) {
      partialErrors.file = messageOf(error);
    }
    return { detail, ...parts, partialErrors };
  }

  async update(skillId: string, patch: Given<typeof UPDATE>): Promise<Wire> {
    // Only the fields listed in UPDATE are taken from the patch, and the skill is read again to
    // return its new state.
    await this.executor.execute("skillsUpdate", { path: { skill_id: skillId }, body: named(UPDATE, patch) });
    return this.get(skillId);
  }

  delete(skillId: string): Promise<Wire> {
    return this.executor.execute("skillsDelete", { path: { skill_id: skillId } });
  }

  async #cacheDirectory(workspaceId: string): Promise<string> {
    const answer = await this.executor.execute("skillsGetCacheDir", { query: { workspace_id: workspaceId } });
    const directory = answer?.cache_dir;
    // Without this check an answer that lacks the directory would surface later as a misleading
    // complaint about source.platformDirectory.
    if (typeof directory !== "string" || !directory)
      throw new Error("Skill 临时上传目录响应中缺少 cache_dir");
    return directory;
  }
}

function requirePlatformPath(path: string, field: string): void {
  // The optional call lets undefined and null fail with this message as well. "/data/a" passes,
  // while "data/a" and an empty text do not.
  if (!path?.startsWith("/")) throw new Error(`${field} 必须是非空平台绝对路径`);
}

function slugOf(name: string): string {
  // "My Skill (v2)" becomes "my-skill-v2-" and then "my-skill-v2". Each run of other characters
  // has shrunk to one dash, so removing a single dash at either end is enough.
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
  // A name without Latin letters or digits, such as one in Chinese, leaves nothing over and gets
  // this fixed word.
  return slug || "skill";
}

function boundedFile(file: unknown, most: number): unknown {
  // Size is counted in UTF-8 bytes, not characters. Anything but text is measured by its JSON
  // form, and undefined, which has none, counts as empty.
  const bytes = Buffer.from(typeof file === "string" ? file : (JSON.stringify(file) ?? ""));
  // A file of exactly the limit still passes, and it is returned in its original form, not as
  // JSON.
  if (bytes.length <= most) return file;
  // The cut may fall inside a character: with a limit of 5, three Chinese characters of 3 bytes
  // each keep the first whole, and the broken second one ends as a replacement sign.
  // original_bytes tells the full size.
  return { truncated: true, preview: bytes.subarray(0, most).toString(), original_bytes: bytes.length };
}
