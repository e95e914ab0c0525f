/*
 * Offers the workspaces, projects and logic compute groups that a user can pick from, and turns a
 * partial pick into a complete, stored context. Reading goes through `options`, which lists
 * workspaces, loads the children of some of them and reports failed child lists beside the
 * results. Writing goes through `build`, which checks each id against freshly fetched lists, saves
 * the three ids for this backend and user, and only then replaces the context. An id that can't be
 * settled ends in a CONTEXT_SELECTION_REQUIRED error that carries the candidates.
 */
import { listItems } from "../calls/body.ts";
import {
  compareWorkspaceOptions,
  isWorkspaceEnabled,
  type WorkspaceChildren,
  workspaceChildren,
} from "../calls/choices.ts";
import { allSettledWithConcurrency } from "../calls/side-queries.ts";
import type { ContextValues } from "../core/context.ts";
import type { ContextStore } from "../core/context-store.ts";
import { VantrelApiError, VantrelError } from "../core/errors.ts";
import { filledText, isRecord, type Wire } from "../core/values.ts";
import type { PrivateApi } from "./api.ts";
import type { PrivateField, PrivateVantrelContext } from "./context.ts";
import { PrivateService } from "./service.ts";

/**
 * Counts enabled workspaces only, and applies only when no workspace was named. The message below
 * repeats the number as text, so both change together.
 */
const PRIVATE_CONTEXT_WORKSPACE_QUERY_LIMIT = 10;
const PRIVATE_CONTEXT_WORKSPACE_QUERY_LIMIT_MESSAGE =
  "空间太多，仅加载前 10 个可用空间的项目和逻辑计算组；请传入 workspace_id 单独获取其他空间。";
/**
 * Each loaded workspace sends two list requests at once, so four workspaces mean up to eight
 * requests in flight.
 */
const WORKSPACES_AT_ONCE = 4;
const ALL_ROWS = 1000;

/** In the order in which they are offered. */
const CHILDREN_STATUSES = ["loaded", "not_loaded", "disabled"] as const;

export interface PrivateWorkspaceOption extends WorkspaceChildren {
  id: string;
  name: string;
  enabled: boolean;
  /**
   * "loaded" means that the child lists were requested, even if one of them failed; the failure is
   * then in `workspaceErrors`.
   */
  children_status: (typeof CHILDREN_STATUSES)[number];
}

interface WorkspaceResourceError {
  workspace_id: string;
  workspace_name: string;
  resource: "projects" | "logic_compute_groups";
  code?: string | number;
  message: string;
}

/**
 * Keeps errors beside the raw records, so that a workspace whose lists failed is still offered.
 */
interface LoadedWorkspace {
  workspace: Wire;
  status: PrivateWorkspaceOption["children_status"];
  projects: Wire[];
  groups: Wire[];
  errors: WorkspaceResourceError[];
}

/** What the user may choose as working context, and the way to a whole one. It never chooses where there is a choice. */
export class PrivateContextService extends PrivateService {
  readonly persistence: { backendBaseUrl: string; contextStore: ContextStore<PrivateField> };

  constructor(
    api: PrivateApi,
    context: PrivateVantrelContext,
    persistence: PrivateContextService["persistence"],
  ) {
    super(api, context);
    this.persistence = persistence;
  }

  current(): PrivateVantrelContext {
    return this.context;
  }

  /**
   * The id is part of the key under which `build` saves the choice, so an answer without a usable
   * one throws.
   */
  async currentUserId(): Promise<string> {
    const { Id: id } = await this.api.user.getUserDetail();
    if (typeof id === "string" && filledText(id)) return id;
    throw new VantrelError("CONFIGURATION_ERROR", "Private 当前用户响应缺少稳定用户 ID");
  }

  async options(workspaceId?: string) {
    // These two don't depend on each other. Unlike a failed child list, a failure of either one
    // rejects the whole call.
    const [user, listed] = await Promise.all([this.api.user.getUserDetail(), this.#listWorkspaces()]);
    const scope = workspaceId ? listed.filter(({ Id: id }) => id === workspaceId) : listed;
    if (workspaceId && scope.length === 0) {
      // Passing through `unloaded` gives sortable options without any child request. Disabled
      // workspaces are among the candidates too, marked by `enabled`.
      const candidates = listed
        .map((workspace) => optionOf(unloaded(workspace)))
        .sort(comparePrivateWorkspaces)
        .map(({ id, name, enabled }) => ({ id, name, enabled }));
      throw selectionRequired("workspaceId", candidates, workspaceId);
    }
    const usable = scope.filter(isWorkspaceEnabled);
    // The slice follows the order of the backend's list, not the sorted order of the result. With
    // 14 enabled and 3 disabled workspaces, the first 10 enabled ones are loaded, 4 become
    // "not_loaded" and 3 "disabled". A named workspace is loaded whatever its place in the list.
    const toLoad = new Set(workspaceId ? usable : usable.slice(0, PRIVATE_CONTEXT_WORKSPACE_QUERY_LIMIT));
    // The set is checked by object identity, which works because `scope` and `toLoad` hold the
    // same records; copying them in between would leave everything unloaded.
    const outcomes = await allSettledWithConcurrency(scope, WORKSPACES_AT_ONCE, async (workspace) =>
      toLoad.has(workspace) ? this.#load(workspace) : unloaded(workspace),
    );
    const loaded = outcomes.flatMap((outcome) => (outcome.status === "fulfilled" ? [outcome.value] : []));
    const left = loaded.filter(({ status }) => status === "not_loaded").length;
    // Sorting acts on the new array from `map`, so the flat project and group lists keep the order
    // of `loaded`.
    return {
      user,
      workspaces: loaded.map(optionOf).sort(comparePrivateWorkspaces),
      workspaceErrors: loaded.flatMap(({ errors }) => errors),
      ...(left > 0 && {
        workspaceQueryLimit: {
          limit: PRIVATE_CONTEXT_WORKSPACE_QUERY_LIMIT,
          total: listed.length,
          not_loaded_count: left,
          message: PRIVATE_CONTEXT_WORKSPACE_QUERY_LIMIT_MESSAGE,
        },
      }),
      projects: loaded.flatMap(({ projects }) => projects),
      logicComputeGroups: loaded.flatMap(({ groups }) => groups),
    };
  }

  /** The workspaces that the platform's own pages offer. */
  async listSelectableWorkspaces({ workspaceId }: { workspaceId?: string } = {}) {
    const current = filledText(workspaceId);
    const answer = await this.api.user.getRoutes(current ? { WorkspaceId: current } : {});
    const isList = (route: Wire) => (route.Name ?? route.name) === "userWorkspaceList";
    // The lists are nested: the outer one holds an entry named userWorkspaceList, and that entry's
    // own routes are the workspaces.
    const routes = listItems(listItems(answer, ROUTES).find(isList), ROUTES);
    // Enabled workspaces come first, then titles regardless of case; the id settles equal titles
    // so that the order is stable.
    return {
      current: { workspace_id: current ?? null },
      workspaces: routes
        .flatMap(selectableWorkspace)
        .sort(
          (a, b) =>
            Number(a.disabled) - Number(b.disabled) ||
            a.title.toLowerCase().localeCompare(b.title.toLowerCase()) ||
            a.workspace_id.localeCompare(b.workspace_id),
        ),
    };
  }

  /**
   * Fields left out of `partial` are taken from the current context where they still apply, and
   * the result is checked like a fresh choice.
   */
  async build(partial: ContextValues<PrivateField> = {}): Promise<PrivateVantrelContext> {
    if (this.context.unconfirmed) throw this.context.unconfirmed;
    const current = this.context.values;
    // Projects and groups belong to a workspace, so a move drops the old ones. From w1/p1/g1, a
    // partial with only w2 doesn't inherit p1 and g1: each must then be the sole candidate in w2,
    // or the call throws. Naming w1 again is no move.
    const moves = Boolean(partial.workspaceId) && partial.workspaceId !== current.workspaceId;
    const inherited = moves ? {} : current;
    // Disabled workspaces are no candidates, so a current workspace that has since been disabled
    // is refused.
    const workspaces = (await this.#listWorkspaces()).filter(isWorkspaceEnabled);
    const workspaceId = selectCandidate(
      "workspaceId",
      partial.workspaceId ?? current.workspaceId,
      workspaces,
    );
    // Needs the settled workspace id, as both lists are filtered by it.
    const [projects, groups] = await Promise.all([
      this.#listProjects(workspaceId),
      this.#listLogicComputeGroups(workspaceId),
    ]);
    const chosen = {
      workspaceId,
      projectId: selectCandidate("projectId", partial.projectId ?? inherited.projectId, projects),
      logicComputeGroupId: selectCandidate(
        "logicComputeGroupId",
        partial.logicComputeGroupId ?? inherited.logicComputeGroupId,
        groups,
        "LogicComputeGroupId",
      ),
    };
    const { backendBaseUrl, contextStore } = this.persistence;
    // Comes after all three selections and before `replace`: a refused choice is never saved, and
    // a failed save never reaches the context.
    await contextStore.save({ backendBaseUrl, userId: await this.currentUserId() }, chosen);
    return this.context.replace(chosen);
  }

  /**
   * A failed list doesn't reject: it becomes an empty array and one error entry, and the other
   * list is kept.
   */
  async #load(workspace: Wire): Promise<LoadedWorkspace> {
    const id = String(workspace.Id);
    const [projects, groups] = await Promise.allSettled([
      this.#listProjects(id),
      this.#listLogicComputeGroups(id),
    ]);
    const failed = (resource: WorkspaceResourceError["resource"], outcome: PromiseSettledResult<unknown>) =>
      outcome.status === "rejected" ? [workspaceResourceError(workspace, resource, outcome.reason)] : [];
    return {
      workspace,
      status: "loaded",
      projects: projects.status === "fulfilled" ? projects.value : [],
      groups: groups.status === "fulfilled" ? groups.value : [],
      errors: [...failed("projects", projects), ...failed("logic_compute_groups", groups)],
    };
  }

  async #listWorkspaces(): Promise<Wire[]> {
    return listItems(await this.api.workspace.listWorkspaces({ PageNumber: 1, PageSize: ALL_ROWS }), [
      "Items",
    ]);
  }

  async #listProjects(workspaceId: string): Promise<Wire[]> {
    const body = { Filter: { WorkspaceId: workspaceId }, Page: 1, PageSize: -1 };
    const projects = listItems(await this.api.project.getProjectForPage(body), ["Items"]);
    // Fills in the workspace that was asked for where a project names none, so that the flat list
    // in `options` still shows where each project belongs.
    return projects.map((project) => ({ ...project, WorkspaceId: project.WorkspaceId ?? workspaceId }));
  }

  async #listLogicComputeGroups(workspaceId: string): Promise<Wire[]> {
    const body = { Filter: { WorkspaceId: workspaceId }, PageNumber: 1, PageSize: ALL_ROWS };
    return listItems(await this.api.workspace.listLogicComputeGroups(body), ["LogicComputeGroups", "Items"]);
  }
}

const ROUTES = ["Routes", "routes"];

function unloaded(workspace: Wire): LoadedWorkspace {
  const status = isWorkspaceEnabled(workspace) ? "not_loaded" : "disabled";
  return { workspace, status, projects: [], groups: [], errors: [] };
}

function optionOf({ workspace, status, projects, groups }: LoadedWorkspace): PrivateWorkspaceOption {
  const id = String(workspace.Id);
  return {
    id,
    name: filledText(workspace.Name) ?? id,
    enabled: isWorkspaceEnabled(workspace),
    children_status: status,
    ...workspaceChildren(workspace, projects, groups),
  };
}

/**
 * Ranks by position in CHILDREN_STATUSES: loaded 0, not_loaded 1, disabled 2. Reordering that
 * array changes what users see first.
 */
function comparePrivateWorkspaces(a: PrivateWorkspaceOption, b: PrivateWorkspaceOption): number {
  const rank = ({ children_status: status }: PrivateWorkspaceOption) => CHILDREN_STATUSES.indexOf(status);
  return rank(a) - rank(b) || compareWorkspaceOptions(a, b);
}

function workspaceResourceError(
  workspace: Wire,
  resource: WorkspaceResourceError["resource"],
  error: unknown,
): WorkspaceResourceError {
  const id = String(workspace.Id);
  const isApiError = error instanceof VantrelApiError;
  // The backend's own code is the most telling, then the HTTP status, then the SDK's code. Errors
  // of other kinds give no code.
  const code = isApiError
    ? (error.apiCode ?? error.statusCode ?? error.code)
    : error instanceof VantrelError
      ? error.code
      : undefined;
  // With a status but no backend code, the message is replaced by a fixed one: a bare 502 gives
  // code 502 and a text naming HTTP 502.
  const saysNothing = isApiError && error.statusCode !== undefined && error.apiCode === undefined;
  return {
    workspace_id: id,
    workspace_name: filledText(workspace.Name) ?? id,
    resource,
    ...(code !== undefined && { code }),
    message: saysNothing
      ? `Private 子资源请求失败（HTTP ${error.statusCode}）`
      : error instanceof Error
        ? error.message
        : "未知错误",
  };
}

/**
 * Gives an array of one or none, so that `flatMap` drops routes without an id.
 */
function selectableWorkspace(route: Wire) {
  // Takes the first value of the right type, so a wrongly typed "Name" still lets "name" count.
  const first = <T>(fits: (value: unknown) => value is T, ...names: string[]) =>
    names.map((name) => route[name]).find(fits);
  const isFilled = (value: unknown): value is string => filledText(value) !== undefined;
  const isFlag = (value: unknown) => typeof value === "boolean";
  const id = first(isFilled, "Path", "path");
  if (!id) return [];
  const name = first(isFilled, "Name", "name") ?? id;
  const type = first(isFilled, "WorkspaceType", "workspace_type");
  // Compared with undefined further down, so that an explicit false is kept.
  const isFair = first(isFlag, "IsFairWorkspace", "is_fair_workspace");
  return [
    {
      workspace_id: id,
      name,
      title: first(isFilled, "Title", "title") ?? name,
      hidden: first(isFlag, "Hidden", "hidden") ?? false,
      disabled: first(isFlag, "Disabled", "disabled") ?? false,
      ...(type !== undefined && { workspace_type: type }),
      ...(isFair !== undefined && { is_fair_workspace: isFair }),
    },
  ];
}

function selectCandidate(
  field: PrivateField,
  selected: string | null | undefined,
  records: readonly Wire[],
  key = "Id",
): string {
  const candidates = records.map((record) => {
    const id = String(record[key]);
    return { id, name: isRecord(record) && typeof record.Name === "string" ? record.Name : id };
  });
  // A sole candidate is taken only when nothing was selected. With candidates [a], no selection
  // gives a, but selecting b throws instead of quietly becoming a.
  const found = selected
    ? candidates.find(({ id }) => id === selected)
    : candidates.length === 1
      ? candidates[0]
      : undefined;
  if (!found) throw selectionRequired(field, candidates, selected || undefined);
  return found.id;
}

/**
 * Tells three cases apart: an id that isn't among the candidates, no candidates at all, and
 * several without a choice.
 */
function selectionRequired(
  field: PrivateField,
  candidates: readonly object[],
  selected?: string,
): VantrelError {
  const message = selected
    ? `所选 ${field} 不属于当前 Private Context`
    : candidates.length === 0
      ? `没有可用的 ${field} 候选项`
      : `${field} 有多个候选项，请显式选择`;
  return new VantrelError("CONTEXT_SELECTION_REQUIRED", message, {
    details: { field, candidates, ...(selected && { selected }) },
  });
}
