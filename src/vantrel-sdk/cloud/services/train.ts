/*
 * Starts training jobs, waits for them, stops them and gathers what is known about one. create
 * settles the scope and the resources before it sends anything, and can then hand the new id to
 * waitFor, which polls get until the wanted status or a failure. inspect takes its detail the same
 * two ways, asks for events, instances and working directory beside it, and for logs last, since
 * those are searched by instance name. Failures of these side queries are collected in
 * partialErrors, while a failure to get the detail ends the call.
 */
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type LogOptions, logSearch } from "../../calls/logs.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byCode } from "../../calls/side-queries.ts";
import { type WaitOptions, waitUntil } from "../../calls/waiting.ts";
import { recordOf, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId } from "../service.ts";

/**
 * `userId` is mapped by hand because the body calls it `created_by`; listMine relies on this
 * entry.
 */
const LIST = { ...snake("keyword", "projectIds", "status", "sorters"), userId: "created_by" };

const FAILED = ["job_failed", "job_create_failed", "job_fail_reserving"];
/**
 * The statuses that end a wait for "stopped". Failed and successful jobs count as well, not just
 * job_stopped.
 */
const ENDED = [...FAILED, "job_succeeded", "job_stopped", "job_completed"];

type Target = "running" | "stopped";

/**
 * The wait options matter only with `waitFor: "running"`; otherwise create returns without
 * polling.
 */
export interface CloudTrainCreation extends CloudScope, WaitOptions {
  name: string;
  framework: string;
  command: string;
  imageAddress: string;
  /** As the resource specifications list it. */
  resourceSpec: Wire;
  replicas?: number;
  envs?: Record<string, unknown>;
  waitFor?: "none" | "running";
}

type ListOptions = Given<typeof LIST> & PageOptions & Pick<CloudScope, "workspaceId">;

interface InspectOptions extends PageOptions, LogOptions, WaitOptions {
  waitFor?: "none" | Target;
  includeLogs?: boolean;
}

export class CloudTrainService extends CloudService {
  async list(options: ListOptions = {}): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    return this.executor.execute("trainJobApiList", {
      body: {
        workspace_id: workspace,
        workspace_ids: [workspace],
        ...paged("cloudJobs", options),
        ...named(LIST, options),
      },
    });
  }

  async listMine(options: ListOptions = {}): Promise<Wire> {
    const userId = await this.currentUserId();
    // The signed-in user's id is spread last, so a userId in the options can't replace it.
    // `only_my` is added to the answer, not to the request.
    return { ...(await this.list({ ...options, userId })), only_my: true };
  }

  async create(input: CloudTrainCreation): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", input.workspaceId);
    const project = this.requireScope("projectId", input.projectId);
    const group = this.requireScope("logicComputeGroupId", input.logicComputeGroupId);
    // Worked out for the chosen compute group before the request. The same result fills the single
    // cpu, memory and GPU fields and goes along whole as resource_spec_price.
    const price = resourceSpecBody("training", input.resourceSpec, group);
    const answer = await this.executor.execute("trainJobApiCreate", {
      body: {
        name: input.name,
        workspace_id: workspace,
        project_id: project,
        logic_compute_group_id: group,
        framework: input.framework,
        command: input.command,
        envs: Object.entries(input.envs ?? {}).map(([name, value]) => ({ name, value })),
        framework_config: [
          {
            instance_count: input.replicas ?? 1,
            image: input.imageAddress,
            cpu: price.cpu_count,
            mem_gi: price.memory_size_gib,
            gpu_count: price.gpu_count,
            replicas_type: "REPLICA_TYPE_WORKER",
            predef_id: price.quota_id,
            resource_spec_price: price,
          },
        ],
      },
    });
    // Taken before the early return, so an answer without a job_id is noticed even when nobody
    // waits.
    const jobId = createdId(answer, "job_id", "创建训练任务的响应中缺少 job_id");
    // Without a wait the caller gets the creation answer itself; with one, the job detail that
    // waitFor returns.
    if (input.waitFor !== "running") return answer;
    return afterCreation(jobId, () => this.waitFor(jobId, "running", input));
  }

  async inspect(jobId: string, options: InspectOptions = {}) {
    const { waitFor = "none" } = options;
    // With a wait, the detail is the very answer that met the target. A wait that throws ends
    // inspect before any side query is sent.
    const detail = await (waitFor === "none" ? this.get(jobId) : this.waitFor(jobId, waitFor, options));
    // A bad page is the caller's mistake, and no failure of a side query.
    paged("cloudJobs", options);
    const beside = await askAside({
      list_events: () => this.listEvents(jobId, options),
      list_instances: () => this.listInstances(jobId, options),
      get_workdir: () => this.getWorkdir(detail.workspace_id, detail.project_id),
    });
    const { list_events: events, list_instances: instances, get_workdir: workdir } = beside.answers;
    // No names means no log query: that is so without includeLogs, and also when no instances were
    // found. With two instances, one search covers both names.
    const names = options.includeLogs ? textsOf(listItems(instances, ["items", "instances"]), "name") : [];
    const logs = await askAside({
      list_logs: names.length > 0 ? () => this.listLogs(names, options) : undefined,
    });
    return {
      detail,
      events: events ?? null,
      instances: instances ?? null,
      logs: logs.answers.list_logs ?? null,
      workdir: workdir ?? null,
      partialErrors: [...beside.failures, ...logs.failures].map(byCode),
    };
  }

  async stop(jobId: string): Promise<Wire> {
    await this.executor.execute("trainJobApiStop", { body: { job_id: jobId } });
    // The stop request answers before the job need have ended, so this detail may still show an
    // earlier status. Use waitFor with "stopped" to wait for the end.
    return this.get(jobId);
  }

  async delete(jobId: string): Promise<void> {
    await this.executor.execute("trainJobApiDelete", { body: { job_id: jobId } });
  }

  get(jobId: string): Promise<Wire> {
    return this.executor.execute("trainJobApiDetail", { body: { job_id: jobId } });
  }

  waitFor(jobId: string, target: Target, options: WaitOptions = {}): Promise<Wire> {
    // Kept outside `look` so that the timeout message can name the status seen last.
    let lastStatus = "unknown";
    const look = async () => {
      const job = await this.get(jobId);
      // A missing status becomes empty text, which is in neither list, so polling goes on.
      const status = String(job.status ?? "").toLowerCase();
      lastStatus = status || "unknown";
      // Returning the job ends the wait; falling through returns undefined, which means look
      // again.
      if (target === "running" ? status === "job_running" : ENDED.includes(status)) return job;
      // Failure is an error only for a caller who wants the job running. For "stopped", a
      // job_failed has already been returned above.
      if (target === "running" && FAILED.includes(status))
        throw new Error(`训练任务未能就绪：${jobId} status=${status}`);
    };
    return waitUntil(
      "jobs",
      options,
      look,
      () => `等待训练任务 ${target} 超时：${jobId} last_status=${lastStatus}`,
    );
  }

  async listEvents(jobId: string, options: PageOptions = {}): Promise<Wire> {
    // Events are filtered by object id, and here the job is the object; its instances are asked
    // for separately.
    const body = { ...paged("cloudJobs", options), filter: { object_ids: [jobId] } };
    return this.executor.execute("trainJobApiListEvents", { body });
  }

  async listInstances(jobId: string, options: PageOptions = {}): Promise<Wire> {
    const body = { job_id: jobId, ...paged("cloudJobs", options) };
    return this.executor.execute("trainJobApiListInstances", { body });
  }

  async listLogs(instanceNames: readonly string[], options: LogOptions = {}): Promise<Wire> {
    return this.executor.execute("logApiSearchTrain", { body: logSearch(instanceNames, options) });
  }

  /**
   * The ids come straight from a job detail, hence `unknown`.
   */
  async getWorkdir(workspaceId: unknown, projectId: unknown): Promise<string | null> {
    const answer: unknown = await this.executor.execute("trainJobApiWorkdir", {
      body: compactRecord({ workspace_id: workspaceId, project_id: projectId }),
    });
    const { workdir, data } = recordOf(answer);
    // The directory may be the answer itself or stand under `workdir` or `data`, and the first
    // text wins. For { data: "/work" }, the record and the absent workdir are passed over and
    // "/work" is returned; with no text at all the result is null.
    const found = [answer, workdir, data].find((value) => typeof value === "string");
    return (found as string | undefined) ?? null;
  }
}
