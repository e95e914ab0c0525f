/*
 * Describes a Slurm job and declares the tools that find, create, inspect, stop and delete such
 * jobs. The job's schema is loose on each of its levels, so keys it doesn't know are kept and not
 * stripped or refused, while the known ones are still checked. Creating sends that whole object;
 * the tools for an existing job need only its id.
 */
import { z } from "zod";
import { CREATE, cloudTools, DESTRUCTIVE, READ_ONLY, UPDATE } from "../definition.ts";
import {
  amount,
  cloudPage,
  cloudScope,
  count,
  flag,
  jsonObject,
  jsonObjects,
  mine,
  optional,
  requiredText,
  text,
  texts,
} from "../fields.ts";

/**
 * Fractions are allowed: 0.5 passes, 0 and negative numbers don't. The memory field `mem_gi` uses
 * the same rule.
 */
const cores = z.number().positive();

/** It goes to the platform as it is, with whatever else the agent knows. */
const hpcJob = z.looseObject({
  job_name: text,
  ...optional({ description: text, queue_id: text }),
  sbatch_script: z.looseObject(
    optional({
      number_of_nodes: count,
      number_of_tasks_per_node: count,
      number_of_tasks: count,
      cpus_per_task: count,
      memory_per_cpu: text,
      job_max_time: text,
      entrypoint: text,
      enable_hyper_threading: flag,
    }),
  ),
  slurm_cluster_spec: z.looseObject({
    instance_count: count,
    image: text,
    cpu: cores,
    mem_gi: cores,
    spec_price: jsonObject,
    ...optional({
      image_type: text,
      predef_quota_id: text,
      launcher_resources: jsonObject,
      slurmctld_resources: jsonObject,
    }),
  }),
  ...optional({ ttl_after_job_finish_seconds: amount, custom_mounts: jsonObjects }),
});

export const cloudHpcJobToolDefinitions = cloudTools("hpc_jobs", {
  hpc_jobs_list: {
    title: "查找 HPC Jobs",
    description: "按关键字、项目、状态或创建人查找 HPC Jobs。",
    annotations: READ_ONLY,
    input: {
      ...cloudPage,
      ...optional({ keyword: text, status: text, user_id: text, project_ids: texts }),
      mine,
      ...optional({ workspace_id: text }),
    },
    // `mine` goes to the service among the other options, which differs from the inference
    // servings, where `listed` turns it into a choice between two methods.
    call: ({ hpcJobs }, options) => hpcJobs.list(options),
  },
  hpc_jobs_create: {
    title: "创建 HPC Job",
    description: "用 Slurm 作业配置创建 HPC Job。",
    annotations: CREATE,
    input: { job: hpcJob, ...cloudScope },
    // The job stays nested under `job`, next to the scope fields. Its `sbatch_script` must be
    // present but may be an empty object, as every field in it is optional.
    call: ({ hpcJobs }, options) => hpcJobs.create(options),
  },
  hpc_jobs_inspect: {
    title: "检查 HPC Job",
    description: "聚合详情、事件、实例、实例事件和工作目录。",
    annotations: READ_ONLY,
    input: { job_id: requiredText },
    call: ({ hpcJobs }, { jobId }) => hpcJobs.inspect(jobId),
  },
  hpc_jobs_stop: {
    title: "停止 HPC Job",
    description: "停止 HPC Job 并返回最新详情。",
    annotations: UPDATE,
    input: { job_id: requiredText },
    call: ({ hpcJobs }, { jobId }) => hpcJobs.stop(jobId),
  },
  hpc_jobs_delete: {
    title: "删除 HPC Job",
    description: "永久删除 HPC Job。",
    annotations: DESTRUCTIVE,
    input: { job_id: requiredText },
    call: ({ hpcJobs }, { jobId }) => hpcJobs.delete(jobId),
  },
});
