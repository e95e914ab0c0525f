/*
 * Lists, creates, inspects, stops and deletes HPC jobs. Creation and stopping end by reading the
 * job again, so callers get its current state rather than the answer to the change. An inspection
 * needs the job itself; the events, instances and working directory around it are side questions
 * whose failures are collected and returned with whatever did succeed.
 */
import { compactRecord, type Given, listItems, named, snake, textsOf } from "../../calls/body.ts";
import { afterCreation } from "../../calls/creation.ts";
import { type PageOptions, paged } from "../../calls/paging.ts";
import { resourceSpecBody } from "../../calls/resource-spec.ts";
import { askAside, byMessage } from "../../calls/side-queries.ts";
import { recordOf, type Wire } from "../../core/values.ts";
import { type CloudScope, CloudService, createdId } from "../service.ts";

const LIST = { ...snake("keyword", "status", "projectIds"), userId: "created_by" };
/**
 * One page is all that is asked for, so an inspection shows at most 100 rows of each kind.
 */
const MOST_ROWS = { page_num: 1, page_size: 100 };

interface ListOptions extends Given<typeof LIST>, PageOptions, Pick<CloudScope, "workspaceId"> {
  mine?: boolean;
}

/** Slurm batch jobs, each on a cluster of its own. */
export class CloudHpcJobsService extends CloudService {
  async list(options: ListOptions = {}): Promise<Wire> {
    const workspace = this.requireScope("workspaceId", options.workspaceId);
    return this.executor.execute("hpcJobsApiList", {
      body: {
        ...paged("cloudHpcJobs", options),
        ...named(LIST, options),
        workspace_id: workspace,
        workspace_ids: [workspace],
        scope: options.mine ? "MINE" : "ALL",
      },
    });
  }

  async create({ job, ...scope }: CloudScope & { job: Wire }): Promise<Wire> {
    const group = this.requireScope("logicComputeGroupId", scope.logicComputeGroupId);
    const cluster = recordOf(job.slurm_cluster_spec);
    // The price depends on the compute group, so the group has to be settled first.
    const price = resourceSpecBody("hpcJob", cluster.spec_price, group);
    // The order of the spreads matters: the workspace, project and group resolved here replace
    // fields of the same name in the job. The cluster keeps its other fields and gets the computed
    // price.
    const answer = await this.executor.execute("hpcJobsApiCreate", {
      body: {
        ...job,
        slurm_cluster_spec: { ...cluster, spec_price: price },
        ...this.place(scope),
        logic_compute_group_id: group,
      },
    });
    const jobId = createdId(answer, "job_id", "创建 HPC Job 响应缺少 job_id");
    // From here on the job exists, so the follow-up read runs with its id at hand.
    return afterCreation(jobId, () => this.get(jobId));
  }

  async inspect(jobId: string) {
    // This read isn't a side question: if it fails, the inspection fails. The working directory
    // also needs the ids it returns.
    const detail = await this.get(jobId);
    const { workspace_id, project_id } = detail;
    const beside = await askAside({
      list_events: () =>
        this.executor.execute("hpcJobsApiListEvents", {
          body: { ...MOST_ROWS, filter: { object_ids: [jobId] } },
        }),
      list_instances: () =>
        this.executor.execute("hpcJobsApiListInstances", { body: { job_id: jobId, ...MOST_ROWS } }),
      get_workdir: () =>
        this.executor.execute("hpcJobsApiGetWorkdir", { body: compactRecord({ workspace_id, project_id }) }),
    });
    const { list_events: events, list_instances: instances, get_workdir: workdir } = beside.answers;
    // The array is shared, not copied: failures of the instance queries below are added to it and
    // end up in `partialErrors`.
    const { failures } = beside;
    const instanceEvents: Wire = {};
    // The instances are asked about one at a time, and no more than 100 of them even if the answer
    // holds more. If listing them failed, the loop has nothing to do.
    for (const name of textsOf(listItems(instances, ["items"]).slice(0, MOST_ROWS.page_size), "name")) {
      const body = { instance_id: name, ...MOST_ROWS };
      // The key carries the instance's name, which keeps the questions of different instances
      // apart.
      const { answers, failures: failed } = await askAside({
        [`instance_events:${name}`]: () => this.executor.execute("hpcJobsApiListInstanceEvents", { body }),
      });
      failures.push(...failed);
      // Just one question was asked, so its answer is the first value. An instance whose query
      // failed has no entry here, unlike one that merely has no events.
      if (failed.length === 0) instanceEvents[name] = Object.values(answers)[0];
    }
    return {
      detail,
      events: events ?? null,
      instances: instances ?? null,
      instanceEvents,
      workdir: workdir ?? null,
      partialErrors: failures.map(byMessage),
    };
  }

  async stop(jobId: string): Promise<Wire> {
    await this.executor.execute("hpcJobsApiStop", { body: { job_id: jobId } });
    return this.get(jobId);
  }

  async delete(jobId: string): Promise<void> {
    await this.executor.execute("hpcJobsApiDelete", { path: { job_id: jobId } });
  }

  get(jobId: string): Promise<Wire> {
    return this.executor.execute("hpcJobsApiGet", { path: { job_id: jobId } });
  }
}
