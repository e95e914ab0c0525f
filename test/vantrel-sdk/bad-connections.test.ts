/*
 * Breaks the connection to a practice platform at chosen moments and checks what the client
 * reports and what is left behind. `failNext` arranges a failure for a named call, and the next
 * call of that name runs into it. One platform, one sign-in and one folder serve most of the file,
 * so files and jobs from one test are still there in the next. The certificate test has a platform
 * of its own.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Agent, fetch } from "undici";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { CloudVantrelClient } from "#vantrel-sdk/cloud/client.ts";
import { unansweredMessage } from "#vantrel-sdk/core/http.ts";
import { LocalPathPolicy } from "#vantrel-sdk/core/local-path-policy.ts";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import { type Practice, practise } from "./signed-in.ts";

/**
 * The content is 2 * 1000 + 1 = 2001 bytes long, which makes two full chunks and a last one of a
 * single byte.
 */
const CHUNK = 1000;
/**
 * 251 does not divide the chunk size, so the chunks start with different bytes (0, 247 and 243),
 * and a swapped or repeated chunk would show in the comparison.
 */
const CONTENT = Buffer.from(Array.from({ length: 2 * CHUNK + 1 }, (_, index) => index % 251));

let practice: Practice;
let provider: ToolClientProvider;
let client: CloudVantrelClient;
let source: string;
let policy: LocalPathPolicy;

beforeAll(async () => {
  practice = await practise();
  provider = await practice.signIn("cloud");
  client = await provider.getCloudClient();
  source = join(practice.folder, "model.bin");
  writeFileSync(source, CONTENT);
  policy = new LocalPathPolicy([practice.folder]);
});

afterAll(() => practice.end());

/**
 * No pause between polls, so the many uploads below cost little time.
 */
const upload = (directory: string) =>
  client.files.upload(source, directory, policy, { chunkSize: CHUNK, pollIntervalMilliseconds: 0 });

test("a token that is refused in the middle of an upload costs no byte", async () => {
  practice.platform.failNext("filesUploadChunk", {});
  // Arranged after another entry for the same call, so that the refusal comes in the middle and
  // not at the start. The upload has to go on with a new token and still deliver the same bytes.
  practice.platform.failNext("filesUploadChunk", { status: 401, body: "{}" });
  expect(await upload("/refused")).toBe("/refused/model.bin");
  expect(practice.platform.files.files.get("/refused/model.bin")).toEqual(CONTENT);
});

test("an upload that is cut anywhere leaves nothing, and the next one arrives whole", async () => {
  const steps = ["filesCheckBeforeUpload", "filesUploadChunk", "filesUploadComplete"];
  // Three steps with four cuts make twelve broken uploads, all to the same place, so the whole one
  // at the end also shows that none of them stands in its way.
  const cuts = steps.flatMap((step) =>
    [0, 1, 200, 900].map((cutRequestAfter) => ({ step, cutRequestAfter })),
  );
  for (const { step, cutRequestAfter } of cuts) {
    practice.platform.failNext(step, { cutRequestAfter });
    // The second argument of `expect` names the step and the cut, without which a failure in this
    // loop could not be placed.
    await expect(upload("/cut"), `${step} after ${cutRequestAfter}`).rejects.toMatchObject({
      code: "API_ERROR",
    });
    expect(practice.platform.files.files.has("/cut/model.bin")).toBe(false);
  }
  expect(await upload("/cut")).toBe("/cut/model.bin");
  expect(practice.platform.files.files.get("/cut/model.bin")).toEqual(CONTENT);
});

test("a download that is cut anywhere leaves nothing in its place, and the next one arrives whole", async () => {
  await upload("/whole");
  const destination = join(practice.folder, "copy.bin");
  const download = () => client.files.download("/whole/model.bin", destination, policy);
  // The whole folder is compared, not just the destination, so a half-written file under another
  // name would be noticed as well.
  const before = readdirSync(practice.folder);
  // From no byte at all to 2000 of 2001, where just the last one is missing.
  for (const cutAfter of [0, 1, CHUNK, CONTENT.length - 1]) {
    practice.platform.failNext("filesDownload", { cutAfter });
    await expect(download(), `after ${cutAfter}`).rejects.toMatchObject({ code: "API_ERROR" });
    expect(readdirSync(practice.folder)).toEqual(before);
  }
  await download();
  expect(readFileSync(destination)).toEqual(CONTENT);
  // The destination exists by now, and a download does not overwrite it.
  await expect(download()).rejects.toMatchObject({ code: "FILESYSTEM_POLICY_DENIED" });
});

test("a platform that is gone, silent or hidden behind a web page is told apart, and nothing is lost", async () => {
  const { platform } = practice;
  const contextPath = join(practice.folder, "cloud", "cloud-context.json");
  const saved = readFileSync(contextPath, "utf8");
  // Asks for a new client each time, so that building one is also put to the test while the
  // platform is away.
  const call = async () => (await provider.getCloudClient()).train.list();

  const page = { body: "<!doctype html>Please sign in to the hotel's network", contentType: "text/html" };
  platform.failNext("trainJobApiList", page);
  await expect(call()).rejects.toThrow("返回的是网页");

  await platform.goAway();
  // A call in the same moment still goes to the connection that is just closing.
  await vi.waitFor(() => expect(call()).rejects.toThrow("无法连接岚序 Backend（ECONNREFUSED）"));
  await platform.comeBack();
  // Holds because no test above creates a job; one that did would change this count.
  expect((await call()).total).toBe(0);
  // The outage must not cost the user the saved choice of workspace and project.
  expect(readFileSync(contextPath, "utf8")).toBe(saved);

  // The client waits for minutes, as long as its HTTP library does: the same failure from a shorter patience.
  platform.failNext("/anywhere", { silent: true });
  const impatient = new Agent({ headersTimeout: 100 });
  // The error is caught as a value and given straight to the function that words it, which spares
  // the test the client's own long wait.
  const silence = await fetch(`${platform.cloudUrl}/anywhere`, { dispatcher: impatient }).catch(
    (error) => error,
  );
  expect(unansweredMessage(silence)).toContain("长时间没有响应");
  await impatient.destroy();
});

test("who waits for a new job when the platform goes away hears first that the job exists", async () => {
  const { platform } = practice;
  // The failure is set on the look-up that waiting needs, not on the creation, which goes through.
  platform.failNext("trainJobApiDetail", { drop: "before" });
  const creation = client.train.create({
    name: "paid-once",
    framework: "pytorch",
    command: "run",
    imageAddress: "image",
    resourceSpec: {},
    waitFor: "running",
  });
  const error = await creation.catch((reason) => reason);
  // The id is taken from the platform's own records, so the error is checked against what really
  // exists.
  const job = platform.records.all("train").find(({ name }) => name === "paid-once");
  expect(error.message).toMatch(new RegExp(`^${job?.job_id} 已创建成功，请勿重复创建`));
  expect(error.details).toMatchObject({ created_id: job?.job_id, already_created: true });
  // The creation was answered, so its outcome is known. Reporting it as unknown would contradict
  // the advice not to create the job again.
  expect(error.details).not.toHaveProperty("outcome_unknown");
});

test("an id from an agent can't name another resource", async () => {
  const { platform } = practice;
  // The platform has been recording calls since the file began; emptied here, the list shows what
  // this test causes.
  platform.calls.length = 0;
  await expect(client.managedAgents.delete("../skill/skill-1")).rejects.toMatchObject({ statusCode: 404 });
  // The slashes and dots did not lead to another address: the platform saw the same kind of call
  // as for an ordinary id, and found nothing under that name.
  expect(platform.calls.map(({ name }) => name)).toEqual(["managedAgentsDelete"]);
  for (const id of ["", ".", "..", " "])
    await expect(client.managedAgents.delete(id)).rejects.toMatchObject({ code: "CONFIGURATION_ERROR" });
  // Still the one call from above, so these four ids were refused before anything was sent.
  expect(platform.calls).toHaveLength(1);
});

test("a certificate that nobody trusts is refused, unless the user has said otherwise", async () => {
  const encrypted = await practise({ https: true });
  try {
    const address = encrypted.platform.privateUrl;
    const provider = new ToolClientProvider({ credentialsPath: join(encrypted.folder, "config.json") });
    const signIn = { backendBaseUrl: address, username: "practice", password: "practice" };
    await expect(provider.login(signIn)).rejects.toThrow("TLS 证书无法验证");
    expect(await provider.login({ ...signIn, verifySsl: false })).toMatchObject({ status: "authenticated" });
    expect(await (await provider.getPrivateClient()).contextService.currentUserId()).toBe("user-1");
    // No address is given, yet the same certificate is met again: the sign-in falls back on the
    // backend in use. The earlier permission does not outlast an explicit `verifySsl: true`.
    await expect(provider.login({ verifySsl: true })).rejects.toThrow("TLS 证书无法验证");
  } finally {
    await encrypted.end();
  }
});
