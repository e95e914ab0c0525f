import { defineLocaleBundle } from "#ui/locale-bundle.ts";

export const texts = defineLocaleBundle({
  ns: "agent",
  en: {
    project: {
      newProject: "New project",
      namePlaceholder: "Project name",
      createSuccess: "Project created",
      createFailed: "Failed to create project",
      duplicatePath: "A project already exists for this folder",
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
