/*
 * Builds the private tools that an agent uses before it creates anything: they find a workspace,
 * show or save the context, and look up resource specs and images. The usual path runs from
 * context_options, which lists the ids, to context_build, which saves a choice of them. The calls
 * are thin: they reshape the checked options and pass them to a service of the client. Each group
 * has its own privateTools call because the module name in a listing is set per call.
 */
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { LOCAL_WRITE, privateTools, READ_ONLY } from "../definition.ts";
import { amount, count, flag, oneOf, optional, privateScope, text, texts, whole } from "../fields.ts";

const { user, workspace, project, resourcePrice, image } = PRIVATE_V2_OPERATIONS;

/**
 * Shared by context_options and context_build, so that the tool that lists the choices and the one
 * that saves them ask the same three operations of a backend. The first needs the user's details
 * besides.
 */
const CHOICES = [workspace.listWorkspaces, project.getProjectForPage, workspace.listLogicComputeGroups];

/** What every other tool of the private edition leans on. */
export const privateFoundationToolDefinitions = [
  ...privateTools("workspaces", {
    workspaces_list: {
      title: "列出可选工作空间",
      description:
        "列出当前用户可选择的 Private 工作空间，仅提取 userWorkspaceList；不依赖当前 Private Context 的 workspace_id，返回的 workspace_id 可用于 train_list。此 Tool 仅在 Discovery 公开 user.GetRoutes 时注册；不可见时使用 context_options 选择 workspace。",
      annotations: READ_ONLY,
      needs: [user.getRoutes],
      input: optional({ workspace_id: text }),
      call: ({ contextService }, options) => contextService.listSelectableWorkspaces(options),
    },
  }),
  ...privateTools("context", {
    context_current: {
      title: "查看当前 Private 上下文",
      description: "查看当前工作空间、项目和逻辑计算组。",
      annotations: READ_ONLY,
      needs: [],
      input: {},
      // Here context is the client's saved scope, not the ToolContext that calls get as their
      // third argument. The tool needs no backend operation.
      call: ({ context }) => context.toJSON(),
    },
    context_options: {
      title: "列出 Private 上下文选项",
      description:
        "无参返回所有工作空间，但只加载前 10 个可用空间的项目和逻辑计算组；children_status=not_loaded 时用 workspace_id 单独获取；单个子请求失败时保留其他结果并写入 workspace_errors；最后调用 context_build。",
      annotations: READ_ONLY,
      needs: [user.getUserDetail, ...CHOICES],
      input: optional({ workspace_id: text }),
      async call({ context, contextService }, { workspaceId }) {
        const { workspaces, workspaceErrors, workspaceQueryLimit } =
          await contextService.options(workspaceId);
        // With a workspace_id the answer has a single workspace, the first one found, and without
        // it the whole list under workspaces. If nothing was found for the id, workspace is
        // undefined. The errors are there in both cases, but the query limit only when the service
        // reports one.
        return {
          current: context.toJSON(),
          ...(workspaceId ? { workspace: workspaces[0] } : { workspaces }),
          workspace_errors: workspaceErrors,
          ...(workspaceQueryLimit && { workspace_query_limit: workspaceQueryLimit }),
        };
      },
    },
    context_build: {
      title: "构建并保存 Private 上下文",
      description: "校验并保存独立的 Private 上下文；成功后后续 harness 启动会自动恢复，失败时保留原上下文。",
      annotations: LOCAL_WRITE,
      needs: CHOICES,
      input: privateScope,
      call: ({ contextService }, choice) => contextService.build(choice),
    },
  }),
  ...privateTools("resource_specs", {
    resource_specs_find: {
      title: "查找 Private 资源规格",
      description:
        "按 notebook、train、hpc、inference_serving（CUSTOM/SERVE）或 inference_serving_dynamic（SERVERLESS/SERVE_DYNAMIC）用途列出规格或选择最小规格。显式 workspace_id/project_id/logic_compute_group_id 必须是 ID（优先来自 context_current），不要传显示名；CUSTOM/SERVERLESS 是部署类型不是 workspace。未传字段复用当前 Private Context。",
      annotations: READ_ONLY,
      needs: [resourcePrice.getLogicComputeGroupResourceSpecPrices],
      input: {
        purpose: oneOf("notebook", "train", "hpc", "inference_serving", "inference_serving_dynamic"),
        selection: oneOf("all", "minimum", "minimum_gpu").default("all"),
        ...optional({ task_priority: whole }),
        ...privateScope,
      },
      // The selection decides the method and isn't passed on itself: "all", also the default,
      // lists the specs, "minimum" asks for the smallest with requireGpu false, and "minimum_gpu"
      // for the smallest with requireGpu true. Purpose, priority and scope go along unchanged in
      // query.
      call: ({ resourceSpecs }, { selection, ...query }) =>
        selection === "all"
          ? resourceSpecs.list(query)
          : resourceSpecs.getMinimum({ ...query, requireGpu: selection === "minimum_gpu" }),
    },
  }),
  ...privateTools("images", {
    images_list: {
      title: "查找 Private 镜像",
      description:
        "列出 Discovery 明确公开的 Private 镜像，供 Train、HPC、Notebook 和推理任务创建前选镜像。创建时必须原样使用同一条结果的 address 作为 image_address、source 作为 image_type，不要跨记录拼接或猜地址。默认 success_only=true：本页只返回可用镜像（status 为空或 SUCCESS）。total 仍是后端目录总数，用于翻页；omitted 是本页被去掉的条数。本页 images 为空但 total>0 时翻下一页，不要把 total 当成可用条数。需要看失败镜像时设 success_only=false。不要默认 visibility=official。用户点名镜像用 keyword/specific_name，且点名时不要带 support_brand_list。仅 CUSTOM 推理且用户未指定来源时再用 visibility=official。support_brand_list 默认 brand_match_mode=prefer：软偏好，保留品牌匹配、通用（brand 空串）和未标注（supportBrands 为空）的镜像，并按 matched>universal>unlabeled 排序；不会交给后端硬过滤。只有明确要求严格品牌匹配时才用 brand_match_mode=require。选镜像时可用较大 page_size；多条候选时让用户确认。",
      annotations: READ_ONLY,
      needs: [image.listImages],
      input: {
        ...optional({
          visibility: oneOf("official", "public", "private", "project"),
          keyword: text,
          project_id: text,
          started_at: text,
          ended_at: text,
          source: text,
          source_list: texts,
          specific_name: text,
          support_brand_list: texts,
        }),
        brand_match_mode: oneOf("prefer", "require").default("prefer"),
        ...optional({
          registry_id: text,
          registry_workspace_id: text,
          registry_logic_compute_group_id: text,
          publish_status: text,
        }),
        success_only: flag.default(true),
        ...optional({ page: amount, page_size: count }),
      },
      call({ images }, { registryWorkspaceId, registryLogicComputeGroupId, ...query }) {
        // One of the two ids is enough for a hint; the other then stays undefined in it. With
        // neither, registryHint is left out altogether. registry_id isn't part of the hint and
        // travels in query as registryId.
        const isHinted = registryWorkspaceId !== undefined || registryLogicComputeGroupId !== undefined;
        return images.list({
          ...query,
          ...(isHinted && {
            registryHint: {
              workspaceId: registryWorkspaceId,
              logicComputeGroupId: registryLogicComputeGroupId,
            },
          }),
        });
      },
    },
  }),
];
