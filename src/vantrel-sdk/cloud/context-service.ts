/*
 * Lists what a user can work with and settles tenant, compute group, workspace and project into
 * one consistent context. `build` works on a candidate with an executor of its own: the tenant
 * comes first, the lists are fetched under it, and the choosers then fill or check the candidate
 * in turn. The result is saved under address and user id before it replaces the shared context. A
 * choice that can't be made or doesn't fit throws CONTEXT_SELECTION_REQUIRED, with details where
 * there is a selection to name.
 */
import { listItems } from "../calls/body.ts";
import {
  compareWorkspaceOptions,
  idOf,
  isWorkspaceEnabled,
  nameOf,
  projectWorkspaceIds,
  type WorkspaceChildren,
  whole,
  workspaceChildren,
} from "../calls/choices.ts";
import { type ContextValues, mergeContextSources } from "../core/context.ts";
import type { ContextStore } from "../core/context-store.ts";
import { VantrelError } from "../core/errors.ts";
import type { Wire } from "../core/values.ts";
import { CLOUD_CONTEXT, type CloudField, VantrelContext } from "./context.ts";
import type { CloudExecutor } from "./executor.ts";
import { CloudService } from "./service.ts";

export interface CloudContextPersistence {
  backendBaseUrl: string;
  /**
   * Where `build` saves a finished context, keyed by the address above and the user's id.
   */
  contextStore: ContextStore<CloudField>;
  /** A context that is being built is asked about under its own tenant. */
  executorFor(context: VantrelContext): CloudExecutor;
  currentUserId(context: VantrelContext): Promise<string>;
}

export interface WorkspaceOption extends WorkspaceChildren {
  id: string;
  name: string;
  enabled: boolean;
  tenant_id?: string;
  region_id?: string;
}

/**
 * Workspaces are normalized and sorted; the other four lists hold the platform's records as they
 * came.
 */
export interface CloudContextOptions {
  tenants: Wire[];
  regions: Wire[];
  workspaces: WorkspaceOption[];
  projects: Wire[];
  logicComputeGroups: Wire[];
}

/**
 * The page size for lists fetched in one request: `listChoices` asks for page 1 and doesn't go on
 * to a second.
 */
const ALL_ROWS = 1000;

/** What the user may choose as working context, and the way to a whole one. */
export class CloudContextService extends CloudService {
  readonly persistence: CloudContextPersistence;

  constructor(executor: CloudExecutor, context: VantrelContext, persistence: CloudContextPersistence) {
    super(executor, context);
    this.persistence = persistence;
  }

  current(): VantrelContext {
    return this.context;
  }

  /**
   * Writes into the shared context at once and saves nothing, unlike `build`, which calls the same
   * helper on a candidate.
   */
  ensureTenant(): Promise<string | undefined> {
    return ensureTenant(this.context, this.executor);
  }

  async options(workspaceId?: string): Promise<CloudContextOptions> {
    const found = await listChoices(this.executor);
    if (!workspaceId) return found;
    // A disabled workspace is refused just like an unknown one. On a match only `workspaces` is
    // narrowed; projects and groups still cover all that was listed.
    const chosen = found.workspaces.find(({ id, enabled }) => id === workspaceId && enabled);
    if (chosen) return { ...found, workspaces: [chosen] };
    // The candidates go out without their projects and groups, which keeps the error details
    // short.
    throw selectionRequired(`工作空间 ${workspaceId} 不存在、不可访问或已禁用`, {
      field: "workspaceId",
      selected: workspaceId,
      candidates: found.workspaces.map(
        ({ projects: _, logic_compute_groups: __, ...candidate }) => candidate,
      ),
    });
  }

  /** Fills in what is open, checks what is chosen, and saves it; only then does the shared context change. */
  async build(explicit: ContextValues<CloudField> = {}): Promise<VantrelContext> {
    // Stops before any request, so nothing is chosen or saved on top of a context that is still in
    // doubt.
    if (this.context.unconfirmed) throw this.context.unconfirmed;
    const candidate = new VantrelContext(mergeContextSources(CLOUD_CONTEXT, this.context.values, explicit));
    const executor = this.persistence.executorFor(candidate);
    // Has to finish before the lists and the user are asked for, as those requests go out under
    // the candidate's tenant.
    await ensureTenant(candidate, executor);
    const { projects, logicComputeGroups } = await listChoices(executor);
    // The order matters: the workspace may come from the group, and the project is matched against
    // the workspace.
    const group = chooseGroup(candidate, logicComputeGroups);
    chooseWorkspace(candidate, group);
    chooseProject(candidate, projects);
    const userId = await this.persistence.currentUserId(candidate);
    const { backendBaseUrl, contextStore } = this.persistence;
    // If saving fails, the shared context keeps its old values, so memory never runs ahead of the
    // store.
    await contextStore.save({ backendBaseUrl, userId }, candidate.values);
    return this.context.replace(candidate.values);
  }
}

/**
 * Takes the first listed tenant when none is set. An empty list leaves it undefined without an
 * error, and a tenant already set costs no request.
 */
async function ensureTenant(context: VantrelContext, executor: CloudExecutor): Promise<string | undefined> {
  if (!context.tenantId) {
    const [first] = listItems(await executor.execute("contextOptionsListTenants"));
    context.tenantId = (first && idOf("tenant", first)) || undefined;
  }
  return context.tenantId;
}

async function listChoices(executor: CloudExecutor): Promise<CloudContextOptions> {
  const page = { page: 1, page_size: ALL_ROWS };
  // Sent together, as none needs another's answer; a single failure rejects the whole listing.
  // Groups name their page `page_num`, the others `page`.
  const [tenants, regions, workspaces, projects, groups] = await Promise.all([
    executor.execute("contextOptionsListTenants"),
    executor.execute("contextOptionsListRegions", { body: page }),
    executor.execute("workspaceApiGetMineWorkspaces", { query: page }),
    executor.execute("projectListMine", { body: page }),
    executor.execute("logicComputeGroupsListLogicComputeGroups", {
      body: { page_num: 1, page_size: ALL_ROWS },
    }),
  ]);
  const projectItems = listItems(projects);
  const groupItems = listItems(groups, ["logic_compute_groups", "list", "items"]);
  return {
    tenants: listItems(tenants),
    regions: listItems(regions),
    workspaces: listItems(workspaces)
      .map((workspace) => normalizeWorkspace(workspace, projectItems, groupItems))
      .sort(compareWorkspaceOptions),
    projects: projectItems,
    logicComputeGroups: groupItems,
  };
}

/**
 * Accepts both spellings of the tenant and region keys and leaves a key out when its value isn't a
 * string. A workspace without a name shows its id instead.
 */
function normalizeWorkspace(workspace: Wire, projects: Wire[], groups: Wire[]): WorkspaceOption {
  const id = idOf("workspace", workspace);
  const tenant = workspace.tenant_id || workspace.TenantId;
  const region = workspace.region_id || workspace.RegionId;
  return {
    id,
    name: nameOf(workspace) || id,
    enabled: isWorkspaceEnabled(workspace),
    ...(typeof tenant === "string" && { tenant_id: tenant }),
    ...(typeof region === "string" && { region_id: region }),
    ...workspaceChildren(workspace, projects, groups),
  };
}

function chooseGroup(candidate: VantrelContext, groups: Wire[]): Wire {
  const { logicComputeGroupId: chosen } = candidate;
  // A group chosen beforehand must be in the list, but isn't asked for healthy nodes.
  if (chosen) return chosenAmong(groups, "logicComputeGroupId", "logic_compute_group_id", chosen);
  // Nodes in working order: 10 with 3 abnormal give 7 and beat 6 with none abnormal, while 2 with
  // 2 abnormal give 0 and drop out. Ties go by name.
  const healthy = (group: Wire) => whole(group.node_count) - whole(group.abnormal_node_count);
  const [best] = groups
    .filter((group) => healthy(group) >= 1)
    .sort((a, b) => healthy(b) - healthy(a) || nameOf(a).localeCompare(nameOf(b)));
  if (!best) {
    throw selectionRequired(
      "没有找到有可用资源的逻辑计算组。请调用 context_options 查看候选项，或向 context_build 传入 logic_compute_group_id。",
    );
  }
  candidate.logicComputeGroupId = idOf("group", best);
  return best;
}

function chooseWorkspace(candidate: VantrelContext, group: Wire): void {
  // A group that names no workspace gives "", which skips the conflict check below and leaves the
  // decision to the workspace already chosen.
  const owner = typeof group.workspace_id === "string" ? group.workspace_id : "";
  const { workspaceId: chosen, logicComputeGroupId } = candidate;
  if (chosen && owner && owner !== chosen) {
    throw selectionRequired(`逻辑计算组 ${logicComputeGroupId} 不属于工作空间 ${chosen}`, {
      field: "workspaceId",
      selected: chosen,
    });
  }
  // Past the check the two can't contradict each other. With neither one present the build ends
  // here, before a project is looked for.
  candidate.workspaceId = chosen || owner || undefined;
  if (!candidate.workspaceId) {
    throw selectionRequired(
      "没有找到可用工作空间。请调用 context_options 查看候选项，或向 context_build 传入 workspace_id。",
    );
  }
}

function chooseProject(candidate: VantrelContext, projects: Wire[]): void {
  const { projectId: chosen, workspaceId = "" } = candidate;
  if (chosen) {
    const spaces = projectWorkspaceIds(chosenAmong(projects, "projectId", "project_id", chosen));
    // A project that names no workspace fits all of them; otherwise the settled workspace must be
    // among those it names.
    if (spaces.length === 0 || spaces.includes(workspaceId)) return;
    throw selectionRequired(`项目 ${chosen} 不属于工作空间 ${workspaceId}`, {
      field: "projectId",
      selected: chosen,
    });
  }
  // True only if no listed project names a workspace. As soon as one does, projects without a
  // workspace are no longer picked automatically, though one chosen by hand still passes above.
  const belongAnywhere = projects.every((project) => projectWorkspaceIds(project).length === 0);
  const [first] = projects
    .filter((project) => belongAnywhere || projectWorkspaceIds(project).includes(workspaceId))
    .sort((a, b) => nameOf(a).localeCompare(nameOf(b)));
  if (!first) {
    throw selectionRequired(
      `没有找到工作空间 ${workspaceId} 下可用的项目。请调用 context_options 查看候选项，或向 context_build 传入 project_id。`,
    );
  }
  candidate.projectId = idOf("project", first);
}

function chosenAmong(records: Wire[], field: CloudField, key: string, selected: string): Wire {
  // Records may carry the id under their own key or under plain `id`, so either match counts.
  const found = records.find((record) => record[key] === selected || record.id === selected);
  if (found) return found;
  throw selectionRequired(`所选 ${field} 不属于当前 Cloud Context`, { field, selected });
}

function selectionRequired(message: string, details?: Wire): VantrelError {
  return new VantrelError("CONTEXT_SELECTION_REQUIRED", message, { details });
}
