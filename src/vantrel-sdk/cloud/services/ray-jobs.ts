/*
 * Manages Ray jobs by their id and gathers what surrounds one: events, instances, scaling
 * histories and logs. Creation, inspection and control either read the job once with get or poll
 * it with waitFor, which judges the numeric status against the sets defined above the class.
 * Inspection works in two rounds, because the log search needs the instance names that the first
 * round brings. Nothing is remembered between calls.
 */
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type LogOptions, logSearch } from "../../calls/logs.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { askAside, byCode } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { filledText, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId, requireChange } from "../service.ts";

const FILTER = {
  keyword: "keyword",
  userIds: "user_id",
  projectIds: "project_id",
  statuses: "status",
  ownerProjectIds: "owner_project_id",
};
const TEXTS = snake("name", "description");

const RUNNING = 3;
/**
 * Any of these satisfies a wait for "stopped".
 */
const ENDED = [4, 5, 6, 7];
/**
 * A part of ENDED. Status 5 is an error while waiting for "running", but a regular end while
 * waiting for "stopped".
 */
const FAILED = [5, 7];

type Target = "running" | "stopped";
type ListOptions = Given<typeof FILTER> &
  PageOptions &
  Pick<CloudScope, "workspaceId"> & { sorters?: unknown };

interface RayCreation extends Given<typeof TEXTS>, CloudScope, WaitOptions {
  headNode: Wire;
  workerGroups?: readonly Wire[];
  entrypoint?: unknown;
  waitFor?: "none" | "running";
}

interface InspectOptions extends PageOptions, LogOptions, WaitOptions {
  waitFor?: "none" | Target;
  includeLogs?: boolean;
}

/** A head node and groups of workers that run one entry point. Their states are numbers. */
export class CloudRayJobsService extends CloudService {
  async list(options: ListOptions = {}): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    return this.executor.execute("rayJobApiList", {
      body: compactRecord({
        workspace_id: workspace,
        ...paged("cloudJobs", options),
        filter_by: named(FILTER, options),
        sorters: options.sorters,
      }),
    });
  }

  async listMine(options: ListOptions = {}): Promise<Wire> {
    // The caller's own id is spread in last, so it replaces any userIds in the options. The
    // only_my mark is added to the answer and is not part of the request.
    const userIds = [await this.currentUserId()];
    return { ...(await this.list({ ...options, userIds })), only_my: true };
  }

  async create(input: RayCreation): Promise<Wire> {
    const place = this.place(input);
    // Settled before the request, since the head node needs it and the worker groups may fall back
    // to it.
    const group = this.requireScope("logicComputeGroupId", input.logicComputeGroupId);
    // The head node takes the chosen group even if headNode names another. A worker group keeps
    // its own: with "g1" chosen, workers that name "g2" stay in g2, and those with a blank or
    // missing group join g1.
    const answer = await this.executor.execute("rayJobApiCreate", {
      body: compactRecord({
        ...named(TEXTS, input),
        ...place,
        head_node: { ...input.headNode, logic_compute_group_id: group },
        worker_groups: input.workerGroups?.map((workers) => ({
          ...workers,
          logic_compute_group_id: filledText(workers.logic_compute_group_id) ?? group,
        })),
        entrypoint: input.entrypoint,
      }),
    });
    const jobId = createdId(answer, "ray_job_id", "创建 Ray Job 的响应中缺少 ray_job_id");
    // The job exists at this point, so the read or wait that follows is passed to afterCreation
    // along with the id.
    return afterCreation(jobId, () =>
      input.waitFor === "running" ? this.waitFor(jobId, "running", input) : this.get(jobId),
    );
  }

  async inspect(jobId: string, options: InspectOptions = {}) {
    const { waitFor = "none" } = options;
    // A wait comes before the side queries, so that they describe the job in the state asked for.
    // If it fails or times out, nothing else is requested.
    const detail = await (waitFor === "none" ? this.get(jobId) : this.waitFor(jobId, waitFor, options));
    // One page setting serves all three lists. Only the events also need a filter that names the
    // job.
    const body = paged("cloudJobs", options);
    const path = { ray_job_id: jobId };
    const filter = { object_ids: [jobId], object_type: "job" };
    const beside = await askAside({
      list_events: () => this.executor.execute("rayJobApiListEvents", { path, body: { ...body, filter } }),
      list_instances: () => this.executor.execute("rayJobApiListInstances", { path, body }),
      list_scaling_histories: () => this.executor.execute("rayJobApiListScalingHistories", { path, body }),
    });
    const { list_events: events, list_instances: instances, list_scaling_histories } = beside.answers;
    // Names come only from the page of instances just fetched, so logs of instances on other pages
    // are not included.
    const names = options.includeLogs ? textsOf(listItems(instances, ["items", "instances"]), "name") : [];
    // Without names the query is given as undefined instead of being sent with an empty list, and
    // logs ends up null.
    const logs = await askAside({
      list_logs: names.length > 0 ? async () => this.listLogs(names, options) : undefined,
    });
    // A null part was not asked for or brought no answer. partialErrors joins the failures of both
    // rounds and tells the two cases apart.
    return {
      detail,
      events: events ?? null,
      instances: instances ?? null,
      scalingHistories: list_scaling_histories ?? null,
      logs: logs.answers.list_logs ?? null,
      partialErrors: [...beside.failures, ...logs.failures].map(byCode),
    };
  }

  async update(jobId: string, patch: Given<typeof TEXTS>): Promise<Wire> {
    requireChange({ ...patch }, "Ray Job 更新至少需要 name 或 description");
    await this.executor.execute("rayJobApiUpdate", {
      path: { ray_job_id: jobId },
      body: named(TEXTS, patch),
    });
    return this.get(jobId);
  }

  async control(
    jobId: string,
    action: string,
    options: WaitOptions & { wait?: boolean } = {},
  ): Promise<Wire> {
    // Every action other than "start" stops the job, and the wait below splits along the same
    // line.
    const operation = action === "start" ? "rayJobApiStart" : "rayJobApiStop";
    await this.executor.execute(operation, { path: { ray_job_id: jobId } });
    if (!options.wait) return this.get(jobId);
    return this.waitFor(jobId, action === "start" ? "running" : "stopped", options);
  }

  async delete(jobId: string): Promise<void> {
    await this.executor.execute("rayJobApiDelete", { path: { ray_job_id: jobId } });
  }

  get(jobId: string): Promise<Wire> {
    return this.executor.execute("rayJobApiGet", { path: { ray_job_id: jobId } });
  }

  waitFor(jobId: string, target: Target, options: WaitOptions = {}): Promise<Wire> {
    let lastStatus: unknown;
    const look = async () => {
      const job = await this.get(jobId);
      // The cast is for the compiler only. A missing status equals none of the numbers and leads
      // to another look.
      const status = job.status as number;
      // Noted before the tests, so the timeout message names the latest status.
      lastStatus = status;
      // Returning the job ends the wait, while falling through without a value asks for another
      // look.
      if (target === "running" ? status === RUNNING : ENDED.includes(status)) return job;
      if (target === "running" && FAILED.includes(status))
        throw new Error(`Ray Job 未能就绪：${jobId} status=${status}`);
    };
    // A function, because the text must be built after the last look and not when the wait begins.
    const timedOut = () => `等待 Ray Job ${target} 超时：${jobId} last_status=${lastStatus}`;
    return waitUntil("jobs", options, look, timedOut);
  }

  /**
   * Takes instance names, not a job id; inspect gets them from the instance list.
   */
  listLogs(instanceNames: readonly string[], options: LogOptions = {}): Promise<Wire> {
    return this.executor.execute("logApiSearchRayJob", { body: logSearch(instanceNames, options) });
  }
}
