import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CloudAuth } from "#vantrel-sdk/cloud/sign-in.ts";
import { CredentialStore } from "#vantrel-sdk/core/credentials.ts";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

let platform: StandInPlatform;
let folder: string;
let credentialsPath: string;

beforeEach(async () => {
  platform = await startPlatform();
  folder = mkdtempSync(join(tmpdir(), "vantrel-"));
  credentialsPath = join(folder, "config.json");
  vi.stubEnv("HOME", folder);
});

afterEach(async () => {
  vi.unstubAllEnvs();
  await platform.close();
  rmSync(folder, { recursive: true, force: true });
});

async function signedIn(backendBaseUrl: string): Promise<ToolClientProvider> {
  const provider = new ToolClientProvider({ credentialsPath });
  await provider.login({ backendBaseUrl, username: "practice", password: "practice" });
  return provider;
}

const JOB = {
  name: "first",
  framework: "pytorch",
  command: "python train.py",
  imageAddress: "registry.invalid/public:1",
};

test("a training job lives its life on the cloud edition", async () => {
  const provider = await signedIn(platform.cloudUrl);
  const { resourceSpecs, train } = await provider.getCloudClient();
  const resourceSpec = (await resourceSpecs.find("train", { selection: "minimum_gpu" })) as Record<
    string,
    unknown
  >;
  expect(resourceSpec).toMatchObject({ quota_id: "quota-gpu", gpu_type: "P100X" });

  const job = await train.create({ ...JOB, resourceSpec, envs: { SEED: "1" }, waitFor: "running" });
  expect(job).toMatchObject({ status: "job_running", workspace_id: "space-main", project_id: "project-a" });
  const jobId = String(job.job_id);
  const seen = await train.inspect(jobId, { includeLogs: true });
  expect(seen).toMatchObject({ workdir: "/data/work", partialErrors: [], logs: { total: 2 } });
  expect(await train.stop(jobId)).toMatchObject({ status: "job_stopped" });
  await train.delete(jobId);
  await expect(train.get(jobId)).rejects.toMatchObject({ code: "API_ERROR", statusCode: 404 });
});

test("a training job lives its life on the private edition", async () => {
  const provider = await signedIn(platform.privateUrl);
  const { contextService, resourceSpecs, train } = await provider.getPrivateClient();
  await expect(contextService.build({ workspaceId: "space-main" })).rejects.toMatchObject({
    code: "CONTEXT_SELECTION_REQUIRED",
    details: { field: "projectId", candidates: [{ id: "project-a" }, { id: "project-b" }] },
  });
  await contextService.build({
    workspaceId: "space-main",
    projectId: "project-b",
    logicComputeGroupId: "group-gpu",
  });
  const resourceSpec = await resourceSpecs.getMinimum({ purpose: "train", requireGpu: true });
  const job = await (await train.create({ ...JOB, resourceSpec })).waitReady();
  expect(JSON.parse(JSON.stringify(job))).toMatchObject({
    name: "first",
    projectId: "project-b",
    status: "job_running",
  });
  const seen = await job.inspect({ includeInstanceEvents: true, includeLogs: true });
  expect(seen).toMatchObject({ instanceTotal: 2, logTotal: 2, workdir: "/data/work", partialErrors: [] });
  expect(seen.instanceEvents).toHaveLength(2);
  expect((await job.stop()).status).toBe("job_stopped");

  // Each call has a client of its own, and works where the user left off without asking again whose token this is.
  await provider.getPrivateClient();
  platform.calls.length = 0;
  const next = await provider.getPrivateClient();
  expect((await next.train.list()).total).toBe(1);
  expect(platform.calls.map(({ name }) => name)).toEqual(["train.ListJobs"]);
});

test.each(["cloud", "private"] as const)(
  "ten calls that meet a refused token on the %s edition renew it once",
  async (edition) => {
    const provider = await signedIn(platform[`${edition}Url`]);
    const client = await provider.getClient();
    platform.accounts.revokeAccess();
    const users = Array.from({ length: 10 }, () =>
      client.edition === "cloud"
        ? client.users.getCurrent({ refresh: true })
        : client.contextService.currentUserId(),
    );
    expect(await Promise.all(users)).toHaveLength(10);
    const refreshes = platform.calls.filter(({ path }) => path.endsWith("/auth/refresh"));
    expect(refreshes.map(({ status }) => status)).toEqual([200]);
    await (await provider.getClient()).contextService.options();
  },
);

test("a job whose answer is lost is created once, and the caller hears that nobody knows", async () => {
  const cloud = await (await signedIn(platform.cloudUrl)).getCloudClient();
  platform.failNext("trainJobApiCreate", { drop: "after" });
  await expect(cloud.train.create({ ...JOB, resourceSpec: {} })).rejects.toMatchObject({
    code: "API_ERROR",
    details: { outcome_unknown: true },
  });
  const elsewhere = await (await signedIn(platform.privateUrl)).getPrivateClient();
  platform.failNext("train.CreateJob", { cutAfter: 10 });
  const scope = { workspaceId: "space-main", projectId: "project-a", logicComputeGroupId: "group-gpu" };
  await expect(elsewhere.train.create({ ...JOB, ...scope, resourceSpec: "quota-gpu" })).rejects.toMatchObject(
    {
      code: "API_ERROR",
      details: { outcome_unknown: true },
    },
  );
  expect(platform.records.all("train")).toHaveLength(2);
});

test("a user look-up that fails once sends no job elsewhere and no call to another tenant", async () => {
  const first = await (await signedIn(platform.cloudUrl)).getCloudClient();
  await first.contextService.build({ projectId: "project-b" });
  const contextPath = join(folder, "cloud-context.json");
  const saved = readFileSync(contextPath, "utf8");

  // Another program has signed the same user in anew: nobody here knows whose token this is.
  const anew = { backendBaseUrl: platform.cloudUrl, username: "practice", password: "practice" };
  await new CredentialStore(credentialsPath).save(await CloudAuth.loginWithPassword(anew));
  platform.failNext("usersGetCurrent", { status: 503, body: "{}" });
  platform.calls.length = 0;
  const provider = new ToolClientProvider({ credentialsPath });
  const uncertain = await provider.getCloudClient();
  await expect(uncertain.train.create({ ...JOB, resourceSpec: {} })).rejects.toMatchObject({
    statusCode: 503,
  });
  await expect(uncertain.train.get("job-1")).rejects.toMatchObject({ statusCode: 503 });
  await expect(uncertain.contextService.build()).rejects.toMatchObject({ statusCode: 503 });
  expect(platform.calls.map(({ name }) => name)).toEqual(["usersGetCurrent"]);
  expect(readFileSync(contextPath, "utf8")).toBe(saved);
  expect((await provider.getCloudClient()).context.projectId).toBe("project-b");
});
