/*
 * Creates, reads, changes and operates notebooks by their id. Most paths end in get: creation and
 * control return its answer or, when asked to wait, let waitState call it until the status fits.
 * An update also begins with get, because it lays the patch over what is stored and sends the
 * result whole. Creation and update both settle the compute group first, since the resource spec
 * is built with it.
 */
import { compactRecord, type Given, listItems, named, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byMessage } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { recordOf, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId } from "../service.ts";

/**
 * Written out because the platform's keys are singular where the options are plural: userIds goes
 * out as user_id.
 */
const FILTER = { keyword: "keyword", userIds: "user_id", projectIds: "project_id", statuses: "status" };

/** Settings that lie among those of the last start. */
const START_SETTINGS = [
  "auto_stop",
  "stop_hour",
  "stop_minute",
  "queue_id",
  "quota_id",
  "node_id",
  "cpu_count",
  "gpu_count",
  "memory_size",
  "shared_memory_size",
  "mount_path",
  "allow_ssh",
  "ssh_id",
  "slurm",
];

interface ListOptions extends Given<typeof FILTER>, PageOptions, Pick<CloudScope, "workspaceId"> {
  /**
   * Left out or false, the list covers the notebooks of everyone ("ALL").
   */
  mine?: boolean;
}

/** Beside the options, the notebook's fields under the platform's names. */
type NotebookCreation = Wire & CloudScope & WaitOptions & { waitFor?: "none" | "running" };

/** Interactive development machines. */
export class CloudNotebooksService extends CloudService {
  async list(options: ListOptions = {}): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    return this.executor.execute("notebookApiList", {
      body: {
        ...paged("cloudNotebooks", options),
        workspace_id: workspace,
        scope: options.mine ? "MINE" : "ALL",
        filter_by: { ...named(FILTER, options), workspace_ids: [workspace] },
      },
    });
  }

  async create(input: NotebookCreation): Promise<Wire> {
    // Takes out what must not travel as it stands: the wait options, which concern only this
    // client, and the scope, which is sent under other names. Whatever remains in fields reaches
    // the platform untouched, so a new client option has to be taken out here as well.
    const {
      waitFor,
      pollIntervalMilliseconds,
      timeoutMilliseconds,
      workspaceId,
      projectId,
      logicComputeGroupId,
      resource_spec_price: spec,
      ...fields
    } = input;
    const group = this.requireScope("logicComputeGroupId", logicComputeGroupId);
    // The order of the spreads matters: the spec, the place and the group come after fields and
    // win over equal keys in it. An undefined spec adds no key at all.
    const answer = await this.executor.execute("notebookApiCreate", {
      body: {
        ...fields,
        ...(spec !== undefined && { resource_spec_price: resourceSpecBody("notebook", spec, group) }),
        ...this.place({ workspaceId, projectId }),
        logic_compute_group_id: group,
      },
    });
    const id = createdId(answer, "notebook_id", "创建 Notebook 响应缺少 notebook_id");
    // Only the two timing options are handed on to the wait.
    const wait = { pollIntervalMilliseconds, timeoutMilliseconds };
    return afterCreation(id, () => (waitFor === "running" ? this.waitRunning(id, wait) : this.get(id)));
  }

  /**
   * The detail has to succeed. Events and run indexes are asked for on the side, and one that
   * fails leaves null and an entry in partialErrors. Events cover the first page only, at most
   * 100.
   */
  async inspect(notebookId: string) {
    const detail = await this.get(notebookId);
    const { answers, failures } = await askAside({
      list_events: () =>
        this.executor.execute("notebookApiListEvents", {
          body: { notebook_id: notebookId, page: 1, page_size: 100 },
        }),
      list_run_indexes: () =>
        this.executor.execute("notebookApiListRunIndexes", { body: { notebook_id: notebookId } }),
    });
    return {
      detail,
      events: answers.list_events ?? null,
      runIndexes: answers.list_run_indexes ?? null,
      partialErrors: failures.map(byMessage),
    };
  }

  /** The address lets its holder in: it goes to the caller, and nowhere else. */
  access(notebookId: string): Promise<Wire> {
    return this.executor.execute("notebookApiGetAccess", { path: { notebook_id: notebookId } });
  }

  /** The platform keeps only what an update sends, so everything that stays is sent along. */
  async update(notebookId: string, patch: Wire): Promise<Wire> {
    const notebook = await this.get(notebookId);
    const start = recordOf(notebook.start_config);
    // A group in the patch comes before the one the notebook last started with.
    const group = this.requireScope(
      "logicComputeGroupId",
      patch.logic_compute_group_id ?? start.logic_compute_group_id,
    );
    // A missing list stays undefined instead of becoming an empty one, so "nothing known" is not
    // sent as "none".
    const idsOf = (records: unknown, key: string) =>
      records === undefined || records === null ? undefined : textsOf(listItems(records), key);
    // The keys of this record also decide what a patch can change, because the body is built from
    // its entries. A patch key that is not listed is ignored, except the compute group, which is
    // handled apart. That is why use_auto_save and ssh stand here without a stored value: they are
    // sent only if the patch sets them.
    const stored: Wire = {
      name: notebook.name,
      ...Object.fromEntries(START_SETTINGS.map((name) => [name, start[name]])),
      mirror_id: start.mirror_id ?? recordOf(notebook.mirror).id,
      mirror_url: start.mirror_url ?? notebook.mirror_url,
      resource_spec_price: notebook.resource_spec_price,
      custom_mounts: notebook.custom_mounts,
      agent_mcp_ids: idsOf(notebook.mcp_info, "mcp_id"),
      agent_skill_ids: idsOf(notebook.skill_info, "skill_id"),
      runtime: notebook.runtime ?? start.runtime,
      use_auto_save: undefined,
      ssh: undefined,
    };
    // Only undefined means "keep". With a stored cpu_count of 4, a patch of { cpu_count: 8, name:
    // undefined } sends 8 and the old name, while null, false, 0 or an empty text replaces the
    // stored value.
    const body = Object.fromEntries(
      Object.entries(stored).map(([name, value]) => [name, patch[name] === undefined ? value : patch[name]]),
    );
    // The spec is rebuilt after the merge, because the patch may have changed the spec, the group
    // or both.
    await this.executor.execute("notebookApiUpdate", {
      path: { notebook_id: notebookId },
      body: compactRecord({
        ...body,
        logic_compute_group_id: group,
        resource_spec_price: resourceSpecBody("notebook", body.resource_spec_price, group),
      }),
    });
    return this.get(notebookId);
  }

  async control(
    notebookId: string,
    action: string,
    options: WaitOptions & { wait?: boolean } = {},
  ): Promise<Wire> {
    // The platform gets the action in capitals, "stop" as "STOP". The comparisons below use the
    // caller's spelling, so they expect lower case.
    const body = { notebook_id: notebookId, operation: action.toUpperCase() };
    await this.executor.execute("notebookApiOperate", { body });
    // A commit is read back once even when wait is set, as it has no target state here.
    if (!options.wait || action === "commit") return this.get(notebookId);
    // "start" waits for RUNNING, and every other action that gets this far waits for STOPPED.
    return this.waitState(notebookId, action === "start" ? "RUNNING" : "STOPPED", options);
  }

  async delete(notebookId: string): Promise<void> {
    await this.executor.execute("notebookApiDelete", { path: { notebook_id: notebookId } });
  }

  get(notebookId: string): Promise<Wire> {
    return this.executor.execute("notebookApiGet", { path: { notebook_id: notebookId } });
  }

  waitRunning(notebookId: string, options?: WaitOptions): Promise<Wire> {
    return this.waitState(notebookId, "RUNNING", options);
  }

  waitState(notebookId: string, target: "RUNNING" | "STOPPED", options: WaitOptions = {}): Promise<Wire> {
    const look = async () => {
      const notebook = await this.get(notebookId);
      // Compared in capitals, so "Running" counts as RUNNING. A missing status becomes an empty
      // text, matches nothing and leads to another look.
      const status = String(notebook.status ?? "").toUpperCase();
      if (status === target) return notebook;
      // Failure ends the wait whichever state was wanted, instead of letting it run until the
      // timeout.
      if (status === "FAILED") throw new Error(`Notebook ${notebookId} 进入失败状态`);
    };
    return waitUntil("notebooks", options, look, () => `等待 Notebook ${notebookId} 状态 ${target} 超时`);
  }
}
