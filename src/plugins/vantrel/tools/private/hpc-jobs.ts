/*
 * Offers HPC jobs to agents of the private edition, from finding and creating them to diagnosing,
 * stopping and deleting them and downloading their logs. Arguments pass the field types first,
 * then a row's own check, and only then is the client opened and the call made. Creating and
 * inspecting can also wait for a state of the job; such waits take their interval and time limit
 * from the arguments and end with the agent's signal.
 */
import { z } from "zod";
import { afterCreation } from "#vantrel-sdk/calls/creation.ts";
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import { PRIVATE_HPC_JOB_STATUSES } from "#vantrel-sdk/operations/vocabulary.ts";
import { createArtifactLink } from "../artifact.ts";
import { listed } from "../calls.ts";
import { CREATE, DESTRUCTIVE, LOCAL_WRITE, privateTools, READ_ONLY, UPDATE } from "../definition.ts";
import {
  count,
  flag,
  mine,
  oneOf,
  optional,
  privateScope,
  privateWait,
  requiredString,
  text,
  texts,
  trimmedText,
  whole,
} from "../fields.ts";

const { hpc, resourcePrice, log, cluster } = PRIVATE_V2_OPERATIONS;

/**
 * Only the top-level fields of a tool are renamed, so the names inside a sorter are changed here:
 * { field: "name", sort: "desc" } becomes { Field: "name", Sort: "desc" }. A part that is absent
 * or empty is left out. Agents still read field and sort, as the listing describes the input side
 * of the schema.
 */
const sorter = z
  .object(optional({ field: text, sort: text }))
  .transform(({ field, sort }) => ({ ...(field && { Field: field }), ...(sort && { Sort: sort }) }));

export const privateHpcJobToolDefinitions = privateTools("hpc_jobs", {
  hpc_jobs_list: {
    title: "查找 HPC Job",
    description:
      "按工作空间、项目、状态和关键字查询 HPC Job；显式 workspace 优先，未传时复用当前 Private Context。",
    annotations: READ_ONLY,
    needs: [hpc.listJobs],
    input: {
      ...optional({
        page: count,
        page_size: count.max(100),
        keyword: text,
        status: oneOf(...PRIVATE_HPC_JOB_STATUSES),
        created_by: text,
        node: text,
        sorters: z.array(sorter),
        project_ids: texts,
        owner_project_ids: texts,
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    call: ({ hpcJobs }, options) => listed(hpcJobs, options),
  },
  hpc_jobs_create: {
    title: "创建或复制 HPC Job",
    description:
      "直接创建 HPC Job，或通过 copy_from_job_id 复制当前 CreateJob 协议支持的配置并应用 overrides；必须提供或从源任务取得 memory_per_cpu。",
    annotations: CREATE,
    needs: [resourcePrice.getLogicComputeGroupResourceSpecPrices, hpc.createJob, hpc.getJob],
    input: {
      ...optional({
        copy_from_job_id: trimmedText,
        name: trimmedText,
        image: trimmedText,
        entrypoint: trimmedText,
        resource_spec_id: trimmedText,
        memory_per_cpu: trimmedText,
        instance_count: count,
        image_type: text,
        retention_after_finish: z.object({ value: count, unit: oneOf("minute", "hour", "day") }),
        ttl_after_finish_seconds: count,
        number_of_tasks: count,
        cpus_per_task: count,
        enable_hyper_threading: flag,
        is_public_path_readonly: flag,
        task_priority: whole,
        runtime_attributes: z.array(z.object({ key: trimmedText, values: texts })),
      }),
      wait_running: flag.default(false),
      ...privateWait,
      ...privateScope,
    },
    check(input) {
      // A copy takes what is missing from its source job, so only a direct creation must name
      // these four. The schema can't tell the two apart and has them all as optional. Names are in
      // snake case because the check runs before the renaming, and the first missing field ends
      // it.
      if (input.copy_from_job_id) return;
      for (const field of ["name", "image", "entrypoint", "resource_spec_id"])
        requiredString(input, field, "直接创建时 ");
    },
    async call({ hpcJobs }, options, { signal }) {
      const { copyFromJobId, resourceSpecId: resourceSpec = "", waitRunning, ...given } = options;
      // These defaults only serve the direct creation, and given itself stays without them. A copy
      // therefore sees a name or image only if the agent has sent one, and an override isn't made
      // up. For name, image and entrypoint the check has already refused blanks where they would
      // count.
      const { name = "", image = "", entrypoint = "", memoryPerCpu = "" } = given;
      const job = copyFromJobId
        ? await hpcJobs.copy({ ...given, copyFromJobId, resourceSpec })
        : await hpcJobs.create({ ...given, name, image, entrypoint, memoryPerCpu, resourceSpec });
      // By now the job exists, whatever becomes of the wait, so its id goes along with it. given
      // still holds intervalMs and timeoutMs. Where the agent's patience is known, it caps the
      // limit: a timeout_ms of 600000 with a patience of 60000 waits 60000 at most, and so does a
      // call without timeout_ms.
      return waitRunning ? afterCreation(job.jobId, () => job.waitRunning({ ...given, signal })) : job;
    },
    artifact: createArtifactLink("hpc", "jobId", "岚序 · 高性能计算"),
  },
  hpc_jobs_prepare: {
    title: "准备 HPC Job",
    description:
      "聚合当前或显式 scope 的工作空间策略、HPC 调度约束、工作目录和可选资源规格；用于创建前选型，辅助查询失败会写入 partialErrors。",
    annotations: READ_ONLY,
    needs: [
      hpc.getHpcConfigByWorkspaceId,
      hpc.getHpcScheduleConfig,
      hpc.getUserProjectWorkingDir,
      resourcePrice.getLogicComputeGroupResourceSpecPrices,
    ],
    input: { ...optional({ task_priority: whole }), ...privateScope },
    call: ({ hpcJobs }, options) => hpcJobs.prepare(options),
  },
  hpc_jobs_inspect: {
    title: "诊断 HPC Job",
    description:
      "一次聚合六类信息：基本详情、实例、任务事件、资源指标、聚合日志和节点日志；辅助查询失败保留主体并写入 partialErrors。",
    annotations: READ_ONLY,
    needs: [
      hpc.getJob,
      hpc.listJobEvents,
      hpc.listJobInstances,
      hpc.listSlurmdPodEvent,
      hpc.getJobLog,
      hpc.getTaskMetric,
      hpc.getUserProjectWorkingDir,
      cluster.listNodeEvents,
    ],
    input: {
      job_id: trimmedText,
      wait_for: oneOf("none", "running", "completed").default("none"),
      throw_on_failure: flag.default(true),
      page_size: count.max(200).default(200),
      log_page_size: count.max(400).default(400),
      ...optional({
        metrics: z.object({
          start_timestamp: whole,
          end_timestamp: whole,
          interval_second: count,
          ...optional({ metric_types: texts, group_by: texts, metric_mode: text }),
        }),
      }),
      ...privateWait,
    },
    async call({ hpcJobs }, { jobId, waitFor, pageSize, logPageSize, metrics, ...wait }, { signal }) {
      // The wait comes before the inspection so that the details show the job in the state asked
      // for. If it fails, the call fails and nothing is inspected. With "none" neither line
      // applies, and throwOnFailure, intervalMs and timeoutMs go unused.
      if (waitFor === "running") await hpcJobs.waitRunning(jobId, { ...wait, signal });
      if (waitFor === "completed") await hpcJobs.waitCompleted(jobId, { ...wait, signal });
      // One page_size serves four lists, events, instances, instance events and node logs, while
      // the aggregated log has its own. The names inside metrics are still in snake case, since
      // only top-level fields are renamed, and are therefore mapped one by one. Without metrics
      // the key is left out.
      return hpcJobs.inspect(jobId, {
        eventPageSize: pageSize,
        instancePageSize: pageSize,
        instanceEventPageSize: pageSize,
        nodeLogPageSize: pageSize,
        logPageSize,
        includeInstanceEvents: true,
        includeLogs: true,
        includeNodeLogs: true,
        ...(metrics && {
          metrics: {
            timeRange: {
              startTimestamp: metrics.start_timestamp,
              endTimestamp: metrics.end_timestamp,
              intervalSecond: metrics.interval_second,
            },
            metricTypes: metrics.metric_types,
            groupBy: metrics.group_by,
            metricMode: metrics.metric_mode,
          },
        }),
      });
    },
  },
  hpc_jobs_stop: {
    title: "停止 HPC Job",
    description: "先检查客户端已知状态，再请求停止 HPC Job；后端仍是最终裁决者。",
    annotations: UPDATE,
    needs: [hpc.getJob, hpc.stopJob],
    input: { job_id: trimmedText },
    call: ({ hpcJobs }, { jobId }) => hpcJobs.stop(jobId),
  },
  hpc_jobs_delete: {
    title: "删除 HPC Job",
    description: "先检查客户端已知终态，再永久删除 HPC Job；后端仍是最终裁决者。",
    annotations: DESTRUCTIVE,
    needs: [hpc.getJob, hpc.deleteJob],
    input: { job_id: trimmedText },
    async call({ hpcJobs }, { jobId }) {
      await hpcJobs.delete(jobId);
      // A failed delete has thrown before this, so deleted is never told of a job that the client
      // couldn't delete.
      return { deleted: true, job_id: jobId };
    },
  },
  hpc_jobs_logs_download: {
    title: "下载 HPC Job 日志",
    description: "把完整日志归档写入允许目录；使用原子 no-replace 提交，目标已存在或越界时拒绝覆盖。",
    annotations: LOCAL_WRITE,
    needs: [hpc.getJob, hpc.listJobInstances, log.downloadHpcJobLog],
    input: { job_id: trimmedText, destination_path: trimmedText },
    // The agent's path is relative to the conversation's folder, not to that of this process, so
    // localPath resolves it first. The policy goes along because the client does the writing and
    // has to confine it.
    call: ({ hpcJobs }, { jobId, destinationPath }, { pathPolicy, localPath }) =>
      hpcJobs.downloadLogs(jobId, localPath(destinationPath), pathPolicy()),
  },
});
