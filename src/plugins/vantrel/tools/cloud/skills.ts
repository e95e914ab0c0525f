/*
 * Declares the tools for cloud skills. Most calls forward their options to the skills client, with
 * skillId split off as the first argument. Import is the exception: it rebuilds its nested source
 * object and uses two helpers from the third argument, one to turn the given local path into the
 * path that is sent and one to supply the path policy.
 */
import { z } from "zod";
import { listed } from "../calls.ts";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  cloudPage,
  count,
  flag,
  mine,
  optional,
  platformDirectory,
  requiredText,
  text,
  texts,
} from "../fields.ts";

/**
 * kind decides which fields apply: platform_path for "platform", local_path and an optional
 * platform_directory for "local".
 */
const source = z.discriminatedUnion("kind", [
  z.object({ kind: z.literal("platform"), platform_path: text }),
  z.object({
    kind: z.literal("local"),
    local_path: text,
    ...optional({ platform_directory: platformDirectory }),
  }),
]);

export const cloudSkillToolDefinitions = cloudTools("skills", {
  skills_list: {
    title: "查找 Skill",
    description: "按名称、项目或创建人查找 Cloud Skill。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ name: text, project_ids: texts, creator_ids: texts }),
      mine,
      ...optional({ workspace_id: text }),
    },
    call: ({ skills }, options) => listed(skills, options),
  },
  skills_inspect: {
    title: "检查 Skill",
    description: "聚合 Skill 详情、版本和一个有界文件内容。",
    annotations: READ_ONLY,
    input: {
      skill_id: requiredText,
      include_versions: flag.default(true),
      ...optional({ file_path: text, max_file_bytes: count.max(1_048_576) }),
    },
    // A file read is capped at 1_048_576 bytes, which is 1024 × 1024 or 1 MiB. Versions are
    // included unless turned off.
    call: ({ skills }, { skillId, ...options }) => skills.inspect(skillId, options),
  },
  skills_import: {
    title: "导入 Skill",
    description: "从平台路径或 allowed-root 内的本地文件导入 Skill。",
    annotations: CREATE,
    input: {
      name: requiredText,
      ...optional({ name_en: text }),
      source,
      ...optional({ description: text, tags: texts, workspace_id: text, project_id: text }),
    },
    // Only top-level keys arrive in camelCase, so the fields inside source are renamed by hand, as
    // from.platform_path to platformPath. A new field in the source shape needs a line here too,
    // or it is dropped. The local path goes through localPath, and the policy is passed for both
    // kinds.
    call: ({ skills }, { source: from, ...options }, { pathPolicy, localPath }) =>
      skills.import(
        {
          ...options,
          source:
            from.kind === "platform"
              ? { kind: from.kind, platformPath: from.platform_path }
              : {
                  kind: from.kind,
                  localPath: localPath(from.local_path),
                  platformDirectory: from.platform_directory,
                },
        },
        pathPolicy(),
      ),
  },
  skills_create_version: {
    title: "创建 Skill 版本",
    description: "从平台文件为现有 Skill 创建新版本。",
    annotations: CREATE,
    input: { skill_id: requiredText, platform_path: requiredText, ...optional({ description: text }) },
    // Takes platform paths only; a local file can come in through import but not as a new version
    // here.
    call: ({ skills }, { skillId, ...options }) => skills.createVersionFromPlatform(skillId, options),
  },
  skills_update: {
    title: "更新 Skill",
    description: "更新 Skill 名称、描述或标签。",
    annotations: UPDATE,
    input: { skill_id: requiredText, ...optional({ name: text, description: text, tags: texts }) },
    call: ({ skills }, { skillId, ...changes }) => skills.update(skillId, changes),
  },
  skills_delete: {
    title: "删除 Skill",
    description: "永久删除指定 Cloud Skill。",
    annotations: DESTRUCTIVE,
    input: { skill_id: requiredText },
    call: ({ skills }, { skillId }) => skills.delete(skillId),
  },
});
