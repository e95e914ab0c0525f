import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { CloudVantrelClient } from "#vantrel-sdk/cloud/client.ts";
import { LocalPathPolicy } from "#vantrel-sdk/core/local-path-policy.ts";
import { ALL_CLOUD_OPERATIONS } from "#vantrel-sdk/operations/cloud.ts";
import { PRIVATE_V2_SERVICE_OPERATIONS } from "#vantrel-sdk/operations/private.ts";
import type { PrivateVantrelClient } from "#vantrel-sdk/private/client.ts";
import type { StandInPlatform } from "../stand-ins/platform.ts";
import { type Practice, practise } from "./signed-in.ts";

/**
 * These four are filled in before the tests run, so nothing at module level may read them.
 */
let practice: Practice;
let platform: StandInPlatform;
let folder: string;
let policy: LocalPathPolicy;

beforeAll(async () => {
  practice = await practise();
  ({ platform, folder } = practice);
  // The sessions read and write local files through this policy, so the files they use have to lie
  // under this folder.
  policy = new LocalPathPolicy([folder]);
});

// The promise is returned so that the runner waits until the home variable is restored, the
// platform closed and the folder removed.
afterAll(() => practice.end());

/**
 * The private session provokes this status on purpose, by sending an update with a version that
 * has been overtaken.
 */
const VERSION_CONFLICT = 409;

/** What the platform heard; it refused nothing but the one change that came too late. */
function heard(edition: "cloud" | "private"): Set<string> {
  // Both editions record into the same list, so without this filter a call of one test could count
  // for the other.
  const calls = platform.calls.filter((call) => call.edition === edition);
  // Comparing a list with an empty one prints the refused calls on failure. It also means that the
  // rejections which the sessions expect must not show up here as a status of 400 or more, apart
  // from the conflict.
  expect(calls.filter(({ status }) => status >= 400 && status !== VERSION_CONFLICT)).toEqual([]);
  // How often or in which order an operation was called does not matter, only that it was called.
  return new Set(calls.map(({ name }) => name));
}

test("every operation of the cloud edition is understood", async () => {
  const client = await (await practice.signIn("cloud")).getCloudClient();
  // The session has to be finished before the calls are read, since the names are collected once
  // from what is recorded by then.
  const inspections = await useCloud(client);
  // Partial errors are an object in this edition and an array in the private one. Taking the
  // values puts the errors themselves into the failure message.
  for (const found of inspections) expect(Object.values(found.partialErrors)).toEqual([]);
  const names = heard("cloud");
  // The other two exchanges of a sign-in have tests of their own.
  for (const name of ["", "authProxyToken", "authProxyDeviceCode", "authProxyRefresh"]) names.add(name);
  // The check goes one way: a listed operation that was not heard fails, while a heard name that
  // is not in the list passes.
  expect(Object.keys(ALL_CLOUD_OPERATIONS).filter((name) => !names.has(name))).toEqual([]);
});

test("every action of the private edition is understood", async () => {
  const client = await (await practice.signIn("private")).getPrivateClient();
  const inspections = await usePrivate(client);
  for (const found of inspections) expect(found.partialErrors).toEqual([]);
  const names = heard("private");
  // The platform has to record private calls under the same "service.action" form, or nothing
  // would match.
  const unheard = PRIVATE_V2_SERVICE_OPERATIONS.map(({ service, action }) => `${service}.${action}`).filter(
    (name) => !names.has(name),
  );
  expect(unheard).toEqual([]);
});

/**
 * Walks through the cloud services one after another, each step using ids from the steps before
 * it. Inspections are taken while the resource still exists and are returned, so that the caller
 * can check them for partial errors.
 */
async function useCloud(client: CloudVantrelClient): Promise<{ partialErrors: object }[]> {
  const { apiKeys, files, images, hpcJobs, inferenceServings, managedAgents, managedAgentInstances } = client;
  const { managedAgentSessions, mcps, models, notebooks, rayJobs, resources, skills, webAgents } = client;
  // Looked up once and handed to most of the resources created below, so a failure here stops the
  // whole session.
  const resourceSpec = (await client.resourceSpecs.find("train", { selection: "minimum" })) as Record<
    string,
    unknown
  >;

  const key = await apiKeys.create({ name: "first" });
  expect(await apiKeys.reveal(String(key.key_id))).toMatchObject({ value: "practice-key" });
  await apiKeys.delete(String(key.key_id));

  const source = join(folder, "notes.txt");
  // The text is exactly twelve ASCII characters, which is the size the listing has to report. The
  // skill import further down reads this same file.
  writeFileSync(source, "twelve bytes");
  // Later paths are relative to this directory: uploading into "notes" keeps the file's own name
  // and gives "/data/notes/notes.txt".
  const home = files.fromDirectory("/data/");
  expect(await home.upload(source, policy, "notes")).toBe("/data/notes/notes.txt");
  expect(await home.list("notes")).toEqual([{ name: "notes.txt", is_dir: false, size: 12 }]);
  const copy = await home.download("notes/notes.txt", join(folder, "copy.txt"), policy);
  expect(readFileSync(copy, "utf8")).toBe("twelve bytes");
  const storages = await files.listWorkspaceStorageDirectories([{ id: "space-main" }]);
  expect(storages["space-main"]?.storages).toMatchObject([{ storageType: "gpfs", clusterId: "cluster-1" }]);

  const [image] = (await images.list("public")).images;
  expect(await images.getByAddress(String(image?.address))).toEqual(image);

  const hpc = await hpcJobs.create({
    job: { name: "hpc", slurm_cluster_spec: { spec_price: resourceSpec } },
  });
  // Counted before the delete below, while the job is still there.
  expect((await hpcJobs.list({ mine: true })).total).toBe(1);
  const hpcFound = await hpcJobs.inspect(String(hpc.job_id));
  await hpcJobs.stop(String(hpc.job_id));
  await hpcJobs.delete(String(hpc.job_id));

  const train = { name: "job", framework: "pytorch", command: "run", imageAddress: "image", resourceSpec };
  const job = String((await client.train.create(train)).job_id);
  const trainFound = await client.train.inspect(job, { includeLogs: true });
  expect((await client.train.listMine()).total).toBe(1);
  await client.train.stop(job);
  await client.train.delete(job);

  const serving = await inferenceServings.create({
    name: "model",
    resourceSpec,
    replicas: 1,
    waitFor: "running",
  });
  const servingId = String(serving.inference_serving_id);
  const servingFound = await inferenceServings.inspect(servingId, {
    includeLogs: true,
    includeMetrics: true,
  });
  // Only the replicas are sent, so the name in the answer shows that an update keeps what it does
  // not mention.
  expect(await inferenceServings.update(servingId, { replicas: 2 })).toMatchObject({
    replicas: 2,
    name: "model",
  });
  await inferenceServings.rollback(servingId, 1);
  await inferenceServings.control(servingId, "stop", { wait: true });
  await inferenceServings.control(servingId, "start", { wait: true });
  await inferenceServings.listMine();
  await inferenceServings.delete(servingId);

  const agent = String((await managedAgents.create({ name: "agent", mcps: ["mcp-1"] })).agent_id);
  const agentFound = await managedAgents.inspect(agent, { version: 1 });
  // The tools were given as plain ids at creation and come back as objects. Renaming the agent
  // must not lose them.
  expect(await managedAgents.update(agent, { name: "renamed" })).toMatchObject({
    mcps: [{ mcp_id: "mcp-1" }],
  });
  await managedAgents.list();
  const instance = await managedAgentInstances.create({
    agentId: agent,
    resourceSpec,
    platformLlmServiceIds: ["serving-1"],
    waitFor: "ready",
  });
  const instanceId = String(instance.instance_id);
  const instanceFound = await managedAgentInstances.inspect(instanceId, { includeToolCatalog: true });
  // The limit cuts the returned events down to one, yet the assistant's text must still be
  // complete.
  const turn = await managedAgentSessions.run({ instanceId, message: "hello", eventLimit: 1 });
  expect(turn).toMatchObject({ assistantText: "hello", terminalStatus: "idle" });
  expect(turn.events).toHaveLength(1);
  // Changing the environment is refused unless the instance is stopped or has failed. The rename
  // that follows passes in the same state and has to keep the linked service.
  await expect(managedAgentInstances.update(instanceId, { envs: [] })).rejects.toThrow("仅 STOPPED/FAILED");
  expect(await managedAgentInstances.update(instanceId, { name: "renamed" })).toMatchObject({
    platform_llm_services: [{ inference_serving_id: "serving-1" }],
  });
  await managedAgentInstances.stop(instanceId);
  await managedAgentInstances.start(instanceId);
  await managedAgentInstances.list();
  await managedAgentInstances.delete(instanceId);
  // The agent goes last, because the instance was created from it.
  await managedAgents.delete(agent);

  const remote = {
    kind: "remote",
    name: "remote",
    url: "https://mcp.invalid",
    headers: { Key: "secret" },
  } as const;
  const mcp = await mcps.create(remote);
  expect(mcp).toMatchObject({ custom_info: { headers: { Key: "***" } } });
  // Header values are read back as "***". Sending that mask back must be rejected, naming the
  // header, so that it cannot replace the real value.
  await expect(mcps.update(String(mcp.mcp_id), { headers: { Key: "***" } })).rejects.toThrow("Key");
  await mcps.update(String(mcp.mcp_id), { name: "renamed" });
  const ownMcp = await mcps.create({ kind: "managed", name: "own", resourceSpec }, { waitReady: true });
  const mcpFound = await mcps.inspect(String(ownMcp.mcp_id));
  await mcps.update(String(ownMcp.mcp_id), { replicas: 2 });
  await mcps.control(String(ownMcp.mcp_id), "stop");
  expect((await mcps.syncTools(String(mcp.mcp_id))).toolCount).toBe(1);
  await mcps.countToolsMine();
  // The remote server and the managed one both still exist at this point; the delete below would
  // make it one.
  expect(await mcps.list()).toHaveLength(2);
  await mcps.delete(String(mcp.mcp_id));

  const model = String((await models.create({ name: "model", waitFor: "ready" })).model_id);
  const modelFound = await models.inspect(model);
  await models.createVersion(model, { modelSourcePath: "/data/model" });
  await models.update(model, { description: "new" });
  expect((await models.list()).items).toMatchObject([{ model_id: model, project_name: "A 项目" }]);
  expect(await models.list({ source: "plaza" })).toMatchObject({ total: 1 });
  await models.delete(model);

  const notebook = await notebooks.create({
    name: "notebook",
    resource_spec_price: resourceSpec,
    mirror_id: "image-public",
    custom_mounts: [{ mount_path: "/data" }],
    agent_mcp_ids: ["mcp-1"],
    auto_stop: true,
    stop_hour: 2,
    waitFor: "running",
  });
  const notebookId = String(notebook.notebook_id);
  const notebookFound = await notebooks.inspect(notebookId);
  const before = platform.records.get("notebook", notebookId);
  await notebooks.update(notebookId, { name: "renamed" });
  // Looks at the platform's record instead of the client's answer: apart from the name, each field
  // must be as it was, including mounts and the automatic stop.
  expect(platform.records.get("notebook", notebookId)).toEqual({ ...before, name: "renamed" });
  await notebooks.access(notebookId);
  await notebooks.control(notebookId, "stop", { wait: true });
  expect((await notebooks.list({ mine: true })).total).toBe(1);
  await notebooks.delete(notebookId);

  const ray = String((await rayJobs.create({ name: "ray", headNode: {}, waitFor: "running" })).ray_job_id);
  const rayFound = await rayJobs.inspect(ray, { includeLogs: true });
  await rayJobs.update(ray, { description: "new" });
  await rayJobs.control(ray, "stop", { wait: true });
  await rayJobs.control(ray, "start");
  await rayJobs.listMine();
  await rayJobs.delete(ray);

  expect(await resources.inspect()).toMatchObject({
    topConsumersAvailable: true,
    resources: [{ name: "gpu" }],
  });

  const imported = { name: "My Skill_v2", source: { kind: "local", localPath: source } } as const;
  // The display name "My Skill_v2" becomes "my-skill-v2": lower case, with the space and the
  // underscore turned into hyphens.
  const skill = String((await skills.import(imported, policy)).skill_id);
  // Four bytes are allowed, so the preview ends after "# SK" and is marked as truncated.
  const skillFound = await skills.inspect(skill, { filePath: "SKILL.md", maxFileBytes: 4 });
  expect(skillFound).toMatchObject({
    detail: { name_en: "my-skill-v2" },
    file: { truncated: true, preview: "# SK" },
  });
  // Has to run before the skill is deleted, since it is the existing name that causes the refusal.
  await expect(skills.import(imported, policy)).rejects.toThrow("Skill 名称已存在：My Skill_v2");
  await skills.createVersionFromPlatform(skill, { platformPath: "/data/skill" });
  await skills.update(skill, { description: "new" });
  await skills.listMine();
  await skills.delete(skill);

  const llms = client.thirdPartyLlmServices;
  const connection = {
    name: "llm",
    userInputUrl: "https://llm.invalid",
    apiKey: "key",
    headers: { Key: "secret" },
  };
  const llm = String((await llms.ensure(connection)).service_id);
  // A second call for the same connection must find the existing service and change its model, not
  // create another; the equal id proves it.
  expect(await llms.ensure({ ...connection, model: "large" })).toMatchObject({
    service_id: llm,
    model: "large",
  });
  await expect(llms.ensure({ ...connection, userInputUrl: "unreachable" })).rejects.toThrow("无法连接");
  expect((await llms.inspect(llm)).detail).toMatchObject({ headers: { Key: "***" } });
  expect(await llms.revealApiKey(llm)).toEqual({ api_key: "key" });
  await llms.delete(llm);

  const registered = await webAgents.register({ name: "page", url: "https://agent.invalid" });
  expect(await webAgents.inspect(String(registered.agent_id))).toMatchObject({
    access_url: "https://agent.invalid",
  });
  // This agent was only registered by its address, so it cannot be stopped. The one created next
  // can.
  await expect(webAgents.control(String(registered.agent_id), "stop")).rejects.toThrow("是外部登记服务");
  const own = String((await webAgents.create({ name: "own", resourceSpec, waitFor: "ready" })).agent_id);
  const agentPage = await webAgents.inspect(own);
  await webAgents.update(own, { description: "new" });
  await webAgents.control(own, "stop");
  await webAgents.listMine();
  await webAgents.delete(own);
  await client.contextService.options();
  return [
    hpcFound,
    trainFound,
    servingFound,
    agentFound,
    instanceFound,
    mcpFound,
    modelFound,
    notebookFound,
    rayFound,
    skillFound,
    agentPage,
  ];
}

/**
 * Does the same for the private edition. Here a create call often returns an object with methods
 * of its own, so the session uses both those and the methods of the services that take an id.
 */
async function usePrivate(client: PrivateVantrelClient): Promise<{ partialErrors: object[] }[]> {
  const { apiKeys, contextService, hpcJobs, images, inferenceServings, modelHub, notebooks, train } = client;
  expect((await contextService.listSelectableWorkspaces()).workspaces).toHaveLength(3);
  const scope = { workspaceId: "space-main", projectId: "project-a", logicComputeGroupId: "group-gpu" };
  await contextService.build(scope);

  const { apiKeyId } = await apiKeys.create({ name: "first" });
  // The whole answer is searched as text, so the key would be noticed in any field, however deeply
  // nested.
  expect(JSON.stringify(await apiKeys.list())).not.toContain("practice-key");
  expect(await apiKeys.reveal(apiKeyId)).toMatchObject({ apiKey: "practice-key" });
  await apiKeys.delete(apiKeyId);

  const ranked = await images.list({ supportBrandList: ["NVIDIA"] });
  expect(ranked.brandAffinities).toEqual(["matched", "universal", "unlabeled"]);

  const spec = await client.resourceSpecs.getMinimum({ purpose: "hpc" });
  await hpcJobs.prepare();
  const job = await hpcJobs.create({
    name: "sum",
    image: "image",
    entrypoint: "run",
    memoryPerCpu: "4Gi",
    resourceSpec: spec,
    retentionAfterFinish: { value: 2, unit: "day" },
  });
  const copied = await hpcJobs.copy({ copyFromJobId: job.jobId });
  // The copy takes over the settings under a new name. Two days of retention become 2 × 86,400 =
  // 172,800 seconds.
  expect(copied).toMatchObject({ name: "sum-copy", memoryPerCpu: "4Gi", ttlAfterJobFinishSeconds: 172_800 });
  // From 1 to 61 is exactly one interval of 60.
  const timeRange = { startTimestamp: 1, endTimestamp: 61, intervalSecond: 60 };
  const more = { includeInstanceEvents: true, includeLogs: true, includeNodeLogs: true };
  const hpcFound = await job.inspect({ ...more, metrics: { timeRange } });
  expect(hpcFound).toMatchObject({
    workingDirectory: "/data/work",
    logs: [{}, {}],
    metrics: { groups: [{}] },
  });
  await hpcJobs.getResourceMetricsBatch({ jobIds: [job.jobId], timeRange });
  const log = await hpcJobs.downloadLogs(job.jobId, join(folder, "hpc.log"), policy);
  // One line for each of the job's two instances, in order of their number.
  expect(readFileSync(log.path, "utf8")).toBe(`${job.jobId}-0 is at work\n${job.jobId}-1 is at work\n`);
  // A job that has not been stopped cannot be deleted; after the stop below, the same call
  // succeeds.
  await expect(job.delete()).rejects.toThrow("不允许删除");
  await job.stop();
  await job.delete();
  // The original is gone and its copy remains, hence one.
  expect((await hpcJobs.listMine()).total).toBe(1);

  const trainJob = await train.create({
    name: "job",
    framework: "pytorch",
    command: "run",
    imageAddress: "image",
    resourceSpec: "quota-gpu",
  });
  const trainFound = await trainJob.inspect({ includeLogs: true });
  await trainJob.stop();
  await trainJob.delete();
  await train.listMine();

  const serving = await inferenceServings.create({
    name: "model",
    modelId: "model-1",
    modelVersion: 1,
    imageAddress: "image",
    imageType: "SOURCE_PUBLIC",
    command: "serve",
    port: 8000,
    resourceSpec: "quota-gpu",
    isPublicpathReadonly: true,
    runtimeAttributes: [{ Key: "a", Values: ["b"] }],
  });
  const id = serving.inferenceServingId;
  await serving.waitReady();
  const before = platform.records.get("serving", id);
  await inferenceServings.update(id, { replicas: 3 });
  const after = platform.records.get("serving", id);
  // The field is passed as the message too, so a failure says which one the update has changed.
  for (const field of ["name", "model_id", "model_version", "command", "port", "resource_spec_price"])
    expect(after?.[field], field).toEqual(before?.[field]);
  // The attribute is sent with "Key" and stored with "key", and both settings must survive an
  // update that only names the replicas.
  expect(after).toMatchObject({
    replicas: 3,
    is_publicpath_readonly: true,
    runtime_attributes: [{ key: "a" }],
  });
  // The update above has already moved the serving past version 1, so this one comes too late and
  // must not be applied.
  await expect(inferenceServings.update(id, { replicas: 4, version: 1 })).rejects.toMatchObject({
    apiCode: "VersionConflict",
  });
  await serving.scale(2);
  await serving.cancelScale();
  await serving.rollback(1);
  await serving.stop();
  await serving.start();
  const figures = { includeLogs: true, includeResourceMetrics: true, includeApiMetrics: true };
  const servingFound = await serving.inspect(figures);
  const metricTypes = ["QPS"];
  await inferenceServings.getResourceMetricsBatch({ inferenceServingIds: [id] });
  await inferenceServings.getApiMetricsBatch({ inferenceServingIds: [id], metricTypes, timeRange });
  await inferenceServings.getTerms(id);
  await inferenceServings.getWorkspaceConfig();
  await inferenceServings.listCreatorProjects();
  await inferenceServings.getLastSuccessfulConfig({ modelId: "model-1", version: 1 });
  await inferenceServings.validateCustomDomain("free.invalid");
  await inferenceServings.create({
    name: "serverless",
    modelId: "model-1",
    modelVersion: 1,
    inferenceServingType: "SERVERLESS",
    resourceSpec: "quota-gpu",
  });
  // The first serving still exists, so a total of one shows that the keyword narrows the list.
  expect((await inferenceServings.listMine({ keyword: "serverless" })).total).toBe(1);
  await serving.delete();

  // Written straight into the platform's records, because this session creates no model through
  // the client and the hub needs one to list.
  platform.records.create("model", { model_id: "model-1", name: "practice" }, "user-1");
  const modelVersion = { modelId: "model-1", version: 1 };
  const [repository] = (await modelHub.list()).repositories;
  const modelFound = await repository?.inspect();
  expect(await modelHub.getDeploymentPlan(modelVersion)).toMatchObject({
    recommendedConfig: { logicComputeGroupId: "group-gpu", minNodeCount: 1, quantize: false },
  });
  await modelHub.listProjects();
  await modelHub.searchTags();
  await modelHub.getVllmCompatibilityData(modelVersion);
  await modelHub.hasPendingServing(modelVersion);
  expect(await modelHub.getPublishPrefill(modelVersion)).toMatchObject({ modelInfo: { name: "练习模型" } });
  await modelHub.listCreators();

  const resourceSpec = await client.resourceSpecs.getMinimum({ purpose: "notebook" });
  const notebook = await notebooks.create({
    name: "notebook",
    imageId: "image-public",
    resourceSpec,
    autoStop: { enabled: true, afterMinutes: 90.7 },
  });
  await notebook.waitReady();
  // 90.7 minutes are stored as 1 hour and 30 minutes: the fraction is dropped, not rounded up to
  // 31.
  expect(platform.records.get("notebook", notebook.notebookId)).toMatchObject({
    shared_memory_size: 16,
    stop_hour: 1,
    stop_minute: 30,
  });
  expect(await notebook.getAccessUrls()).toMatchObject({ available: true, vscodeUrl: null });
  const notebookFound = await notebook.inspect();
  expect(notebookFound.events).toHaveLength(2);
  await notebook.stop();
  await notebook.start();
  expect((await notebooks.listMine()).notebooks).toHaveLength(1);
  await notebook.delete();
  // If the hub listed no repository there is no inspection. The substitute carries one error, so
  // the caller's check fails instead of passing over the gap.
  return [hpcFound, trainFound, servingFound, modelFound ?? { partialErrors: [{}] }, notebookFound];
}
