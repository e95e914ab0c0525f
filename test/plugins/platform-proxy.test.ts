/** The pages' way to the platform, with the real service in between. */
import { request as httpRequest } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import { createPrivateRpcCaller, rpcErrorText } from "#vantrel-web/connection/rpc-caller.ts";
import { isUnauthorized, subscribeUnauthorized } from "#vantrel-web/connection/unauthorized.ts";
import { USER_ACTIONS, USER_API_PATH } from "#vantrel-web/vocabulary/api.ts";
import { startService, type TestService } from "../fixtures/service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

let platform: StandInPlatform;
let service: TestService;
// All tests share this sign-in and run in order. One that ends it or changes the edition signs in
// to the cloud again if a later test relies on that.
beforeAll(async () => {
  platform = await startPlatform();
  service = await startService();
  await signIn(platform.cloudUrl);
});
// Either is missing if the setup failed before it was started.
afterAll(async () => {
  await service?.stop();
  await platform?.close();
});
beforeEach(() => void platform.calls.splice(0));

/** As another program of the platform's does it. */
async function signIn(backendBaseUrl: string) {
  // The service is not called here. It has to pick up the new sign-in from the credentials file in
  // its home, which both programs use.
  const credentialsPath = join(service.home, ".vantrel", "config.json");
  const provider = new ToolClientProvider({ credentialsPath });
  await provider.logout();
  await provider.login({ backendBaseUrl, username: "practice", password: "practice" });
}

const PROXY = "/api/plugins/vantrel/proxy";
const askWho = () => service.call("GET", `${PROXY}/api/v1/user/detail`);

test("a call takes the user's keys along, and nothing else of the page's; it is one request", async () => {
  // Lets anything that is needed only once happen before the requests are counted.
  await askWho();
  platform.calls.splice(0);
  const cookie = { cookie: "session=page", "accept-language": "en" };
  const { status, body } = await service.call("GET", `${PROXY}/api/v1/user/detail`, undefined, cookie);
  expect([status, body.data.id]).toEqual([200, "user-1"]);
  expect(platform.calls).toHaveLength(1);
  // The cookie is compared as a whole, so the page's own session has been replaced, not added to.
  // The language is passed on.
  expect(platform.calls[0]?.headers).toMatchObject({ cookie: "tenant_id=tenant-1", "accept-language": "en" });
});

test("a token that is refused before its time is renewed once, and only then does the page hear of it", async () => {
  platform.accounts.revokeAccess();
  const body = { page_num: 1, page_size: 10 };
  const jobs = await service.call("POST", `${PROXY}/api/v1/train_job/list`, body);
  expect(jobs.status).toBe(200);
  // The refused call, the renewal and the repeated call, of which the page sees only the last.
  expect(platform.calls.map(({ status }) => status)).toEqual([401, 200, 200]);
  // The body has to be sent again with the repeated call, so it must still be at hand after the
  // first attempt.
  expect(platform.calls.at(-1)?.fields).toMatchObject(body);

  // The first refusal leads to a renewal and the second meets the repeated call. There is no third
  // attempt, and the page gets the 401.
  platform.failNext("usersGetCurrent", { status: 401 });
  platform.failNext("usersGetCurrent", { status: 401, body: '{"message":"out"}' });
  expect((await askWho()).status).toBe(401);
});

test("a sign-in that the platform has ended is none, and the next one begins anew", async () => {
  platform.accounts.revokeAccess();
  // Here the renewal itself is refused, which ends the sign-in. The edition is remembered even so.
  platform.failNext("authProxyRefresh", { status: 401, body: '{"message":"ended"}' });
  expect((await askWho()).status).toBe(401);
  const { body } = await service.call("GET", "/api/plugins/vantrel/install/status");
  expect(body).toMatchObject({ authorized: false, edition: "cloud" });
  const start = { backendBaseUrl: platform.cloudUrl };
  const begun = await service.call("POST", "/api/plugins/vantrel/auth/start", start);
  expect(begun.body.status).toBe("authorization_pending");
  await signIn(platform.cloudUrl);
});

test("a page speaks to the private edition, hears its refusals, and knows when its user has to sign in", async () => {
  await signIn(platform.privateUrl);
  const heard = vi.fn();
  const stop = subscribeUnauthorized(heard);
  // The address ends in a slash here, while the state is asked for by the bare origin below. Both
  // have to count as the same service.
  const call = createPrivateRpcCaller({ baseUrl: `${service.origin}/`, acceptLanguage: "en" });
  expect(await call(USER_API_PATH, USER_ACTIONS.getDetail)).toMatchObject({ Id: "user-1" });
  // A body that is not JSON is reported by its HTTP status, even if that is 200, and has no text
  // for the user. An error named in the body gives its own message, or a general one if it brings
  // none.
  const failures: [status: number, body: string, error: object, text?: string][] = [
    [
      500,
      "<html>",
      { message: "GetUserDetail 请求失败:HTTP 500", code: undefined, response: { status: 500 } },
    ],
    [200, "<html>", { message: "GetUserDetail 请求失败:HTTP 200", code: undefined }],
    [
      200,
      '{"ResponseMetadata":{"Error":{"Code":"Busy","Message":"later"}}}',
      { message: "later", code: "Busy" },
      "later",
    ],
    [
      200,
      '{"ResponseMetadata":{"Error":{"Code":"Busy"}}}',
      { message: "GetUserDetail 业务错误" },
      "GetUserDetail 业务错误",
    ],
  ];
  for (const [status, body, expected, text] of failures) {
    platform.failNext("user.GetUserDetail", { status, body });
    // Turns the rejection into a value. Should the call succeed, its result would fail the
    // comparison.
    const error = await call(USER_API_PATH, USER_ACTIONS.getDetail).catch((reason) => reason);
    expect(error).toMatchObject(expected);
    expect(rpcErrorText(error)).toBe(text);
  }
  // None of these failures may be taken for a missing sign-in.
  expect(isUnauthorized(service.origin)).toBe(false);

  await service.call("POST", "/api/plugins/vantrel/auth/logout");
  // Both calls are under way together and both are refused, yet listeners are told once, as the
  // state changes only once.
  const calls = [1, 2].map(() => call(USER_API_PATH, USER_ACTIONS.getDetail));
  for (const refused of calls) await expect(refused).rejects.toMatchObject({ code: "UNAUTHORIZED" });
  expect(heard).toHaveBeenCalledTimes(1);
  expect(isUnauthorized(service.origin)).toBe(true);
  stop();
  await signIn(platform.cloudUrl);
});

test("what leads elsewhere, or comes from elsewhere, never reaches the platform", async () => {
  // Sends the path exactly as written. `fetch` would resolve the dots, encoded ones included,
  // before sending, and the service would never see them. The answer is drained so that its
  // connection is released.
  const raw = (path: string, headers = {}) =>
    new Promise<number | undefined>((resolve) => {
      httpRequest(service.origin, { path: PROXY + path, headers }, (answer) => {
        answer.resume();
        resolve(answer.statusCode);
      }).end();
    });
  const paths = ["/api/v3/x", "/", "", "/discovery", "/api/v1/../../device", "/api/v1/%2e%2e/%2E%2e/device"];
  // Encoded slashes and backslashes become separators only for whoever decodes them. Which of the
  // three statuses comes back does not matter, as long as the platform is not called.
  const hidden = ["/api/v1/..%2f..%2fdevice", "/api/v1/x%5c..", "/api/v1/x\\..\\y", "/api/v1/.%2e/auth"];
  for (const path of [...paths, ...hidden]) expect([400, 403, 404], path).toContain(await raw(path));
  // The path is one that works for the user's own page, so the refusal can only be due to these
  // headers.
  const foreign = { origin: "https://evil.example", "sec-fetch-site": "cross-site" };
  expect(await raw("/api/v1/user/detail", foreign)).toBe(403);
  expect(platform.calls).toEqual([]);
});

test("a transfer that breaks off is no whole file", async () => {
  const text = "x".repeat(5_000_000);
  // The break comes after 4 of 5 million characters, when status and headers have long been sent.
  // The proxy can then only show it by breaking off its own answer, as a clean end would pass for
  // a complete file.
  platform.failNext("filesDownload", { body: text, cutAfter: 4_000_000, contentType: "text/plain" });
  const file = await fetch(`${service.origin}${PROXY}/api/v1/file/download/eA`);
  expect([file.status, file.headers.get("content-type")]).toEqual([200, "text/plain"]);
  await expect(file.text()).rejects.toThrow();
});

test("a platform that is away is told apart from a sign-in that is missing", async () => {
  await platform.goAway();
  expect(await askWho()).toMatchObject({ status: 502, body: { code: "NETWORK_UNREACHABLE" } });
  await platform.comeBack();
  // The sign-in has outlived the absence of the platform.
  expect((await askWho()).status).toBe(200);
  await service.call("POST", "/api/plugins/vantrel/auth/logout");
  // Clears what came before, so that the empty list below shows that the service answers by itself
  // when nobody is signed in.
  platform.calls.splice(0);
  expect(await askWho()).toMatchObject({ status: 401, body: { code: "UNAUTHORIZED" } });
  expect(platform.calls).toEqual([]);
});

test("an address at which something else answers is told from a platform that refuses", async () => {
  const start = (backendBaseUrl: string) =>
    service.call("POST", "/api/plugins/vantrel/auth/start", { backendBaseUrl });
  // The service's own address does answer, but not as a platform. The refusal below comes from a
  // real one, so the status is the same and only the code tells them apart.
  expect(await start(service.origin)).toMatchObject({ status: 502, body: { code: "NO_PLATFORM" } });
  platform.failNext("authProxyDeviceCode", { status: 403, body: '{"message":"closed"}' });
  expect(await start(platform.cloudUrl)).toMatchObject({ status: 502, body: { code: "API_ERROR" } });
});

test("a platform is trusted when the system trusts whoever vouches for it", async () => {
  const encrypted = await startPlatform({ https: true });
  const certificate = join(import.meta.dirname, "..", "stand-ins", "platform", "untrusted.pem");
  // The certificate is handed over in the environment, so it has to be there when the service
  // starts.
  const trusting = await startService({ env: { SSL_CERT_FILE: certificate } });
  const start = ({ call }: TestService) =>
    call("POST", "/api/plugins/vantrel/auth/start", { backendBaseUrl: encrypted.cloudUrl });
  expect((await start(trusting)).body.status).toBe("authorization_pending");
  // The shared service was started without that certificate and fails at the same address, so it
  // was the certificate that made the difference.
  expect(await start(service)).toMatchObject({ status: 502, body: { code: "API_ERROR" } });
  await trusting.stop();
  await encrypted.close();
});
