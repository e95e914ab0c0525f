/** Which tools an agent of the platform has, and what it may not do with them. */
import { mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { ToolListChangedNotificationSchema } from "@modelcontextprotocol/sdk/types.js";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OPENCODE_ASK_RULES } from "#harness/tool-servers/permissions.ts";
import { stringifyToolError } from "#plugins/vantrel/tools/answers.ts";
import { cloudToolDefinitions, privateToolDefinitions } from "#plugins/vantrel/tools/catalogue.ts";
import { VantrelApiError } from "#vantrel-sdk/core/errors.ts";
import { openAgent } from "./vantrel-agent.ts";

/**
 * Not a constant, because one test ends this agent and opens another. afterEach ends whichever is
 * current.
 */
let agent: Awaited<ReturnType<typeof openAgent>>;
beforeEach(async () => {
  agent = await openAgent();
});
afterEach(async () => {
  // Done here so that a variable set by a failed test doesn't reach the next one.
  vi.unstubAllEnvs();
  await agent.end();
});

/**
 * What can be used without being signed in, and thus the whole list before a sign-in and after a
 * sign-out.
 */
const SIGN_IN_TOOLS = ["vantrel_login", "vantrel_login_status", "vantrel_logout"];
/**
 * Six tools that are there for somebody signed in even when the backend doesn't say what it can
 * do.
 */
const FOUNDATION_TOOLS = [...SIGN_IN_TOOLS, "context_current", "context_options", "context_build"];

test("the tools follow the sign-in, and the agent hears of that with the next answer", async () => {
  const { client, call, tools, signIn, platform } = agent;
  // Counts the notices that the list of tools has changed. They come with the answer to a call, so
  // the counts are checked right after one.
  const changed = vi.fn();
  client.setNotificationHandler(ToolListChangedNotificationSchema, changed);
  expect(await tools()).toEqual(SIGN_IN_TOOLS);
  // A tool that isn't offered can still be named, and then gives an error result.
  expect(await call("context_current")).toMatchObject({ isError: true });
  await signIn("cloud");
  expect(changed).toHaveBeenCalledOnce();
  expect(await tools()).toHaveLength(96);
  // A call that changes nothing brings no notice: after this one and the sign-out the count is 2,
  // not 3.
  await call("context_current");
  await call("vantrel_logout");
  expect(changed).toHaveBeenCalledTimes(2);
  expect(await tools()).toEqual(SIGN_IN_TOOLS);

  // The user lets it in between two calls.
  const { user_code: code } = JSON.parse(
    (await call("vantrel_login", { backend_base_url: platform.privateUrl })).text,
  );
  // Asking again without an address returns the code that is already pending, so the user doesn't
  // have to deal with two.
  expect(JSON.parse((await call("vantrel_login")).text)).toMatchObject({ user_code: code });
  // The approval happens on the platform, where the agent doesn't see it. The status call finds it
  // out, and its answer brings the third notice.
  platform.accounts.decide(code, "approved");
  await vi.waitFor(async () =>
    expect((await call("vantrel_login_status")).text).toContain('"authenticated"'),
  );
  expect(changed).toHaveBeenCalledTimes(3);
  expect(await tools()).toHaveLength(41);
});

test("a private backend that withholds an action loses just the tools that need it", async () => {
  const { tools, signIn, call, client, platform } = agent;
  // The two actions have different effects. Without StopJob the tool train_stop goes, which leaves
  // 40 of 41. Without CreateServingConsole the creation tool stays, but its description drops the
  // serverless kind and it requires an image address.
  platform.withhold("train.StopJob", "inference-serving.CreateServingConsole");
  await signIn("private");
  const offered = await tools();
  expect(offered).toHaveLength(40);
  expect(offered).not.toContain("train_stop");
  const creation = (await client.listTools()).tools.find(({ name }) => name === "inference_servings_create");
  expect(creation?.description).not.toContain("SERVERLESS：");
  expect(creation?.inputSchema.required).toContain("image_address");
  // Leaving a tool off the list isn't enough, as an agent may know the name from before, so the
  // call must fail too.
  expect(await call("train_stop", { job_id: "j" })).toMatchObject({ isError: true });
});

test("a silent private backend holds up nobody, and its tools work as soon as it is back", async () => {
  const { tools, signIn, get, platform, folder } = agent;
  await signIn("private");
  const choice = { workspace_id: "space-main", project_id: "project-a", logic_compute_group_id: "group-gpu" };
  await get("context_build", choice);
  // With the cache gone the tools have to be learnt from the backend again, and its next answer to
  // discovery never comes.
  rmSync(join(folder, ".vantrel", "cache"), { recursive: true });
  platform.failNext("/discovery", { silent: true });
  const stderr = vi.spyOn(process.stderr, "write").mockReturnValue(true);
  expect(await tools()).toEqual(expect.arrayContaining(FOUNDATION_TOOLS));
  // The six foundation tools and no others, and the listing still returns although the backend is
  // silent.
  expect(await tools()).toHaveLength(6);
  // Two listings, one warning: the trouble isn't reported again each time the agent looks.
  expect(stderr).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^Vantrel MCP Private Tool 同步降级：/),
  );
  expect(platform.count("/discovery")).toBeLessThanOrEqual(1);
  // The call works although the tool was missing from the last list, since the backend answers
  // again by now.
  expect(await get("train_list")).toMatchObject({ total: 0 });
  stderr.mockRestore();
  expect(await tools()).toHaveLength(41);
});

test("an impatient agent hears of its job before it gives up, so that it makes no second one", async () => {
  // The agent from beforeEach has to go first, as afterEach would end just the one that replaces
  // it.
  await agent.end();
  agent = await openAgent({ stateMs: 60_000 });
  const { signIn, get, call, connect, platform } = agent;
  await signIn("cloud");
  const resource_spec = await get("resource_specs_find", { purpose: "train", selection: "minimum" });
  const job = {
    name: "j",
    framework: "f",
    command: "c",
    image_address: "i",
    resource_spec,
    wait_for: "running",
  };
  // This connection has a patience of 200 ms, far below the 60000 of stateMs, so the answer comes
  // while the job isn't running yet.
  const { text, isError } = await call(
    "train_create",
    job,
    await connect("c1", { "x-orvek-patience-ms": "200" }),
  );
  expect(isError).toBe(true);
  // An error, but one that names the job and says that it exists. The agent can look after that
  // job instead of creating it again, and the platform has seen a single creation.
  expect(JSON.parse(text).details).toEqual({
    created_id: expect.stringMatching(/^train-/),
    already_created: true,
  });
  expect(platform.count("trainJobApiCreate")).toBe(1);
});

test("strangers are refused, and the platform hears nothing", async () => {
  const { entryOf, signIn, state, platform, orvekDir, connect, call } = agent;
  await signIn("cloud");
  // Forgets the calls that the sign-in made, so that the empty list further down speaks for the
  // refused requests alone.
  platform.calls.length = 0;
  // Posts without the client, to send what it wouldn't: the id of one conversation with the proof
  // of another, or a proof with something appended. Gives the status with the error text, or an
  // empty text on success.
  const post = async (conversation: string, proofOf = conversation, more = "") => {
    const { url, headers } = entryOf(proofOf);
    const proof = `${headers["x-orvek-vantrel-proof"]}${more}`;
    const response = await fetch(url, {
      method: "POST",
      headers: {
        "content-type": "application/json",
        accept: "application/json, text/event-stream",
        "x-orvek-conversation-id": conversation,
        "x-orvek-vantrel-proof": proof,
      },
      body: JSON.stringify({
        jsonrpc: "2.0",
        id: 1,
        method: "tools/call",
        params: { name: "api_keys_list" },
      }),
    });
    return [response.status, response.ok ? "" : (await response.json()).error];
  };
  const noProof = [401, "missing or invalid session proof"];
  // Three ways to fail the proof: that of another conversation, a right one made longer, and one
  // that fits but belongs to an empty id.
  expect(await post("c1", "c2")).toEqual(noProof);
  expect(await post("c1", "c1", "x")).toEqual(noProof);
  expect(await post("", "")).toEqual(noProof);
  // The proof is right this time, so this is the next check: the conversation itself has to exist.
  expect(await post("gone")).toEqual([401, "unknown conversation"]);
  // Changed under a running endpoint, so the switch has to be looked at for each request and not
  // just at the start.
  state.isActive = false;
  expect(await post("c1")).toEqual([403, "vantrel plugin is disabled"]);
  state.isActive = true;
  // "yes" isn't a value that the setting takes. The tools then answer 503 and name the
  // configuration error, without going on with a default.
  vi.stubEnv("VANTREL_USE_FULL_PRIVATE_API", "yes");
  expect(await post("c1")).toEqual([
    503,
    expect.stringMatching(/^vantrel mcp unavailable: CONFIGURATION_ERROR\. /),
  ]);
  vi.unstubAllEnvs();
  expect(platform.calls).toEqual([]);

  // A conversation without a folder works in one where nobody's files are.
  const homeless = await connect("homeless");
  const upload = { local_path: join(agent.folder, "secret"), platform_directory: "/data" };
  // The file exists, and its full path is given. The refusal therefore comes from the policy and
  // not from a missing file.
  writeFileSync(upload.local_path, "secret");
  expect(await call("files_upload", upload, homeless)).toMatchObject({
    text: expect.stringContaining("FILESYSTEM_POLICY_DENIED"),
  });
  const sandbox = join(orvekDir, "vantrel-no-workspace");
  rmSync(sandbox, { recursive: true });
  // The place for conversations without a folder now leads into a folder with somebody's files.
  // Following the link would open them, so the request ends with 500.
  symlinkSync(agent.folder, sandbox);
  expect(await post("homeless")).toEqual([500, "vantrel sandbox root is unusable"]);
});

test("no call leaves the conversation's folder or the thing that it names", async () => {
  const { call, get, signIn, folder, platform } = agent;
  await signIn("cloud");
  // A neighbour of the conversation's folder, with the process id in its name so that test runs at
  // the same time don't meet.
  const outside = join(folder, "..", `outside-${process.pid}`);
  mkdirSync(outside);
  writeFileSync(join(outside, "secret"), "secret");
  writeFileSync(join(folder, "own"), "own");
  symlinkSync(outside, join(folder, "link"));
  // A permitted upload comes first, to have a file on the platform that really exists. The
  // downloads below can then fail for their local path alone.
  const platform_path = String(
    (await get("files_upload", { local_path: join(folder, "own"), platform_directory: "/data" }))
      .platform_path,
  );
  await get("context_current");
  // From here on nothing may reach the platform: each refusal has to come before the first
  // request.
  platform.calls.length = 0;
  // Each row is a tool, its input and a part of the reason. Paths lead out through a link or "..",
  // or name a file that is already there. The ids are ".." or blank, which would point at
  // something else than one thing. The last two lack fields that they need.
  const refused: [string, Record<string, unknown>, string][] = [
    ["files_upload", { local_path: join(folder, "link/secret"), platform_directory: "/data" }, "FILESYSTEM"],
    ["files_upload", { local_path: join(folder, "../secret"), platform_directory: "/data" }, "ENOENT"],
    ["files_download", { platform_path, local_path: join(folder, "link/new") }, "FILESYSTEM"],
    ["files_download", { platform_path, local_path: join(folder, "own") }, "拒绝覆盖"],
    ["notebooks_delete", { notebook_id: ".." }, ".."],
    ["train_delete", { job_id: "  " }, "job_id 不能为空"],
    ["mcps_create", { kind: "remote", name: "m" }, "url 不能为空"],
    ["train_create", { name: "j" }, "Invalid arguments for tool train_create"],
  ];
  for (const [tool, input, reason] of refused) {
    // The tool's name goes along as the message, so that a failure in the loop shows its row.
    const { text, isError } = await call(tool, input);
    expect(isError, tool).toBe(true);
    expect(text, tool).toContain(reason);
  }
  expect(platform.calls.map(({ path }) => path)).toEqual([]);
  // Errors alone don't prove that nothing was written, so the disk is checked as well: no new file
  // outside, and the file inside keeps its content.
  expect(readdirSync(outside)).toEqual(["secret"]);
  expect(readFileSync(join(folder, "own"), "utf8")).toBe("own");
  rmSync(outside, { recursive: true });
});

test("agents that call everything unasked ask before what costs money, destroys or tells a secret", () => {
  // Both editions are taken together, with the prefix under which the rules list the tools.
  const names = [...cloudToolDefinitions, ...privateToolDefinitions].map(({ name }) => `vantrel_${name}`);
  // Picks grave tools by name, so a new one is covered without touching the test:
  // vantrel_train_delete matches by its ending, vantrel_train_list doesn't.
  const grave = names.filter((name) => /_(login|create|control|delete|access)$|_reveal/.test(name));
  // Leaves the names whose rule is missing or isn't "ask", so a failure shows at once which ones
  // they are.
  expect(grave.filter((name) => OPENCODE_ASK_RULES[name] !== "ask")).toEqual([]);
});

test("a failure tells an agent all but secrets", () => {
  const cause = Object.assign(new Error("inner"), { code: "ECONNRESET" });
  // Two values that JSON.stringify throws on, a bigint and an object that contains itself, next to
  // two keys of which just accessToken has to be hidden. The size becomes a string, since 2 to the
  // power of 60 is beyond what a JavaScript number holds exactly.
  const details = { accessToken: "secret", token: "shown", size: 2n ** 60n, self: {} as object };
  details.self = details;
  const error = new VantrelApiError("refused", { statusCode: 400, apiCode: "Bad", details, cause });
  expect(JSON.parse(stringifyToolError(error))).toEqual({
    code: "API_ERROR",
    message: "refused",
    cause: { name: "Error", message: "inner", code: "ECONNRESET" },
    status_code: 400,
    api_code: "Bad",
    details: { accessToken: "[REDACTED]", token: "shown", size: String(2n ** 60n), self: "[Circular]" },
  });
  const alone = new Error("alone");
  // With nothing to add to the message, the text stays plain. Once there is a cause it becomes
  // JSON, and a cause that leads back to the error itself is cut off instead of being followed for
  // ever.
  expect(stringifyToolError(alone)).toBe("alone");
  alone.cause = alone;
  expect(JSON.parse(stringifyToolError(alone))).toEqual({
    name: "Error",
    message: "alone",
    cause: "[Circular]",
  });
});
