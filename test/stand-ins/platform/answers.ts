/*
 * Answers the platform's operations in both editions out of the shared records and a fixed world.
 * Small factories such as `create`, `listOf` and `stop` each turn a kind of record into an
 * `Answer`, and the two tables at the end tie operation names to them. A call comes in as an
 * `Ask`, `answerOf` picks its function, and the result goes back without an envelope. Lists pass
 * through filtering, `shown`, `page` and `keyed`, in this order. An answer that can't be given
 * throws a `Refusal`.
 */
import type { CloudOperation } from "#vantrel-sdk/operations/cloud.ts";
import { USERS } from "./accounts.ts";
import { KINDS, type KindName, type Records, type Row } from "./records.ts";
import { WORLD } from "./world.ts";

/** One call, in the platform's own spelling, whoever's spelling it came in. */
export interface Ask {
  /** From the path, the query and the body. */
  fields: Row;
  records: Records;
  user: string;
  origin: string;
  isPrivate: boolean;
}

/**
 * Thrown from any depth of an answer to end the call with this status and code, so the helpers
 * needn't hand failures upwards.
 */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string | number;

  constructor(status: number, code: string | number, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

type Answer = (ask: Ask) => unknown;

/**
 * `total` counts the rows before paging, so a client can work out how many pages there are.
 */
interface Listed {
  rows: Row[];
  total: number;
}

/** Clients write `JobId`, `job_id` and `jobId`, pages `pageNum`, `page_num`, `PageNumber` or `Page`. */
export function asked(fields: Row, ...names: string[]): unknown {
  // `JobId`, `job_id` and `job-id` all become "jobid".
  const bare = (name: string) => name.toLowerCase().replace(/[_-]/g, "");
  const wanted = names.map(bare);
  // If several fields fit, the first one in `fields` wins, whatever the order of `names`.
  return Object.entries(fields).find(([name]) => wanted.includes(bare(name)))?.[1];
}

/**
 * Records carry the id and not the sign-in name: "practice" becomes "user-1". A name that isn't in
 * `USERS` stands for itself.
 */
function userId({ user }: Ask): string {
  return USERS[user]?.id ?? user;
}

function page(ask: Ask, rows: Row[], countsFromZero = false): Listed {
  const size = Number(asked(ask.fields, "page_size") ?? 20);
  const number = Number(asked(ask.fields, "page", "page_num", "page_number") ?? 1);
  // Counted from one, page 3 with 20 rows has index 2 and holds the rows 40 to 59, while pages 0
  // and 1 are both the first. Counted from zero, the number is the index.
  const index = countsFromZero ? number : Math.max(0, number - 1);
  // A negative size asks for everything. A page past the end is empty and keeps the true total.
  return { rows: size < 0 ? rows : rows.slice(index * size, (index + 1) * size), total: rows.length };
}

function listed(ask: Ask, kind: KindName): Listed {
  const filters = ["filter", "filter_by"].map((name) => asked(ask.fields, name));
  // Lifts nested filters to the top, so a condition is found wherever the client put it.
  // `filter_by` covers `filter`, and both cover the plain fields. A missing one adds nothing.
  const filter: Row = Object.assign({}, ask.fields, ...filters);
  // First the field of the record, then the names under which a client may ask for it.
  const wanted: [field: string, ...names: string[]][] = [
    ["workspace_id", "workspace_id"],
    ["created_by", "created_by", "user_id", "creator_ids", "user_ids"],
    ["project_id", "project_ids", "project_id"],
    ["status", "status", "statuses", "status_list"],
  ];
  const isMine = asked(filter, "scope") === "MINE" || asked(filter, "my_serving") === true;
  // Matches any part of the name, with upper and lower case kept apart. An empty keyword is part
  // of every name and filters nothing.
  const keyword = String(asked(filter, "keyword", "name") ?? "");
  const rows = ask.records.all(kind).filter(
    (row) =>
      String(row.name ?? "").includes(keyword) &&
      (!isMine || row.created_by === userId(ask)) &&
      wanted.every(([field, ...names]) => {
        const value = asked(filter, ...names);
        // A condition that wasn't sent lets the row pass, and so does a field that the row lacks.
        // `flat` makes a single value and a list the same: "RUNNING" and ["RUNNING", "FAILED"]
        // both let a running record through.
        return value === undefined || row[field] === undefined || [value].flat().includes(row[field]);
      }),
  );
  // Paging comes after filtering, or the pages would have gaps and the total would be wrong. The
  // private edition counts the pages of notebooks from zero.
  return page(
    ask,
    rows.map((row) => shown(kind, row, ask)),
    kind === "notebook" && ask.isPrivate,
  );
}

function idIn({ fields }: Ask, kind: KindName): string {
  const filter = asked(fields, "filter") as Row | undefined;
  const ids = filter && (asked(filter, "object_ids") as unknown[] | undefined);
  // The kind's own id field or `job_id` comes first, then the first of the filter's `object_ids`.
  // Without any of them the id is empty.
  return String(asked(fields, KINDS[kind].id, "job_id") ?? ids?.[0] ?? "");
}

/**
 * Other answers call this before they change anything, so an unknown id ends in 404 with the
 * records untouched.
 */
function found(ask: Ask, kind: KindName): Row {
  const row = ask.records.get(kind, idIn(ask, kind));
  if (!row) throw new Refusal(404, "NotFound", `${kind} ${idIn(ask, kind)} 不存在`);
  return row;
}

const get =
  (kind: KindName): Answer =>
  (ask) =>
    shown(kind, found(ask, kind), ask);

/**
 * `more` holds defaults, which the fields of the call override. Only the new id is returned, so a
 * client has to fetch the record to see the rest.
 */
const create =
  (kind: KindName, more: Row = {}): Answer =>
  (ask) => {
    const row = ask.records.create(kind, { ...more, ...ask.fields }, userId(ask));
    return { [KINDS[kind].id]: row[KINDS[kind].id] };
  };

/**
 * Reads the record again after the change, so the answer shows its new state in the same form as
 * `get`.
 */
const change =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.change(kind, idIn(ask, kind), ask.fields);
    return get(kind)(ask);
  };

/** Some records are replaced by what an update sends: what it forgets is lost. */
const replace =
  (kind: KindName, ...kept: string[]): Answer =>
  (ask) => {
    found(ask, kind);
    // `kept` names the fields that are to outlast the replacement.
    ask.records.replace(kind, idIn(ask, kind), ask.fields, kept);
    return {};
  };

/**
 * Not idempotent for the client: deleting the same id again is refused with 404.
 */
const remove =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.delete(kind, idIn(ask, kind));
    return {};
  };

/**
 * The answer is empty, and a client learns the new state by asking for the record.
 */
const start =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.start(kind, idIn(ask, kind));
    return {};
  };

const stop =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.stop(kind, idIn(ask, kind));
    return {};
  };

/**
 * `key` names the list in the cloud edition alone, since the private one has the same name for all
 * its lists.
 */
const listOf =
  (kind: KindName, key = "list"): Answer =>
  (ask) =>
    keyed(ask, key, listed(ask, kind));

/**
 * The private edition puts rows under `items` with `total_count`, the cloud under the given key
 * with `total`.
 */
function keyed({ isPrivate }: Ask, key: string, { rows, total }: Listed): Row {
  return isPrivate ? { items: rows, total_count: total } : { [key]: rows, total };
}

/**
 * For lists that nobody can change: they are paged, but neither filtered nor tied to the user.
 */
const fixed =
  (rows: Row[], key = "list"): Answer =>
  (ask) =>
    keyed(ask, key, page(ask, rows));

const instances =
  (kind: KindName): Answer =>
  (ask) => {
    const row = found(ask, kind);
    const id = idIn(ask, kind);
    // Two made-up workers for each record, named after it: "abc" has "abc-0" and "abc-1". They
    // have no life of their own and mirror the record's status.
    const rows = [0, 1].map((index) => ({
      name: `${id}-${index}`,
      component: "worker",
      node: `node-${index}`,
      status: row.status,
      created_at: row.created_at,
    }));
    return keyed(ask, "items", page(ask, rows));
  };

const events =
  (key = "events"): Answer =>
  (ask) => {
    const filter = asked(ask.fields, "filter") as Row | undefined;
    const ids = (filter && asked(filter, "object_ids", "node_names")) as string[] | undefined;
    // Only the first id of a filter counts, and without a filter the id is looked for among the
    // plain fields. It isn't checked against the records, so an unknown id gets events too.
    const id = ids?.[0] ?? asked(ask.fields, "instance_id", "notebook_id", "ray_job_id", "job_id");
    // Times are texts in milliseconds. Adding the index puts the second event one millisecond
    // after the first, so sorting by time is unambiguous.
    const rows = ["Scheduled", "Started"].map((reason, index) => ({
      object_id: id,
      reason,
      message: `${id} ${reason}`,
      last_timestamp: String(1_700_000_000_000 + index),
    }));
    // For notebooks the private edition counts from zero here too, as in `listed`.
    return keyed(ask, key, page(ask, rows, ask.isPrivate && asked(ask.fields, "notebook_id") !== undefined));
  };

/**
 * One line for each pod named in the filter, and none if it names no pods. The answer isn't paged,
 * and the times rise by a millisecond from line to line.
 */
const logs: Answer = ({ fields }) => {
  const filter = (asked(fields, "filter") ?? {}) as Row;
  const names = (asked(filter, "pod_names") ?? []) as string[];
  const lines = names.map((name, index) => ({
    time: "2025-01-01T00:00:00Z",
    timestamp_ms: String(1_735_689_600_000 + index),
    log_id: String(index),
    pod_name: name,
    node: `node-${index}`,
    message: `${name} is at work`,
  }));
  return { logs: lines, total: lines.length };
};

const specs: Answer = () => ({ lcg_resource_spec_prices: WORLD.specs });

/**
 * The id appears under both names, so that a client finds it whichever it reads.
 */
const user: Answer = (ask) => ({ id: userId(ask), user_id: userId(ask), name: USERS[ask.user]?.name });

/** What the platform adds to a record when it shows it. */
function shown(kind: KindName, row: Row, { origin }: Ask): Row {
  // A notebook is stored flat, but shown with its ids wrapped in objects: `project_id: "p"` also
  // appears as `project: { id: "p" }`. The flat fields stay beside them.
  if (kind === "notebook") {
    const named = (value: unknown, key: string) => ({ [key]: value });
    return {
      ...row,
      start_config: row,
      mirror: { id: row.mirror_id },
      workspace: named(row.workspace_id, "id"),
      project: named(row.project_id, "id"),
      logic_compute_group: named(row.logic_compute_group_id, "logic_compute_group_id"),
      mcp_info: ((row.agent_mcp_ids ?? []) as string[]).map((id) => ({ mcp_id: id })),
      skill_info: ((row.agent_skill_ids ?? []) as string[]).map((id) => ({ skill_id: id })),
    };
  }
  if (kind === "serving") {
    // Leads back to the same server, whose route for "/models/<id>/v1/…" answers for the serving.
    // It is built from the caller's origin because the port may differ with each start.
    const service = `${origin}/models/${row.inference_serving_id}/v1`;
    // All replicas count as available, and a serving that names no number has 1.
    return { ...row, extra_info: { service, available_replicas: row.replicas ?? 1 } };
  }
  return row;
}

const unlisted: Answer = () => {
  throw new Refusal(501, "NotHere", "这个练习平台还不会这个操作");
};

/**
 * The sign-in exchanges are left out because `Accounts.grant` answers them, before there is a user
 * to ask for.
 */
type Served = Exclude<CloudOperation, "authProxyToken" | "authProxyDeviceCode" | "authProxyRefresh">;

/**
 * The type ties each key to a known operation, so a misspelt one doesn't compile. It is partial:
 * an operation without an entry gets the refusal of `unlisted`.
 */
export const CLOUD_ANSWERS: Partial<Record<Served, Answer>> = {
  usersGetCurrent: user,
  contextOptionsListTenants: fixed(WORLD.tenants),
  contextOptionsListRegions: fixed(WORLD.regions),
  workspaceApiGetMineWorkspaces: fixed(WORLD.workspaces),
  projectListMine: fixed(WORLD.projects),
  logicComputeGroupsListLogicComputeGroups: fixed(WORLD.groups, "logic_compute_groups"),
  resourcePricesListLogicComputeGroupSpecs: specs,
  imagesList: fixed(WORLD.images, "images"),

  trainJobApiCreate: create("train"),
  trainJobApiList: listOf("train", "jobs"),
  trainJobApiDetail: get("train"),
  trainJobApiDelete: remove("train"),
  trainJobApiStop: stop("train"),
  trainJobApiWorkdir: () => ({ workdir: "/data/work" }),
  trainJobApiListEvents: events(),
  trainJobApiListInstances: instances("train"),
  logApiSearchTrain: logs,

  notebookApiCreate: create("notebook"),
  notebookApiList: listOf("notebook"),
  notebookApiGet: get("notebook"),
  notebookApiUpdate: replace("notebook"),
  notebookApiDelete: remove("notebook"),
  notebookApiListEvents: events("list"),

  inferenceServingsCreate: create("serving"),
  inferenceServingsList: listOf("serving", "inference_servings"),
  inferenceServingsGet: get("serving"),
  inferenceServingsUpdate: change("serving"),
  inferenceServingsDelete: remove("serving"),
  inferenceServingsStart: start("serving"),
  inferenceServingsStop: stop("serving"),
  inferenceServingsListEvents: events(),

  rayJobApiCreate: create("ray"),
  rayJobApiList: listOf("ray"),
  rayJobApiGet: get("ray"),
  rayJobApiUpdate: change("ray"),
  rayJobApiDelete: remove("ray"),
  rayJobApiStart: start("ray"),
  rayJobApiStop: stop("ray"),
  rayJobApiListEvents: events(),
  rayJobApiListInstances: instances("ray"),
  logApiSearchRayJob: logs,

  hpcJobsApiCreate: create("hpc"),
  hpcJobsApiList: listOf("hpc", "jobs"),
  hpcJobsApiGet: get("hpc"),
  hpcJobsApiDelete: remove("hpc"),
  hpcJobsApiStop: stop("hpc"),
  // The same directory for every job, and the id isn't looked up.
  hpcJobsApiGetWorkdir: () => ({ workdir: "/data/work" }),
  hpcJobsApiListEvents: events(),
  hpcJobsApiListInstances: instances("hpc"),
  hpcJobsApiListInstanceEvents: events(),
};

/** By service and action. */
export const PRIVATE_ANSWERS: Record<string, Answer> = {
  "user.GetUserDetail": user,
  "user.GetRoutes": () => ({
    routes: [
      {
        name: "userWorkspaceList",
        routes: WORLD.workspaces.map(({ workspace_id: path, name, usage_status: status }) => ({
          path,
          name,
          title: name,
          hidden: false,
          disabled: status === 1,
        })),
      },
    ],
  }),
  "workspace.ListWorkspaces": fixed(WORLD.workspaces.map((space) => ({ id: space.workspace_id, ...space }))),
  "workspace.ListLogicComputeGroups": ({ fields }) => {
    const filter = asked(fields, "filter") as Row;
    // Keeps the groups of one workspace and returns them all, without paging.
    const groups = WORLD.groups.filter((group) => group.workspace_id === asked(filter, "workspace_id"));
    return { logic_compute_groups: groups, total_count: groups.length };
  },
  "project.GetProjectForPage": (ask) => {
    const space = asked(asked(ask.fields, "filter") as Row, "workspace_id");
    // A project can belong to several workspaces, so it counts as there if any entry of its list
    // has the wanted id.
    const isThere = ({ space_list: spaces }: Row) => (spaces as Row[]).some(({ id }) => id === space);
    // Adds the project's id as `id` as well. The spread comes second, so an `id` of the project's
    // own would win.
    const rows = WORLD.projects.filter(isThere).map((project) => ({ id: project.project_id, ...project }));
    return keyed(ask, "items", page(ask, rows));
  },
  "resource-price.GetLogicComputeGroupResourceSpecPrices": specs,
  "image.ListImages": (ask) => keyed(ask, "images", page(ask, WORLD.images, true)),

  "train.CreateJob": create("train"),
  "train.GetJob": get("train"),
  "train.ListJobs": listOf("train"),
  "train.StopJob": stop("train"),
  "train.DeleteJob": remove("train"),
  "train.ListJobInstances": instances("train"),
  "train.ListJobEvents": events(),
  "train.GetJobWorkdir": () => ({ data: "/data/work" }),
  "train.GetJobLog": logs,
};

export function answerOf(edition: "cloud" | "private", name: string): Answer {
  const answers = edition === "cloud" ? CLOUD_ANSWERS : PRIVATE_ANSWERS;
  // The cast lets any text be looked up, and the `undefined` in it makes the compiler insist on
  // the fallback.
  return (answers as Record<string, Answer | undefined>)[name] ?? unlisted;
}
