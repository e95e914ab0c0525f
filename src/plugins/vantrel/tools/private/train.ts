/*
 * Declares the tools that list, create, inspect, stop and delete training jobs, and shapes what an
 * inspection returns. Creation and inspection can wait for a job to reach a state before they
 * answer. An inspection's result then passes through serializeTrainInspection, which uses the
 * field tables below to cut the platform's records down and the status tables to turn codes into
 * Chinese words. Statuses without an entry pass through unchanged.
 */
import { afterCreation } from "#vantrel-sdk/calls/creation.ts";
import { at, read, text as textAt } from "#vantrel-sdk/calls/snapshot.ts";
import type { Wire } from "#vantrel-sdk/core/values.ts";
import { PRIVATE_V2_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import type { PrivateVantrelClient } from "#vantrel-sdk/private/client.ts";
import { createArtifactLink } from "../artifact.ts";
import { CREATE, DESTRUCTIVE, privateTools, READ_ONLY } from "../definition.ts";
import {
  amount,
  count,
  filledText,
  flag,
  mine,
  oneOf,
  optional,
  privateScope,
  privateWait,
  size,
  text,
  textMap,
  texts,
  whole,
} from "../fields.ts";
import { datasetInfo, runtimeAttributes, wireRecords } from "./wire-fields.ts";

/**
 * These operations appear only in the needs lists; the calls use the client's train service.
 */
const { train, user } = PRIVATE_V2_OPERATIONS;

export const privateTrainToolDefinitions = privateTools("train", {
  train_list: {
    title: "查找 Private 训练任务",
    description:
      "按关键字、项目、状态查找训练任务；显式 workspace 优先，未传时复用当前 Context，mine 仅过滤当前用户。",
    annotations: READ_ONLY,
    needs: [train.listJobs, user.getUserDetail],
    input: {
      ...optional({
        page: count,
        page_size: count,
        keyword: text,
        framework: text,
        status: text,
        project_ids: texts,
        owner_project_ids: texts,
        node: text,
        node_id: whole,
        created_at_begin: whole,
        created_at_end: whole,
        sorters: wireRecords(optional({ field: text, sort: text })),
      }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // The two listings are separate client methods, and both get the same options, so filters and
    // paging apply to one's own jobs as well.
    call: (client, options) => (options.mine ? client.train.listMine(options) : client.train.list(options)),
  },
  train_create: {
    title: "创建 Private 训练任务",
    description:
      "创建训练任务，可选等待进入运行状态。若当前环境提供 images_list，创建前先在当前 Context 查询镜像，并原样使用同一条结果的 address 作为 image_address、source 作为 image_type；遇到 InvalidParameter 镜像错误时停止猜测并重新查询 images_list。网络错误表示创建结果未知，不要立即重试；先用唯一任务名调用 train_list 确认是否已经创建。",
    annotations: CREATE,
    needs: [train.createJob, train.getJob],
    input: {
      name: filledText,
      framework: filledText,
      command: filledText,
      image_address: filledText.describe("必须原样使用 images_list 同一条结果的 address。"),
      resource_spec_id: filledText,
      image_type: oneOf("SOURCE_OFFICIAL", "SOURCE_PUBLIC", "SOURCE_PRIVATE").describe(
        "必须原样使用 images_list 同一条结果的 source。",
      ),
      ...optional({
        replicas: count,
        shared_memory_gi: size,
        envs: textMap,
        description: text,
        task_priority: whole,
        auto_fault_tolerance: flag,
        max_running_time_ms: text,
        reserve_on_fail_ms: text,
        reserve_on_success_ms: text,
        tb_summary_path: text,
        enable_notification: flag,
        dataset_info: datasetInfo,
        enable_troubleshoot: flag,
        fault_tolerance_max_retry: amount,
        fault_tolerance_retry_interval_sec: amount,
        exclude_nodes: texts,
        is_public_path_readonly: flag,
        specified_nodes: texts,
        pre_check_items: texts,
        runtime_attributes: runtimeAttributes,
      }),
      wait_ready: flag.default(false),
      ...privateWait,
      ...privateScope,
    },
    // The spec id is only renamed here and goes to the platform as an id, whereas creating a
    // notebook looks up the whole spec first.
    async call(client, { resourceSpecId: resourceSpec, waitReady, ...options }, { signal }) {
      const job = await client.train.create({ ...options, resourceSpec });
      // The wait runs after the job exists, so afterCreation is given the job's id too. Without
      // wait_ready the job is returned as create answered it.
      return waitReady ? afterCreation(job.jobId, () => job.waitReady({ ...options, signal })) : job;
    },
    artifact: createArtifactLink("training", "jobId", "岚序 · 分布式训练"),
  },
  train_inspect: {
    title: "检查 Private 训练任务",
    description: "聚合任务、事件、实例、工作目录和可选日志。",
    annotations: READ_ONLY,
    needs: [train.getJob, train.listJobEvents, train.listJobInstances, train.getJobWorkdir, train.getJobLog],
    input: {
      job_id: filledText,
      wait_for: oneOf("none", "ready", "completed").default("none"),
      event_page: count.default(1),
      event_page_size: count.max(100).default(100),
      instance_page: count.default(1),
      instance_page_size: count.max(20).default(20),
      include_instance_events: flag.default(false),
      ...optional({
        instance_ids: filledText.array().max(10),
        instance_event_page: count,
        instance_event_page_size: count.max(100),
      }),
      include_logs: flag.default(false),
      ...optional({ log_page: count, log_page_size: count.max(100) }),
      ...privateWait,
    },
    // Waits if asked, then takes one snapshot and shortens it. The paging and log choices in
    // options go to the wait as well as to the inspection.
    async call(client, { jobId, waitFor, ...options }, { signal }) {
      // With "none", the default, neither wait runs. Both stand before the inspection so that it
      // shows the state they waited for; a failed wait throws and no inspection follows.
      if (waitFor === "ready") await client.train.waitReady(jobId, { ...options, signal });
      if (waitFor === "completed") await client.train.waitCompleted(jobId, { ...options, signal });
      return serializeTrainInspection(await client.train.inspect(jobId, options));
    },
  },
  train_stop: {
    title: "停止 Private 训练任务",
    description: "停止一个训练任务并返回最新状态。",
    annotations: CREATE,
    needs: [train.stopJob, train.getJob],
    input: { job_id: filledText },
    call: (client, { jobId }) => client.train.stop(jobId),
  },
  train_delete: {
    title: "删除 Private 训练任务",
    description: "永久删除一个训练任务。",
    annotations: DESTRUCTIVE,
    needs: [train.deleteJob],
    input: { job_id: filledText },
    async call(client, { jobId }) {
      await client.train.delete(jobId);
      // Only a deletion that went through gets here, because a failed one throws above.
      return { deleted: true, job_id: jobId };
    },
  },
});

/**
 * Maps the names in the answer to the platform's field names. The same table serves the job's own
 * events and those of its instances, so a field added here appears in both lists.
 */
const EVENT = {
  type: textAt("Type"),
  reason: textAt("Reason"),
  from: textAt("From"),
  message: textAt("Message"),
  age: textAt("Age"),
  objectType: textAt("ObjectType"),
  objectId: textAt("ObjectId"),
  lastTimestamp: textAt("LastTimestamp"),
  firstTimestamp: textAt("FirstTimestamp"),
};

/**
 * The fields kept from an instance record. A field of the platform's record that isn't listed here
 * doesn't reach the answer.
 */
const INSTANCE = {
  name: at(undefined, "Name"),
  instanceType: textAt("InstanceType"),
  node: textAt("Node"),
  // Reads the raw status first and then translates it. The table it needs is declared further
  // down, which works because this function runs only when a tool is called, after the module has
  // loaded.
  status: (instance: Wire) => instanceStatusDisplay(textAt("InstanceStatus")(instance)),
  createdAt: textAt("CreatedAt"),
  startedAt: textAt("StartedAt"),
  finishedAt: textAt("FinishedAt"),
  runningTimeMs: textAt("RunningTimeMs"),
  runningRound: at(null, "RunningRound"),
};

/**
 * The fields kept from a line of the log. The timestamp names three source fields, the readable
 * string first and the milliseconds last.
 */
const LOG_LINE = {
  podName: textAt("PodName"),
  node: textAt("Node"),
  message: textAt("Message"),
  timestamp: textAt("TimestampStr", "Time", "TimestampMs"),
  logId: textAt("LogId"),
};

/**
 * Derived from the client's own method, so a change in what inspect returns shows up here as a
 * type error.
 */
type Inspection = Awaited<ReturnType<PrivateVantrelClient["train"]["inspect"]>>;

/** The platform's own records are ten times as long, and their statuses are no words for people. */
export function serializeTrainInspection({ job, instanceEvents, ...seen }: Inspection) {
  // Names each job field to keep, so new fields on the job stay out of the answer until they are
  // added here.
  const { jobId, name, status, framework, command, workspaceId, projectId, logicComputeGroupId } = job;
  // The limits under pagination repeat the ones in train_inspect's input: 100 events, 20
  // instances, 10 instance ids, 100 events per instance and 100 log lines. Change both places
  // together, or the agent is told a page size that the schema refuses. Of each partial error only
  // the operation and the message are kept.
  return {
    job: {
      jobId,
      name,
      status: TRAIN_STATUS_DISPLAY[status] ?? status,
      framework,
      command,
      workspaceId,
      projectId,
      logicComputeGroupId,
      createdAt: job.createdAt,
      finishedAt: job.finishedAt,
    },
    events: seen.events.map((event) => read(EVENT, event)),
    instances: seen.instances.map((instance) => read(INSTANCE, instance)),
    instanceEvents: instanceEvents.map(({ instanceId, total, events }) => ({
      instanceId,
      total,
      events: events.map((event) => read(EVENT, event)),
    })),
    pagination: {
      eventTotal: seen.eventTotal,
      instanceTotal: seen.instanceTotal,
      logTotal: seen.logTotal,
      maxEventPageSize: 100,
      maxInstancePageSize: 20,
      maxInstanceEventIds: 10,
      maxInstanceEventPageSize: 100,
      maxLogPageSize: 100,
    },
    workdir: seen.workdir,
    logs: seen.logs.map((line) => read(LOG_LINE, line)),
    partialErrors: seen.partialErrors.map(({ operation, message }) => ({ operation, message })),
  };
}

/**
 * Job statuses are looked up exactly as they come, without a change of case: "job_running" becomes
 * "运行中", while a code missing here is shown raw.
 */
const TRAIN_STATUS_DISPLAY: Readonly<Record<string, string>> = {
  job_creating: "创建中",
  job_created: "已创建",
  job_queuing: "排队中",
  job_queue_out: "排队超时",
  job_running: "运行中",
  job_stopping: "停止中",
  job_stopped: "已停止",
  job_restarting: "重启中",
  job_succeeded: "已成功",
  job_failed: "失败",
  job_fail_reserving: "失败保留中",
  job_success_reserving: "成功保留中",
  job_create_failed: "创建失败",
  job_pre_checking: "检测中",
  job_pre_check_failed: "检测失败",
};

/**
 * The keys must be lower case, because the lookup lowers the status first. Several states are
 * listed both with and without the prefix, so "instance_running" and "running" give the same word.
 */
const INSTANCE_STATUS_DISPLAY: Readonly<Record<string, string>> = {
  unknown_status: "未知状态",
  instance_creating: "创建中",
  instance_running: "运行中",
  instance_stopping: "停止中",
  instance_stopped: "已停止",
  instance_failed: "失败",
  instance_success: "已成功",
  instance_success_reserving: "成功保留中",
  instance_fail_reserving: "失败保留中",
  pending: "排队中",
  running: "运行中",
  succeeded: "已成功",
  failed: "失败",
  unknown: "未知状态",
  deleted: "已删除",
};

function instanceStatusDisplay(status: string): string {
  // "Instance_Failed" is lowered to "instance_failed" and gives "失败". A status without an entry is
  // returned in its original spelling, not the lowered one.
  return INSTANCE_STATUS_DISPLAY[status.toLowerCase()] ?? status;
}
