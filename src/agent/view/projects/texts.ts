/*
 * Holds the English and Chinese wording for creating, picking and trusting projects, in the
 * namespace "agent" that the panels' texts use too.
 */
import { defineLocaleBundle } from "#ui/locale-bundle.ts";

/**
 * `{{folder}}` and `{{files}}` are filled in by `useFolderTrust` and have to keep these names in
 * both languages. The files come as one string with a line each, hence the blank line before them.
 * Keys are looked up by dotted path, such as "project.trustTitle", so renaming one means changing
 * its callers too.
 */
export const texts = defineLocaleBundle({
  ns: "agent",
  en: {
    project: {
      newProject: "New project",
      namePlaceholder: "Project name",
      createSuccess: "Project created",
      createFailed: "Failed to create project",
      duplicatePath: "A project already exists for this folder",
      trustTitle: "Do you trust this project?",
      trustDescription:
        "As soon as an agent works in {{folder}}, these settings can start programs on your computer:\n\n{{files}}",
      trust: "I trust it",
      trustFailed: "Your answer could not be saved",
    },
    workspace: {
      defaultLabel: "Project",
      name: "Name",
      path: "Path",
      add: "Add project",
      noProject: "No project",
      search: "Search",
      searchPlaceholder: "Search projects",
      noResults: "No matching projects",
    },
  },
  cn: {
    project: {
      newProject: "新建项目",
      namePlaceholder: "项目名称",
      createSuccess: "项目已创建",
      createFailed: "创建项目失败",
      duplicatePath: "该文件夹已有项目",
      trustTitle: "是否信任此项目？",
      trustDescription: "智能体一旦在 {{folder}} 中工作，以下设置就可能在你的电脑上启动程序：\n\n{{files}}",
      trust: "信任",
      trustFailed: "无法保存你的选择",
    },
    workspace: {
      defaultLabel: "项目",
      name: "名称",
      path: "路径",
      add: "创建项目",
      noProject: "不使用项目",
      search: "搜索",
      searchPlaceholder: "搜索项目",
      noResults: "无匹配项目",
    },
  },
});
