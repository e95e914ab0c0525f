/** Every tool does its work on the platform, called as agents call it. */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openAgent, type Wire } from "./vantrel-agent.ts";

/**
 * Each test opens an agent of its own, so the record of used tools starts empty and the check at a
 * test's end counts that test's calls alone.
 */
let agent: Awaited<ReturnType<typeof openAgent>>;
beforeEach(async () => {
  agent = await openAgent();
});
afterEach(() => agent.end());

test("every tool of the cloud edition", async () => {
  const { get, call, signIn, unused, platform, folder } = agent;
  // This goes through `call`, not `get`, so an error answer to the sign-in wouldn't throw here.
  await signIn("cloud");
  // Runs a tool through `get`, which throws on an error answer, and picks one id out of the
  // result. A key that is absent becomes the text "undefined" and shows up only when a later call
  // uses it.
  const id = async (key: string, name: string, input: Wire) => String((await get(name, input))[key]);

  await get("vantrel_login_status");
  await get("users_get_current");
  await get("context_options");
  // The project alone is enough here; the private edition's test also names workspace and compute
  // group. `context_current` must then report the project that was just chosen.
  await get("context_build", { project_id: "project-b" });
  expect(await get("context_current")).toMatchObject({ project_id: "project-b" });
  // The specification is handed on whole to the creations below, where the private edition passes
  // only its `specId`.
  const resource_spec = await get("resource_specs_find", { purpose: "train", selection: "minimum_gpu" });
  await get("images_list");
  const image_address = "registry.invalid/public:1";
  await get("images_get_by_address", { image_address });
  await get("resources_inspect");

  // A space here, and a space with non-ASCII letters in the download's name, test that paths
  // survive both the platform and the file link.
  writeFileSync(join(folder, "run me.py"), "print(1)");
  const platform_path = await id("platform_path", "files_upload", {
    local_path: "run me.py",
    platform_directory: "/data",
  });
  await get("files_list", { platform_directory: "/data" });
  // `call` is needed because `get` returns only the parsed text and drops the link.
  const { link } = await call("files_download", {
    platform_path,
    local_path: join(folder, "結果 1.py"),
  });
  // The link is a file URL with the special characters percent-encoded, so it has to be decoded
  // before the file can be read.
  expect(readFileSync(fileURLToPath(link ?? ""), "utf8")).toBe("print(1)");

  // The skill is made from the file uploaded above, and its second version from the same path.
  // Deletion comes last in this group, as in those below, because the other calls need the id.
  const skill_id = await id("skill_id", "skills_import", {
    name: "s",
    source: { kind: "platform", platform_path },
  });
  await get("skills_list", { mine: true });
  await get("skills_inspect", { skill_id });
  await get("skills_create_version", { skill_id, platform_path });
  await get("skills_update", { skill_id, name: "t" });
  await get("skills_delete", { skill_id });

  const mcp_id = await id("mcp_id", "mcps_create", {
    kind: "managed",
    name: "m",
    image_id: "i",
    resource_spec,
  });
  await get("mcps_list", { mine: true });
  await get("mcps_inspect", { mcp_id });
  await get("mcps_sync_tools", { mcp_id });
  await get("mcps_update", { mcp_id, replicas: 2 });
  await get("mcps_control", { mcp_id, action: "stop" });
  await get("mcps_delete", { mcp_id });

  // Three levels hang on each other here: an instance needs the agent's id, and a session needs
  // the instance's. They are created from the outside in and deleted from the inside out, so that
  // no call refers to something already gone.
  const agent_id = await id("agent_id", "managed_agents_create", { name: "a", system_prompt: "p" });
  await get("managed_agents_list", { mine: true });
  await get("managed_agents_inspect", { agent_id });
  await get("managed_agents_update", { agent_id, name: "b" });
  const instance_id = await id("instance_id", "managed_agent_instances_create", {
    agent_id,
    agent_version: 1,
    name: "i",
    runtime_provider: "claude",
    resource_spec,
    wait_for: "ready",
  });
  await get("managed_agent_instances_list", { mine: true });
  await get("managed_agent_instances_inspect", { instance_id });
  await get("managed_agent_instances_update", { instance_id, name: "j" });
  const turn = await get("managed_agent_sessions_run", { instance_id, message: "hello" });
  // The platform answers a turn with the text it was sent, so "hello" coming back shows that the
  // message went all the way through.
  expect(turn).toMatchObject({ assistantText: "hello" });
  const { session } = turn as { session: Wire };
  // The session's id may stand under either key.
  const session_id = session.session_id ?? session.id;
  await get("managed_agent_sessions_list", { instance_id });
  await get("managed_agent_sessions_inspect", { instance_id, session_id });
  await get("managed_agent_sessions_cancel", { instance_id, session_id });
  await get("managed_agent_sessions_delete", { instance_id, session_id });
  await get("managed_agent_instances_control", { instance_id, action: "stop" });
  await get("managed_agent_instances_delete", { instance_id });
  await get("managed_agents_delete", { agent_id });

  // This one is registered by its URL alone. The second, `own`, is made from an image and is there
  // to give `web_agents_control` something to stop.
  const page = await id("agent_id", "web_agents_register", { name: "w", url: "https://agent.invalid" });
  await get("web_agents_list", { mine: true });
  await get("web_agents_inspect", { agent_id: page });
  await get("web_agents_update", { agent_id: page, name: "v" });
  await get("web_agents_delete", { agent_id: page });
  const own = await id("agent_id", "web_agents_create", {
    name: "w",
    image_id: "i",
    exposures: [{ port: 80 }],
    resource_spec,
  });
  await get("web_agents_control", { agent_id: own, action: "stop" });

  const notebook_id = await id("notebook_id", "notebooks_create", {
    name: "n",
    mirror_id: "image-public",
    resource_spec_price: resource_spec,
    wait_for: "running",
  });
  await get("notebooks_list", { mine: true });
  await get("notebooks_inspect", { notebook_id });
  await get("notebooks_access", { notebook_id });
  const before = platform.records.get("notebook", notebook_id);
  await get("notebooks_update", { notebook_id, name: "o" });
  // `toEqual`, not `toMatchObject`: besides the new name, the record must hold exactly the fields
  // it held before, so an update that sends a partial or emptied record fails.
  expect(platform.records.get("notebook", notebook_id)).toEqual({ ...before, name: "o" });
  await get("notebooks_control", { notebook_id, action: "stop", wait: true });
  await get("notebooks_delete", { notebook_id });

  const train = { name: "j", framework: "pytorch", command: "run", image_address, resource_spec };
  const job_id = await id("job_id", "train_create", train);
  await get("train_list", { mine: true });
  // Without `include_logs` there would be no reason to expect `logs` in the answer; the total of 2
  // shows that they were fetched along with the job.
  expect(await get("train_inspect", { job_id, include_logs: true })).toMatchObject({ logs: { total: 2 } });
  await get("train_stop", { job_id });
  await get("train_delete", { job_id });

  // The answer calls the id `ray_job_id`, but the other ray tools take it as `job_id`. Keeping it
  // in an object under the input's name lets the calls below spread it or pass it as it is.
  const ray = { job_id: await id("ray_job_id", "ray_jobs_create", { name: "r", head_node: {} }) };
  await get("ray_jobs_list", { mine: true });
  await get("ray_jobs_inspect", ray);
  await get("ray_jobs_update", { ...ray, name: "q" });
  await get("ray_jobs_control", { ...ray, action: "stop" });
  await get("ray_jobs_delete", ray);

  const cluster = { instance_count: 1, image: image_address, cpu: 1, mem_gi: 1, spec_price: resource_spec };
  // The tool wants everything inside `job`, with the cluster one level deeper.
  const hpc = { job: { job_name: "h", sbatch_script: {}, slurm_cluster_spec: cluster } };
  const hpcJob = { job_id: await id("job_id", "hpc_jobs_create", hpc) };
  await get("hpc_jobs_list", { mine: true });
  await get("hpc_jobs_inspect", hpcJob);
  await get("hpc_jobs_stop", hpcJob);
  await get("hpc_jobs_delete", hpcJob);

  // Created under `inference_serving_id`, but addressed as `serving_id` in this edition; the
  // private edition uses the long name for both.
  const serving_id = await id("inference_serving_id", "inference_servings_create", {
    name: "s",
    inference_serving_type: "CUSTOM",
    model_id: "m",
    model_version: 1,
    resource_spec,
  });
  await get("inference_servings_list", { mine: true });
  await get("inference_servings_inspect", { serving_id, include_logs: true, include_metrics: true });
  expect(await get("inference_servings_update", { serving_id, replicas: 2 })).toMatchObject({ replicas: 2 });
  await get("inference_servings_rollback", { serving_id, version: 1 });
  await get("inference_servings_control", { serving_id, action: "stop", wait: true });
  await get("inference_servings_delete", { serving_id });

  const model = { name: "m", model_source_path: "/data/m", model_types: ["text"], wait_for: "ready" };
  const model_id = await id("model_id", "models_create", model);
  await get("models_list");
  await get("models_inspect", { model_id });
  await get("models_create_version", { model_id, model_source_path: "/data/m" });
  await get("models_update", { model_id, name: "o" });
  await get("models_delete", { model_id });

  const llm = { name: "l", provider: "p", model: "m", api_key: "secret" };
  const service_id = await id("service_id", "third_party_llm_services_ensure", llm);
  await get("third_party_llm_services_list");
  await get("third_party_llm_services_inspect", { service_id });
  await get("third_party_llm_services_update", { service_id, status: "DISABLED" });
  // The key is revealed after the service was set to `DISABLED`, so revealing must work in that
  // state too.
  await get("third_party_llm_services_reveal_api_key", { service_id });
  await get("third_party_llm_services_delete", { service_id });

  // Another pair of names: `key_id` comes out, `api_key_id` goes in.
  const api_key_id = await id("key_id", "api_keys_create", { name: "k" });
  await get("api_keys_list");
  expect(await get("api_keys_reveal", { api_key_id })).toMatchObject({ value: "practice-key" });
  await get("api_keys_delete", { api_key_id });

  // `get` notices only errors that a tool reports. A refused request that a tool passes over in
  // silence is caught here.
  expect(platform.calls.filter(({ status }) => status >= 400)).toEqual([]);
  // Compares the server's own list of tools with the names called, so a tool added to the plug-in
  // without a call in this test fails here. Signing out is left over because `agent.end` does it
  // after the test.
  expect(await unused()).toEqual(["vantrel_logout"]);
});

test("every tool of the private edition", async () => {
  const { get, call, signIn, unused, platform } = agent;
  await signIn("private");

  await get("vantrel_login_status");
  await get("workspaces_list");
  await get("context_options");
  await get("context_build", {
    workspace_id: "space-main",
    project_id: "project-a",
    logic_compute_group_id: "group-gpu",
  });
  expect(await get("context_current")).toMatchObject({ project_id: "project-a" });
  const spec = await get("resource_specs_find", { purpose: "train", selection: "minimum_gpu" });
  const resource_spec_id = spec.specId;
  const { images } = (await get("images_list")) as { images: Wire[] };
  // The first image listed supplies address and type for the training job and the serving below.
  // The tool's own words are passed on unchanged, which checks that a listed `source` is accepted
  // as an `image_type`.
  const [image] = images;
  const found = { image_address: image?.address, image_type: image?.source };

  // Answers of this edition spell ids in camel case, while inputs take snake case, hence the
  // renaming here and in the creations below.
  const { apiKeyId: api_key_id } = await get("api_keys_create", { name: "k" });
  await get("api_keys_list");
  expect(await get("api_keys_reveal", { api_key_id })).toMatchObject({ api_key: "practice-key" });
  await get("api_keys_delete", { api_key_id });

  const train = { name: "fail-j", framework: "pytorch", command: "run", ...found, resource_spec_id };
  // `call` is used because the link is checked too, so the text has to be parsed by hand. An error
  // answer isn't tested for by itself.
  const created = await call("train_create", train);
  const job_id = JSON.parse(created.text).jobId;
  expect(created.link).toBe(`vantrel://training?workspaceId=space-main&id=${job_id}`);
  await get("train_list", { mine: true });
  // The job is expected to have failed, `失败`, and its two log entries must still be reported.
  expect(await get("train_inspect", { job_id, include_logs: true })).toMatchObject({
    job: { status: "失败" },
    pagination: { logTotal: 2 },
  });
  await get("train_stop", { job_id });
  await get("train_delete", { job_id });

  await get("hpc_jobs_prepare");
  const hpc = { name: "h", image: "i", entrypoint: "run", resource_spec_id, memory_per_cpu: "4Gi" };
  const hpcJob = { job_id: (await get("hpc_jobs_create", { ...hpc, wait_running: true })).jobId };
  // The source job's id is all that is given; the rest comes from that job, and the name "h"
  // becomes "h-copy".
  const copy = await get("hpc_jobs_create", { copy_from_job_id: hpcJob.job_id });
  expect(copy).toMatchObject({ name: "h-copy" });
  await get("hpc_jobs_list", { mine: true });
  // The range is exactly one interval long, 61 - 1 = 60. The serving's metrics use the same object
  // further down.
  const metrics = { start_timestamp: 1, end_timestamp: 61, interval_second: 60 };
  // An answer without `isError` can still carry errors of its parts, which `get` wouldn't notice,
  // so the list is checked for being empty.
  expect(await get("hpc_jobs_inspect", { ...hpcJob, metrics })).toMatchObject({ partialErrors: [] });
  const destination_path = "hpc.log";
  await get("hpc_jobs_logs_download", { ...hpcJob, destination_path });
  await get("hpc_jobs_stop", hpcJob);
  await get("hpc_jobs_delete", hpcJob);

  // The model is put straight into the platform's records, since the tools of this edition can
  // read models but not create them. The serving below refers to the same id and version.
  platform.records.create("model", { model_id: "model-1", name: "practice" }, "user-1");
  const model = { model_id: "model-1", version: 1 };
  await get("model_hub_list");
  await get("model_hub_inspect", model);
  await get("model_hub_deployment_plan", model);

  const { inferenceServingId: inference_serving_id } = await get("inference_servings_create", {
    name: "s",
    ...found,
    command: "serve",
    port: 8000,
    resource_spec_id,
    model_id: "model-1",
    model_version: 1,
    runtime_attributes: [{ key: "a", values: ["b"] }],
    port_configs: [{ port: 8080 }],
    wait_ready: true,
  });
  const serving = { inference_serving_id };
  // Looks at the request as the platform received it: keys must be renamed at every depth, so
  // `runtime_attributes: [{ key, values }]` arrives as `RuntimeAttributes: [{ Key, Values }]`. The
  // tool's answer alone wouldn't show this.
  expect(platform.calls.find(({ name }) => name === "inference-serving.CreateServing")?.fields).toMatchObject(
    {
      RuntimeAttributes: [{ Key: "a", Values: ["b"] }],
      PortConfigs: [{ Port: 8080 }],
    },
  );
  await get("inference_servings_list", { mine: true });
  await get("inference_servings_inspect", {
    ...serving,
    include_api_metrics: true,
    metric_time_range: metrics,
  });
  expect(await get("inference_servings_update", { ...serving, replicas: 3 })).toMatchObject({ replicas: 3 });
  // Scaling comes first so that `cancel_scale` has a change to refer to.
  await get("inference_servings_control", { ...serving, action: "scale", replicas: 2 });
  await get("inference_servings_control", { ...serving, action: "cancel_scale" });
  await get("inference_servings_rollback", { ...serving, version: 1 });
  await get("inference_servings_delete", serving);

  const notebook = { name: "n", image_id: "image-public", resource_spec_id, auto_stop_enabled: false };
  const { notebookId: notebook_id } = await get("notebooks_create", { ...notebook, wait_ready: true });
  await get("notebooks_list", { mine: true });
  await get("notebooks_inspect", { notebook_id });
  await get("notebooks_access", { notebook_id });
  await get("notebooks_control", { notebook_id, action: "stop" });
  await get("notebooks_delete", { notebook_id });

  expect(platform.calls.filter(({ status }) => status >= 400)).toEqual([]);
  // The list is asked for while still signed in to the private edition. It differs from the
  // cloud's: `workspaces_list`, for one, is called only here, yet the cloud test finds no such
  // tool unused.
  expect(await unused()).toEqual(["vantrel_logout"]);
});
