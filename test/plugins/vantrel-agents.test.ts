/** Agents that have no tools of the platform yet sign in, and in the same turn submit a job. */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openConversation, startServiceWithAgents } from "../fixtures/agents-service.ts";
import type { TestService } from "../fixtures/service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

let platform: StandInPlatform;
let service: TestService;
let stop: () => Promise<void>;
// The service must run before the plug-in can be enabled through its API. All cases below share
// this one platform and service.
beforeAll(async () => {
  platform = await startPlatform();
  ({ service, stop } = await startServiceWithAgents());
  await service.call("POST", "/api/plugins/vantrel/enable");
});
afterAll(async () => {
  await stop();
  await platform.close();
});

const PLACE = { workspace_id: "space-main", project_id: "project-b", logic_compute_group_id: "group-gpu" };
const JOB = { framework: "pytorch", command: "python train.py", image_address: "registry.invalid/public:1" };
/**
 * The two editions want the same job in different shapes. The cloud takes the quota inside a
 * `resource_spec` object and waits with `wait_for`; the private edition takes a plain
 * `resource_spec_id`, an `image_type` and `wait_ready`. `creation` is the name under which the
 * platform counts the request that creates a job.
 */
const BY_EDITION = {
  cloud: {
    creation: "trainJobApiCreate",
    job: {
      ...JOB,
      resource_spec: {
        quota_id: "quota-gpu",
        cpu_count: 8,
        gpu_count: 1,
        memory_size_gib: 64,
        cpu_type: "x86",
      },
      wait_for: "running",
    },
  },
  private: {
    creation: "train.CreateJob",
    job: { ...JOB, resource_spec_id: "quota-gpu", image_type: "SOURCE_PUBLIC", wait_ready: true },
  },
};

test.each([
  ["claude-code", "cloud"],
  ["opencode", "private"],
  ["pi", "private"],
] as const)("%s, %s edition", async (backend, edition) => {
  const { address, say } = await openConversation(service, backend);
  const { creation, job } = BY_EDITION[edition];
  const calls = [
    [
      "vantrel_login",
      { backend_base_url: platform[`${edition}Url`], username: "practice", password: "practice" },
    ],
    ["context_build", PLACE],
    ["train_create", { ...job, name: backend }],
  ];
  // The private edition runs twice on the shared platform, so the count is compared with its value
  // before this case and not with 1.
  const before = platform.count(creation);
  const answer = await say(
    calls.map(([tool, input]) => `call ${tool} ${JSON.stringify(input)}`).join(", then "),
  );
  // Either spelling of the key is accepted, since the editions name it differently.
  const [, id] = /"(?:job_id|jobId)": "([^"]+)"/.exec(answer) ?? [];
  expect(platform.records.get("train", id ?? "")).toMatchObject({ name: backend, project_id: "project-b" });
  expect(await say(`Call train_inspect ${JSON.stringify({ job_id: id, include_logs: true })}`)).toContain(
    `${id}-0 is at work`,
  );
  expect(platform.count(creation)).toBe(before + 1);

  // No agent passes on the link in a tool's answer, and the user sees it all the same.
  const links = async () => {
    // The messages are searched as one JSON text, so a link is found at whatever depth it lies, as
    // long as `uri` directly follows `type`.
    const { body } = await service.call("GET", `${address}/messages`);
    return [...JSON.stringify(body).matchAll(/"type":"resource_link","uri":"([^"]+)"/g)].map(
      ([, uri]) => uri,
    );
  };
  if (edition === "private") {
    expect(await links()).toEqual([`vantrel://training?workspaceId=space-main&id=${id}`]);
  } else {
    // `train.py` goes up to `/data`, so it comes back from `/data/train.py`. The single link
    // expected below is that of the downloaded file: neither the cloud job nor the upload adds
    // one.
    const upload = { local_path: "train.py", platform_directory: "/data" };
    const download = { platform_path: "/data/train.py", local_path: "result.py" };
    const transfers = [
      `files_upload ${JSON.stringify(upload)}`,
      `files_download ${JSON.stringify(download)}`,
    ];
    await say(`Create train.py, ${transfers.map((call) => `then call ${call}`).join(", ")}`);
    expect(await links()).toEqual([expect.stringMatching(/^file:.*\/result\.py$/)]);
  }
  // The sign-in belongs to the whole process, so it would otherwise carry over into the next case.
  await say("Call vantrel_logout {}");
});
