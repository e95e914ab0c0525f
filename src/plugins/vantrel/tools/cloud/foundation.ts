/*
 * Declares the cloud tools that others build on: they settle the working context, move files, and
 * look up images and resource specs. Each group is made by `cloudTools` under its own heading and
 * spread into one flat list. Most calls go straight to a service, but the file transfers first
 * have the call's context resolve the local path. A finished download also yields a link to the
 * local file.
 */
import { basename } from "node:path";
import { pathToFileURL } from "node:url";
import { filledText, recordOf } from "#vantrel-sdk/core/values.ts";
import { resourceLink } from "../artifact.ts";
import { CREATE, cloudTools, LOCAL_WRITE, READ_ONLY, type ResourceLink } from "../definition.ts";
import { amount, oneOf, optional, platformDirectory, requiredText, text, whole } from "../fields.ts";

/** What every other tool of the cloud edition leans on. */
export const cloudFoundationToolDefinitions = [
  ...cloudTools("context", {
    context_current: {
      title: "查看当前岚序上下文",
      description: "查看当前 tenant、region、workspace、project 和 logic compute group。",
      annotations: READ_ONLY,
      input: {},
      // Answers from the context object alone, without asking `contextService`.
      call: ({ context }) => context.toJSON(),
    },
    users_get_current: {
      title: "查看当前岚序用户",
      description: "获取当前已登录 Cloud 用户。",
      annotations: READ_ONLY,
      input: {},
      call: ({ users }) => users.getCurrent(),
    },
    context_options: {
      title: "列出可用岚序上下文",
      description: "返回可用 workspace、project 和 logic compute group 树；选择后调用 context_build。",
      annotations: READ_ONLY,
      input: optional({ workspace_id: text }),
      async call({ context, contextService }, { workspaceId }) {
        // A given workspace id goes to the service, and the first entry of its list is taken as
        // the answer.
        const { workspaces } = await contextService.options(workspaceId);
        return {
          current: context.toJSON(),
          ...(workspaceId ? { workspace: workspaces[0] } : { workspaces }),
        };
      },
    },
    context_build: {
      title: "构建并保存岚序上下文",
      description: "校验并保存 Cloud Context；成功后后续调用自动复用，失败时保留原上下文。",
      annotations: LOCAL_WRITE,
      input: optional({
        tenant_id: text,
        region_id: text,
        workspace_id: text,
        project_id: text,
        logic_compute_group_id: text,
      }),
      // Every field is optional, so the choice may name just some of them; filling in or refusing
      // the rest is up to the service.
      call: ({ contextService }, choice) => contextService.build(choice),
    },
  }),
  ...cloudTools("files", {
    files_list: {
      title: "列出岚序文件",
      description: "列出指定平台绝对目录中的文件。",
      annotations: READ_ONLY,
      input: { platform_directory: platformDirectory },
      // Renamed because `platformDirectory` is also the imported field that describes the input.
      call: ({ files }, { platformDirectory: directory }) => files.list(directory),
    },
    files_upload: {
      title: "上传本地文件到岚序",
      description: "上传 allowed-root 内的普通文件；本地路径会经过防越界与符号链接检查。",
      annotations: CREATE,
      input: {
        local_path: requiredText,
        platform_directory: platformDirectory,
        ...optional({ workspace_id: text }),
      },
      async call({ files }, { localPath, platformDirectory: directory, workspaceId }, context) {
        // Resolved before the upload starts, so a path that the context refuses by throwing sends
        // nothing. The path policy goes along to the service as well.
        const source = context.localPath(localPath);
        return {
          platform_path: await files.upload(source, directory, context.pathPolicy(), { workspaceId }),
        };
      },
    },
    files_download: {
      title: "下载岚序文件到本地",
      description: "下载到 allowed-root 内的新文件；为避免数据损失，拒绝覆盖已有文件。",
      annotations: LOCAL_WRITE,
      input: { platform_path: requiredText, local_path: requiredText },
      async call({ files }, { platformPath, localPath }, context) {
        // As with the upload, a path refused here means that no download begins.
        const destination = context.localPath(localPath);
        // Reports the path that the service returns, not the one asked for. `downloadArtifact`
        // reads it under this very key, so renaming `local_path` here would silently lose the
        // link.
        return { local_path: await files.download(platformPath, destination, context.pathPolicy()) };
      },
      artifact: downloadArtifact,
    },
  }),
  ...cloudTools("images", {
    images_list: {
      title: "查找岚序镜像",
      description: "按 official、public 或 private 可见性查找可用于 Cloud 作业的镜像。",
      annotations: READ_ONLY,
      input: {
        visibility: oneOf("official", "public", "private").default("official"),
        ...optional({ page: amount, page_size: whole.min(-1) }),
      },
      // `visibility` is "official" unless given and goes separately; what remains is the paging,
      // which may be empty.
      call: ({ images }, { visibility, ...page }) => images.list(visibility, page),
    },
    images_get_by_address: {
      title: "按地址获取镜像",
      description: "从镜像地址解析 Cloud 已登记镜像信息。",
      annotations: READ_ONLY,
      input: { image_address: requiredText },
      call: ({ images }, { imageAddress }) => images.getByAddress(imageAddress),
    },
  }),
  ...cloudTools("resource_specs", {
    resource_specs_find: {
      title: "查找 Cloud 资源规格",
      description: "按作业用途列出资源规格或选择最小规格；显式 LCG 优先，未传时复用 Cloud Context。",
      annotations: READ_ONLY,
      input: {
        purpose: oneOf(
          "notebook",
          "train",
          "ray_job",
          "hpc",
          "inference_serving",
          "web_agent",
          "mcp",
          "managed_agent",
        ),
        selection: oneOf("all", "minimum", "minimum_gpu").default("all"),
        ...optional({ logic_compute_group_id: text }),
      },
      // `choice` carries the selection, "all" by default, and the compute group if one was named.
      call: ({ resourceSpecs }, { purpose, ...choice }) => resourceSpecs.find(purpose, choice),
    },
  }),
];

/**
 * A result without a usable path gets no link.
 */
function downloadArtifact(result: unknown): ResourceLink | undefined {
  const path = filledText(recordOf(result).local_path);
  return path ? resourceLink(pathToFileURL(path).href, basename(path) || path, "岚序 · 文件下载") : undefined;
}
