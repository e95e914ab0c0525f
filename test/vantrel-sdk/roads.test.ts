/*
 * Follows whole tasks through the client on both editions of a practice platform: creating,
 * watching and stopping jobs, renewing tokens, choosing a context and discovering actions. Each
 * test gets a new platform and folder, so counts of jobs and calls start from nothing. Many tests
 * first sign in or choose a context, then empty the platform's list of calls or arrange a failure,
 * and finally compare what the caller heard with what the platform recorded. That order matters,
 * since signing in makes calls too.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { CloudAuth } from "#vantrel-sdk/cloud/sign-in.ts";
import { CredentialStore } from "#vantrel-sdk/core/credentials.ts";
import { loadPrivateDiscovery } from "#vantrel-sdk/private/discovery.ts";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import type { StandInPlatform } from "../stand-ins/platform.ts";
import { type Practice, practise } from "./signed-in.ts";

let practice: Practice;
let platform: StandInPlatform;

beforeEach(async () => {
  practice = await practise();
  platform = practice.platform;
});

afterEach(() => practice.end());

/**
 * Has no resource specification, because that differs between the editions and the tests; they
 * spread this and add their own.
 */
const JOB = {
  name: "first",
  framework: "pytorch",
  command: "python train.py",
  imageAddress: "registry.invalid/public:1",
};

test("a training job lives its life on the cloud edition", async () => {
  const provider = await practice.signIn("cloud");
  const { resourceSpecs, train } = await provider.getCloudClient();
  const resourceSpec = (await resourceSpecs.find("train", { selection: "minimum_gpu" })) as Record<
    string,
    unknown
  >;
  expect(resourceSpec).toMatchObject({ quota_id: "quota-gpu", gpu_type: "P100X" });

  // Workspace and project are not passed, so the ones in the result come from the client's
  // context. With `waitFor` the call returns once the job runs, which is why the status can be
  // checked at once.
  const job = await train.create({ ...JOB, resourceSpec, envs: { SEED: "1" }, waitFor: "running" });
  expect(job).toMatchObject({ status: "job_running", workspace_id: "space-main", project_id: "project-a" });
  const jobId = String(job.job_id);
  const seen = await train.inspect(jobId, { includeLogs: true });
  // An empty `partialErrors` matters here: the parts of an inspection can fail one by one without
  // an exception.
  expect(seen).toMatchObject({ workdir: "/data/work", partialErrors: [], logs: { total: 2 } });
  expect(await train.stop(jobId)).toMatchObject({ status: "job_stopped" });
  await train.delete(jobId);
  await expect(train.get(jobId)).rejects.toMatchObject({ code: "API_ERROR", statusCode: 404 });
});

test("a training job lives its life on the private edition", async () => {
  const provider = await practice.signIn("private");
  const { contextService, resourceSpecs, train } = await provider.getPrivateClient();
  // Two projects are possible, and the client does not pick one. The error carries the candidates,
  // so the caller can choose and ask again, as the next call does.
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
  // On this edition a creation returns an object with methods, and waiting is a step of its own.
  const job = await (await train.create({ ...JOB, resourceSpec })).waitReady();
  // The round trip through JSON leaves the plain data, which is what a caller would pass on.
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
  // Emptied after one client has already been built, so the list holds what a further client and
  // its single listing cost.
  platform.calls.length = 0;
  const next = await provider.getPrivateClient();
  expect((await next.train.list()).total).toBe(1);
  expect(platform.calls.map(({ name }) => name)).toEqual(["train.ListJobs"]);
});

test.each(["cloud", "private"] as const)(
  "ten calls that meet a refused token on the %s edition renew it once",
  async (edition) => {
    const provider = await practice.signIn(edition);
    const client = await provider.getClient();
    // From here on the access token is refused, while the one for renewal still works.
    platform.accounts.revokeAccess();
    // Started together, without awaiting one before the next, so that all ten are under way with
    // the same old token. `refresh` makes the cloud edition ask the platform.
    const users = Array.from({ length: 10 }, () =>
      client.edition === "cloud"
        ? client.users.getCurrent({ refresh: true })
        : client.contextService.currentUserId(),
    );
    expect(await Promise.all(users)).toHaveLength(10);
    const refreshes = platform.calls.filter(({ path }) => path.endsWith("/auth/refresh"));
    // One entry and not ten: the calls share a single renewal. A second one would appear here
    // whether it succeeded or failed.
    expect(refreshes.map(({ status }) => status)).toEqual([200]);
    // A client fetched afterwards must work with the renewed token as well.
    await (await provider.getClient()).contextService.options();
  },
);

test("a job whose answer is lost is created once, and the caller hears that nobody knows", async () => {
  const cloud = await (await practice.signIn("cloud")).getCloudClient();
  // The platform carries out the creation and then drops the connection, so the client cannot tell
  // whether the job exists. Trying again could create, and charge for, a second one.
  platform.failNext("trainJobApiCreate", { drop: "after" });
  await expect(cloud.train.create({ ...JOB, resourceSpec: {} })).rejects.toMatchObject({
    code: "API_ERROR",
    details: { outcome_unknown: true },
  });
  const elsewhere = await (await practice.signIn("private")).getPrivateClient();
  // The same uncertainty by another road: the answer begins, but breaks off after 10.
  platform.failNext("train.CreateJob", { cutAfter: 10 });
  const scope = { workspaceId: "space-main", projectId: "project-a", logicComputeGroupId: "group-gpu" };
  await expect(elsewhere.train.create({ ...JOB, ...scope, resourceSpec: "quota-gpu" })).rejects.toMatchObject(
    {
      code: "API_ERROR",
      details: { outcome_unknown: true },
    },
  );
  // One job from each edition. A silent second attempt would have made it three.
  expect(platform.records.all("train")).toHaveLength(2);
});

test("what fails after a creation names the job that exists", async () => {
  const cloud = await (await practice.signIn("cloud")).getCloudClient();
  const failing = { ...JOB, name: "fail-soon", resourceSpec: {}, waitFor: "running" } as const;
  // `allSettled` turns the rejection into a value, so the job can be looked up before the error is
  // compared with it.
  const [failure] = await Promise.allSettled([cloud.train.create(failing)]);
  const [job] = platform.records.all("train");
  expect(failure).toMatchObject({
    reason: { message: expect.stringContaining("训练任务未能就绪"), details: { created_id: job?.job_id } },
  });
  const elsewhere = await (await practice.signIn("private")).getPrivateClient();
  // Keeps a new job in its first state for far longer than the 1 ms that the wait below allows.
  platform.records.stateMs = 60_000;
  // Put straight into the platform's records, because this part is about waiting and not about
  // creating.
  const id = String(platform.records.create("train", { name: "slow" }, "user-1").job_id);
  await expect(elsewhere.train.waitReady(id, { timeoutMs: 1, intervalMs: 1 })).rejects.toMatchObject({
    code: "WAIT_TIMEOUT",
    details: { jobId: id },
  });
});

test("a user look-up that fails once sends no job elsewhere and no call to another tenant", async () => {
  const first = await (await practice.signIn("cloud")).getCloudClient();
  // Saves a choice other than project-a, which the client takes by itself, so that losing the
  // choice would be visible at the end.
  await first.contextService.build({ projectId: "project-b" });
  const contextPath = join(practice.folder, "cloud", "cloud-context.json");
  const saved = readFileSync(contextPath, "utf8");

  // Another program has signed the same user in anew: nobody here knows whose token this is.
  const credentialsPath = practice.credentialsPath("cloud");
  const anew = { backendBaseUrl: platform.cloudUrl, username: "practice", password: "practice" };
  await new CredentialStore(credentialsPath).save(await CloudAuth.loginWithPassword(anew));
  platform.failNext("usersGetCurrent", { status: 503, body: "{}" });
  // Emptied after the new sign-in, so the count below starts with the provider that doesn't know
  // its user.
  platform.calls.length = 0;
  const provider = new ToolClientProvider({ credentialsPath });
  // The look-up fails here, but the client is still handed out; it is the calls that need the user
  // that are refused.
  const uncertain = await provider.getCloudClient();
  await expect(uncertain.train.create({ ...JOB, resourceSpec: {} })).rejects.toMatchObject({
    statusCode: 503,
  });
  await expect(uncertain.train.get("job-1")).rejects.toMatchObject({ statusCode: 503 });
  await expect(uncertain.contextService.build()).rejects.toMatchObject({ statusCode: 503 });
  // One look-up for the client and the three refused calls together: the failure is remembered,
  // and neither the creation nor the query was sent.
  expect(platform.calls.map(({ name }) => name)).toEqual(["usersGetCurrent"]);
  // A failed look-up is no proof of another user, so the saved choice stays untouched.
  expect(readFileSync(contextPath, "utf8")).toBe(saved);
  // The arranged failure is used up. A new client asks again, recognises the user and finds
  // project-b.
  expect((await provider.getCloudClient()).context.projectId).toBe("project-b");
});

test("an action that the backend doesn't offer is refused here, after one fresh look", async () => {
  const { train } = await (await practice.signIn("private")).getPrivateClient();
  // An ordinary call first, so that the actions on offer are known before one is withdrawn.
  await train.list({ workspaceId: "space-main" });
  platform.withhold("train.StopJob");
  const discoveries = () => platform.calls.filter(({ path }) => path === "/discovery").length;
  // What was offered yesterday is asked for: discovery holds for a day.
  await expect(train.stop("job-1")).rejects.toMatchObject({ statusCode: 404 });
  // Forces the look that would otherwise wait for a day, so the withdrawn action is gone from what
  // the client knows.
  await loadPrivateDiscovery(await (await practice.signIn("private")).getPrivateClient(), { force: true });
  const before = discoveries();
  await expect(train.stop("job-1")).rejects.toMatchObject({ code: "CAPABILITY_NOT_DISCOVERED" });
  // Before it refuses, the client looks once more, in case the action has been added since.
  expect(discoveries()).toBe(before + 1);
});

test("another user on the same backend doesn't get the first one's choice", async () => {
  const client = await (await practice.signIn("cloud")).getCloudClient();
  await client.contextService.build({ projectId: "project-b" });
  const provider = await practice.signIn("cloud");
  const other = { backendBaseUrl: platform.cloudUrl, username: "another", password: "another" };
  // Signs in over the first user in the same credential file, which is how the earlier choice
  // could leak.
  await provider.login(other);
  // The other user gets the default project-a and not the project-b chosen above.
  expect((await provider.getCloudClient()).context.projectId).toBe("project-a");
});

test("a user without a whole context still has the tools that need none", async () => {
  // This workspace is fixed from the start and offers no project to choose, so the context stays
  // incomplete.
  const provider = new ToolClientProvider({
    credentialsPath: practice.credentialsPath("cloud"),
    context: { workspaceId: "space-empty" },
  });
  await provider.login({ backendBaseUrl: platform.cloudUrl, username: "practice", password: "practice" });
  // Neither the sign-in nor the client fails for that. Listing keys works, while a job, which
  // needs a project, is refused with the name of the field.
  const { apiKeys, train } = await provider.getCloudClient();
  expect(await apiKeys.list()).toEqual([]);
  await expect(train.create({ ...JOB, resourceSpec: {} })).rejects.toMatchObject({
    code: "CONTEXT_SELECTION_REQUIRED",
    details: { field: "projectId" },
  });
});

test("of many workspaces the first ten are looked into, and any other on request", async () => {
  // Thirteen workspaces, of which the last, with index 12, is marked differently and comes out as
  // disabled below.
  const workspaces = Array.from({ length: 13 }, (_, index) => ({
    workspace_id: `space-${index}`,
    name: `空间 ${index}`,
    usage_status: index === 12 ? 1 : 0,
  }));
  // The workspaces have to be given at the start, so this test has a second platform, which the
  // hook doesn't know and `finally` has to end.
  const crowded = await practise({ world: { workspaces } });
  try {
    const { contextService } = await (await crowded.signIn("private")).getPrivateClient();
    const all = await contextService.options();
    const statuses = all.workspaces.map(({ children_status: status }) => status);
    // Indexes 0 to 9 are loaded, 10 and 11 are left for later, and 12 is disabled. That is why the
    // limit reports 2 not loaded out of 13, and not 3.
    expect(statuses).toEqual([...Array(10).fill("loaded"), "not_loaded", "not_loaded", "disabled"]);
    expect(all.workspaceQueryLimit).toMatchObject({ limit: 10, total: 13, not_loaded_count: 2 });
    // Index 11 was passed over above; asked for by name, it is looked into.
    const one = await contextService.options("space-11");
    expect(one.workspaces).toMatchObject([{ id: "space-11", children_status: "loaded" }]);

    crowded.platform.failNext("workspace.ListLogicComputeGroups", { status: 500, body: "{}" });
    // A part that cannot be read is listed among the errors, and the call itself still succeeds.
    const failed = await contextService.options("space-3");
    expect(failed.workspaceErrors).toMatchObject([{ resource: "logic_compute_groups", code: 500 }]);
  } finally {
    await crowded.end();
  }
});
