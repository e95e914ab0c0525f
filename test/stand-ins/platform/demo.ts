/*
 * Fills the record store with sample work of two users, so that lists, filters by owner and failed
 * states have something to show. Each entry goes through Records.create, so it passes through its
 * states like work made by a call.
 */
import type { KindName, Records, Row } from "./records.ts";

const HOME = { workspace_id: "space-main", project_id: "project-a", logic_compute_group_id: "group-gpu" };

/** What people find who look around: work of every kind, theirs and another user's, and some that fails. */
const WORK: [kind: KindName, userId: string, fields: Row][] = [
  ["train", "user-1", { name: "分布式训练", framework: "pytorch", command: "python train.py" }],
  ["train", "user-1", { name: "fail-no-image", framework: "pytorch", command: "python train.py" }],
  ["train", "user-2", { name: "他人的训练", framework: "mpi", command: "mpirun solve" }],
  ["hpc", "user-1", { name: "流体模拟", entrypoint: "srun solve", memory_per_cpu: "4Gi" }],
  ["notebook", "user-1", { name: "数据探索", mirror_id: "image-public", server_type: "NOTEBOOK" }],
  ["notebook", "user-2", { name: "他人的 Notebook", mirror_id: "image-public", server_type: "NOTEBOOK" }],
  ["serving", "user-1", { name: "问答模型", model_id: "model-1", model_version: 1, version: 1, replicas: 1 }],
  ["model", "user-1", { model_id: "model-1", name: "问答模型", tags: ["文本"] }],
  ["ray", "user-1", { name: "超参搜索", entrypoint: "python tune.py" }],
  ["key", "user-1", { name: "本机", value: "practice-key" }],
];

export function fillForPeople(records: Records): void {
  // An entry's own fields win over HOME. The model brings its own id, which create() keeps, so the
  // serving's model_id "model-1" points to a real record.
  for (const [kind, userId, fields] of WORK) records.create(kind, { ...HOME, ...fields }, userId);
}
