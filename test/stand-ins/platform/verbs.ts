/*
 * Provides the building blocks from which both editions' tables are made. A factory takes a record
 * kind and returns a function that reads the ask, finds the record by the id in its fields, acts
 * on the store and shapes the response. Reading goes through shown(), which adds derived fields
 * without storing them, and lists go through page() and keyed(), which cut the rows and name the
 * keys for the edition. The verbs that alter a record call found() first, because the store
 * ignores unknown ids silently.
 */
import { USERS } from "./accounts.ts";
import type { FileTree } from "./files.ts";
import { KINDS, type KindName, type Records, Refusal, type Row } from "./records.ts";
import type { World } from "./world.ts";

/** One call, in the platform's own spelling, whoever's spelling it came in. */
export interface Ask {
  /** From the path, the query and the body. */
  fields: Row;
  records: Records;
  files: FileTree;
  world: World;
  user: string;
  origin: string;
  isPrivate: boolean;
}

export type Answer = (ask: Ask) => unknown;

interface Listed {
  rows: Row[];
  total: number;
}

/** Clients write `JobId`, `job_id` and `jobId`, pages `pageNum`, `page_num`, `PageNumber` or `Page`. */
export function asked(fields: Row, ...names: string[]): unknown {
  // Lower case without "_" and "-" makes "PageNumber", "page_number" and "pageNumber" all
  // "pagenumber". If several wanted names were sent, the first in the order of the fields wins,
  // not the first in names.
  const bare = (name: string) => name.toLowerCase().replace(/[_-]/g, "");
  const wanted = names.map(bare);
  return Object.entries(fields).find(([name]) => wanted.includes(bare(name)))?.[1];
}

export function userId({ user }: Ask): string {
  return USERS[user]?.id ?? user;
}

export function page(ask: Ask, rows: Row[], countsFromZero = false): Listed {
  const size = Number(asked(ask.fields, "page_size") ?? 20);
  const number = Number(asked(ask.fields, "page", "page_num", "page_number") ?? 1);
  // Counting from one, page 2 of size 20 gives rows 20 to 39, and pages 0 and 1 both give the
  // first rows. A negative size returns everything. The total counts the rows before the cut.
  const index = countsFromZero ? number : Math.max(0, number - 1);
  return { rows: size < 0 ? rows : rows.slice(index * size, (index + 1) * size), total: rows.length };
}

export function listed(ask: Ask, kind: KindName): Listed {
  // Filters may come at the top level or inside either of these objects. They are flattened into
  // one, with the nested values winning under the same spelling; an absent object adds nothing.
  const filters = ["filter", "filter_by"].map((name) => asked(ask.fields, name));
  const filter: Row = Object.assign({}, ask.fields, ...filters);
  const wanted: [field: string, ...names: string[]][] = [
    ["workspace_id", "workspace_id"],
    ["created_by", "created_by", "user_id", "creator_ids", "user_ids"],
    ["project_id", "project_ids", "project_id"],
    ["status", "status", "statuses", "status_list"],
  ];
  const isMine = asked(filter, "scope") === "MINE" || asked(filter, "my_serving") === true;
  const keyword = String(asked(filter, "keyword", "name") ?? "");
  const rows = ask.records.all(kind).filter(
    (row) =>
      String(row.name ?? "").includes(keyword) &&
      (!isMine || row.created_by === userId(ask)) &&
      wanted.every(([field, ...names]) => {
        const value = asked(filter, ...names);
        // A condition that wasn't sent, or a field the record lacks, lets the row pass. One value
        // and a list both work: "RUNNING" and ["RUNNING", "FAILED"] each match a running serving.
        // Types must agree, so a ray job with status 3 isn't found by "3".
        return value === undefined || row[field] === undefined || [value].flat().includes(row[field]);
      }),
  );
  // Paging comes after filtering, so the total covers all matches. Notebooks of the private
  // edition are the one kind here whose pages count from zero.
  return page(
    ask,
    rows.map((row) => shown(kind, row, ask)),
    kind === "notebook" && ask.isPrivate,
  );
}

export function idIn({ fields }: Ask, kind: KindName): string {
  const filter = asked(fields, "filter") as Row | undefined;
  const ids = filter && (asked(filter, "object_ids") as unknown[] | undefined);
  // Tries the kind's own id name and job_id, or api_key_id for keys, then the first of the
  // filter's object_ids. With none of them the lookup misses and found() refuses.
  return String(
    asked(fields, KINDS[kind].id, ...(kind === "key" ? ["api_key_id"] : ["job_id"])) ?? ids?.[0] ?? "",
  );
}

export function found(ask: Ask, kind: KindName): Row {
  const row = ask.records.get(kind, idIn(ask, kind));
  if (!row) throw new Refusal(404, "NotFound", `${kind} ${idIn(ask, kind)} 不存在`);
  return row;
}

export const get =
  (kind: KindName): Answer =>
  (ask) =>
    shown(kind, found(ask, kind), ask);

export const create =
  (kind: KindName, more: Row = {}): Answer =>
  (ask) => {
    // Sent fields win over the defaults in more. The answer holds the new id alone; the caller
    // fetches the rest with get().
    const row = ask.records.create(kind, { ...more, ...ask.fields }, userId(ask));
    return { [KINDS[kind].id]: row[KINDS[kind].id] };
  };

export const change =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.change(kind, idIn(ask, kind), ask.fields);
    // Reads the record again after the merge, so the answer has the new values and the current
    // status. The other altering verbs answer with an empty object.
    return get(kind)(ask);
  };

/** Some records are replaced by what an update sends: what it forgets is lost. */
export const replace =
  (kind: KindName, ...kept: string[]): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.replace(kind, idIn(ask, kind), ask.fields, kept);
    return {};
  };

export const remove =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.delete(kind, idIn(ask, kind));
    return {};
  };

export const start =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.start(kind, idIn(ask, kind));
    return {};
  };

export const stop =
  (kind: KindName): Answer =>
  (ask) => {
    found(ask, kind);
    ask.records.stop(kind, idIn(ask, kind));
    return {};
  };

export const listOf =
  (kind: KindName, key = "list"): Answer =>
  (ask) =>
    keyed(ask, key, listed(ask, kind));

export function keyed({ isPrivate }: Ask, key: string, { rows, total }: Listed): Row {
  // The private edition uses the same two keys for its lists whatever key was passed; only the
  // cloud edition uses it.
  return isPrivate ? { items: rows, total_count: total } : { [key]: rows, total };
}

export const fixed =
  (rows: Row[] | ((world: World) => Row[]), key = "list"): Answer =>
  (ask) =>
    keyed(ask, key, page(ask, typeof rows === "function" ? rows(ask.world) : rows));

export const instances =
  (kind: KindName): Answer =>
  (ask) => {
    const row = found(ask, kind);
    const id = idIn(ask, kind);
    // Two workers are made up on each read, named after the id: "train-1-0" and "train-1-1" for
    // "train-1". Their status is the record's at that moment, so they start and stop with it.
    const rows = [0, 1].map((index) => ({
      name: `${id}-${index}`,
      component: "worker",
      node: `node-${index}`,
      status: row.status,
      created_at: row.created_at,
    }));
    return keyed(ask, "items", page(ask, rows));
  };

export const events =
  (key = "events"): Answer =>
  (ask) => {
    const filter = asked(ask.fields, "filter") as Row | undefined;
    const ids = (filter && asked(filter, "object_ids", "node_names")) as string[] | undefined;
    // The filter's first id goes before a top-level one. The record isn't looked up, so an unknown
    // id gets its two events as well.
    const id = ids?.[0] ?? asked(ask.fields, "instance_id", "notebook_id", "ray_job_id", "job_id");
    const rows = ["Scheduled", "Started"].map((reason, index) => ({
      object_id: id,
      reason,
      message: `${id} ${reason}`,
      last_timestamp: String(1_700_000_000_000 + index),
    }));
    return keyed(ask, key, page(ask, rows, ask.isPrivate && asked(ask.fields, "notebook_id") !== undefined));
  };

/**
 * Gives one line per requested pod, in the order asked; without pod names the list is empty. The
 * lines aren't paged.
 */
export const logs: Answer = ({ fields }) => {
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

/** What the platform adds to a record when it shows it. */
export function shown(kind: KindName, row: Row, ask: Ask): Row {
  return SHOWN[kind]?.(row, ask) ?? row;
}

/**
 * Kinds without an entry are shown as stored. These functions return new objects and write nothing
 * back, so derived fields stay current on each read.
 */
const SHOWN: Partial<Record<KindName, (row: Row, ask: Ask) => Row>> = {
  notebook: (row) => ({
    ...row,
    start_config: row,
    mirror: { id: row.mirror_id },
    workspace: { id: row.workspace_id },
    project: { id: row.project_id },
    logic_compute_group: { logic_compute_group_id: row.logic_compute_group_id },
    ...(row.agent_mcp_ids !== undefined && { mcp_info: idsAs(row.agent_mcp_ids, "mcp_id") }),
    ...(row.agent_skill_ids !== undefined && { skill_info: idsAs(row.agent_skill_ids, "skill_id") }),
  }),
  // The type stands before the row, so a stored one wins; project and extra_info stand after it
  // and replace whatever was stored under those names.
  serving: (row, { origin, world }) => ({
    inference_serving_type: "CUSTOM",
    ...row,
    project: world.projects.find(({ project_id: id }) => id === row.project_id),
    extra_info: {
      service: `${origin}/models/${row.inference_serving_id}/v1`,
      available_replicas: row.replicas ?? 1,
    },
  }),
  hpc: (row, { isPrivate }) =>
    isPrivate
      ? {
          ...row,
          job_name: row.name,
          slurm_cluster_spec: {
            image: row.image,
            image_type: row.image_type,
            instance_count: row.instance_count ?? 1,
            predef_quota_id: row.spec_id,
          },
          sbatch_script: row,
          ttl_after_job_finish_seconds: row.ttl_after_finish_seconds,
          timeline: { created_at: row.created_at },
        }
      : row,
  model: (row) => ({ model: { version: 1, ...row }, project_name: "A 项目", user_name: "练习用户" }),
  // The endpoint appears only while the instance is RUNNING, so a client that needs the runner has
  // to wait for that state.
  instance: (row, { origin }) => ({
    ...row,
    runner_status: row.status,
    ...(row.status === "RUNNING" && { runner_endpoint: `${origin}/runner/${row.instance_id}` }),
    platform_llm_services: idsAs(row.platform_llm_service_ids, "inference_serving_id"),
    third_party_llm_services: idsAs(row.third_party_llm_service_ids, "service_id"),
  }),
  // Looks the serving up at each read, so stopping or starting it shows here at once. If it was
  // deleted, the status is undefined.
  mcp: (row, { records }) => {
    if (!row.inference_serving_id) return row;
    return { ...row, mcp_server_status: records.get("serving", row.inference_serving_id)?.status };
  },
  // The address is built from the agent's id, not the serving's. If the serving was deleted, the
  // spread adds nothing and only exposed_domains remains.
  webAgent: (row, { records, origin }) => {
    if (!row.inference_serving_id) return row;
    const serving = records.get("serving", row.inference_serving_id);
    const address = `${origin}/agents/${row.agent_id}`;
    return { ...row, serving: { ...serving, exposed_domains: [{ address }] } };
  },
};

function idsAs(ids: unknown, key: string): Row[] {
  // Turns ["a", "b"] with "mcp_id" into [{ mcp_id: "a" }, { mcp_id: "b" }]; missing ids give an
  // empty list.
  return ((ids ?? []) as string[]).map((id) => ({ [key]: id }));
}
