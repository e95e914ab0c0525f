/*
 * Turns raw workspace, project and compute group records, in either spelling, into uniform options
 * for a chooser. `workspaceChildren` picks the projects and groups that belong to one workspace,
 * converts them, sorts them and counts them. The small readers below it tolerate missing or
 * malformed fields by giving an empty text, 0 or an empty list, so one odd record doesn't fail the
 * whole answer.
 */
import { isRecord, type Wire } from "../core/values.ts";

/** The editions spell the same fields differently, and each has places of its own: the first that holds a text counts. */
const PLACES = {
  name: ["name", "workspace_name", "project_name", "display_name", "Name"],
  tenant: ["tenant_id", "id"],
  workspace: ["workspace_id", "WorkspaceId", "id", "Id"],
  project: ["project_id", "ProjectId", "id", "Id"],
  group: ["logic_compute_group_id", "LogicComputeGroupId", "id"],
  workspaceOf: ["workspace_id", "WorkspaceId"],
} as const;

const UNUSABLE = 1;

export interface ProjectOption {
  id: string;
  name: string;
  is_member: boolean;
}

export interface LogicComputeGroupOption {
  id: string;
  name: string;
  node_count: number;
  abnormal_node_count: number;
  available_node_count: number;
  available: boolean;
  support_job_types: string[];
}

export interface WorkspaceChildren {
  project_count: number;
  logic_compute_group_count: number;
  available_logic_compute_group_count: number;
  projects: ProjectOption[];
  logic_compute_groups: LogicComputeGroupOption[];
}

/**
 * The order of the keys matters: a record's specific id wins over a plain `id`. Without any text
 * the result is "".
 */
export function idOf(kind: "tenant" | "workspace" | "project" | "group", record: Wire): string {
  return firstText(record, PLACES[kind]);
}

export function nameOf(record: Wire): string {
  return firstText(record, PLACES.name);
}

export function isWorkspaceEnabled(record: Wire): boolean {
  // A missing status reads as 0, so a record that says nothing about its state counts as enabled.
  return usageStatus(record) !== UNUSABLE && !record.disabled_at && !record.DisabledAt;
}

/** The workspaces that a project can be used in; none means any. */
export function projectWorkspaceIds(project: Wire): string[] {
  const spaces = project.space_list ?? project.SpaceList;
  const listed = Array.isArray(spaces) ? spaces : [];
  // The project's own workspace is added after the listed ones, so an id can occur twice. Entries
  // may be records or bare ids; whatever yields no text is filtered out.
  return [
    ...listed.map((space) =>
      isRecord(space) ? firstText(space, ["id", "Id", ...PLACES.workspaceOf]) : space,
    ),
    firstText(project, PLACES.workspaceOf),
  ].filter((id): id is string => typeof id === "string" && id !== "");
}

/** What a workspace offers, the most usable first. */
export function workspaceChildren(
  workspace: Wire,
  projects: readonly Wire[],
  groups: readonly Wire[],
): WorkspaceChildren {
  const id = idOf("workspace", workspace);
  const isEnabled = isWorkspaceEnabled(workspace);
  // A group's workspace is looked up without the plain `id` key, because on a group that is the id
  // of the group itself.
  const options = groups
    .filter((group) => firstText(group, PLACES.workspaceOf) === id)
    .map((group) => groupOption(group, isEnabled))
    .sort(compareLogicComputeGroupOptions);
  const own = projects
    .filter((project) => projectWorkspaceIds(project).includes(id))
    .map(projectOption)
    .sort(compareNamedOptions);
  return {
    project_count: own.length,
    logic_compute_group_count: options.length,
    available_logic_compute_group_count: options.filter(({ available }) => available).length,
    projects: own,
    logic_compute_groups: options,
  };
}

function projectOption(project: Wire): ProjectOption {
  const id = idOf("project", project);
  return {
    id,
    name: nameOf(project) || id,
    is_member: project.is_member === true || project.IsMember === true,
  };
}

function groupOption(group: Wire, isWorkspaceEnabled: boolean): LogicComputeGroupOption {
  const id = idOf("group", group);
  const nodes = whole(group.node_count ?? group.NodeCount);
  const abnormal = whole(group.abnormal_node_count ?? group.AbnormalNodeCount);
  // With 10 nodes of which 3 are abnormal, 7 are free. With 2 nodes and 5 abnormal the result is
  // 0, not -3.
  const free = Math.max(0, nodes - abnormal);
  return {
    id,
    name: nameOf(group) || id,
    node_count: nodes,
    abnormal_node_count: abnormal,
    available_node_count: free,
    available: isWorkspaceEnabled && usageStatus(group) !== UNUSABLE && free > 0,
    support_job_types: jobTypes(
      group.support_job_type_list ?? group.SupportJobTypeList ?? group.support_job_types,
    ),
  };
}

interface Named {
  id: string;
  name: string;
}

/**
 * Ignores case in names; the id settles equal names, so the order doesn't depend on how the
 * records arrived.
 */
export function compareNamedOptions(a: Named, b: Named): number {
  return a.name.toLowerCase().localeCompare(b.name.toLowerCase()) || a.id.localeCompare(b.id);
}

/**
 * Availability comes before size: a usable group with 2 free nodes stands ahead of a disabled one
 * with 50.
 */
function compareLogicComputeGroupOptions(a: LogicComputeGroupOption, b: LogicComputeGroupOption): number {
  return (
    Number(b.available) - Number(a.available) ||
    b.available_node_count - a.available_node_count ||
    compareNamedOptions(a, b)
  );
}

/**
 * Compares the largest single group, not the sum: a workspace with one group of 8 free nodes
 * precedes one with two groups of 5.
 */
export function compareWorkspaceOptions(a: Named & WorkspaceChildren, b: Named & WorkspaceChildren): number {
  return freestGroup(b) - freestGroup(a) || compareNamedOptions(a, b);
}

/** An available group has at least one free node, so 0 also stands for none. */
function freestGroup({ logic_compute_groups: groups }: WorkspaceChildren): number {
  return Math.max(
    0,
    ...groups.filter(({ available }) => available).map((group) => group.available_node_count),
  );
}

function firstText(record: Wire, places: readonly string[]): string {
  for (const place of places) {
    const value = record[place];
    if (typeof value === "string" && value) return value;
  }
  return "";
}

function usageStatus(record: Wire): number {
  return whole(record.usage_status ?? record.UsageStatus);
}

/**
 * Cuts towards zero: "3.9" gives 3 and -2.5 gives -2. Missing, non-numeric and infinite values
 * give 0.
 */
export function whole(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? Math.trunc(number) : 0;
}

/**
 * Takes an array or a JSON text of one: `["a", 1]` gives `["a"]` either way. Only a parsed array
 * goes round again, so the recursion ends after one step.
 */
function jobTypes(value: unknown): string[] {
  if (Array.isArray(value)) return value.filter((type) => typeof type === "string");
  if (typeof value !== "string" || !value) return [];
  try {
    const parsed: unknown = JSON.parse(value);
    return Array.isArray(parsed) ? jobTypes(parsed) : [];
  } catch {
    return [];
  }
}
