/** The pages' way to the platform, with the real service in between. */
import { request as httpRequest } from "node:http";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { ToolClientProvider } from "#vantrel-sdk/tool-client-provider.ts";
import { startService, type TestService } from "../fixtures/service.ts";
import { type StandInPlatform, startPlatform } from "../stand-ins/platform.ts";

let platform: StandInPlatform;
let service: TestService;
beforeAll(async () => {
  platform = await startPlatform();
  service = await startService();
  await signIn(platform.cloudUrl);
});
afterAll(async () => {
  await service?.stop();
  await platform?.close();
});
beforeEach(() => void platform.calls.splice(0));

/** As another program of the platform's does it. */
async function signIn(backendBaseUrl: string) {
  const credentialsPath = join(service.home, ".vantrel", "config.json");
  const provider = new ToolClientProvider({ credentialsPath });
  await provider.logout();
  await provider.login({ backendBaseUrl, username: "practice", password: "practice" });
}

const PROXY = "/api/plugins/vantrel/proxy";
const askWho = () => service.call("GET", `${PROXY}/api/v1/user/detail`);

test("a call takes the user's keys along, and nothing else of the page's; it is one request", async () => {
  await askWho();
  platform.calls.splice(0);
  const cookie = { cookie: "session=page", "accept-language": "en" };
  const { status, body } = await service.call("GET", `${PROXY}/api/v1/user/detail`, undefined, cookie);
  expect([status, body.data.id]).toEqual([200, "user-1"]);
  expect(platform.calls).toHaveLength(1);
  expect(platform.calls[0]?.headers).toMatchObject({ cookie: "tenant_id=tenant-1", "accept-language": "en" });
});

test("a token that is refused before its time is renewed once, and only then does the page hear of it", async () => {
  platform.accounts.revokeAccess();
  const body = { page_num: 1, page_size: 10 };
  const jobs = await service.call("POST", `${PROXY}/api/v1/train_job/list`, body);
  expect(jobs.status).toBe(200);
  expect(platform.calls.map(({ status }) => status)).toEqual([401, 200, 200]);
  expect(platform.calls.at(-1)?.fields).toMatchObject(body);

  platform.failNext("usersGetCurrent", { status: 401 });
  platform.failNext("usersGetCurrent", { status: 401, body: '{"message":"out"}' });
  expect((await askWho()).status).toBe(401);
});

test("a sign-in that the platform has ended is none, and the next one begins anew", async () => {
  platform.accounts.revokeAccess();
  platform.failNext("authProxyRefresh", { status: 401, body: '{"message":"ended"}' });
  expect((await askWho()).status).toBe(401);
  const { body } = await service.call("GET", "/api/plugins/vantrel/install/status");
  expect(body).toMatchObject({ authorized: false, edition: "cloud" });
  const start = { backendBaseUrl: platform.cloudUrl };
  const begun = await service.call("POST", "/api/plugins/vantrel/auth/start", start);
  expect(begun.body.status).toBe("authorization_pending");
  await signIn(platform.cloudUrl);
});

test("what leads elsewhere, or comes from elsewhere, never reaches the platform", async () => {
  const raw = (path: string, headers = {}) =>
    new Promise<number | undefined>((resolve) => {
      httpRequest(service.origin, { path: PROXY + path, headers }, (answer) => {
        answer.resume();
        resolve(answer.statusCode);
      }).end();
    });
  const paths = ["/api/v3/x", "/", "", "/discovery", "/api/v1/../../device", "/api/v1/%2e%2e/%2E%2e/device"];
  const hidden = ["/api/v1/..%2f..%2fdevice", "/api/v1/x%5c..", "/api/v1/x\\..\\y", "/api/v1/.%2e/auth"];
  for (const path of [...paths, ...hidden]) expect([400, 403, 404], path).toContain(await raw(path));
  const foreign = { origin: "https://evil.example", "sec-fetch-site": "cross-site" };
  expect(await raw("/api/v1/user/detail", foreign)).toBe(403);
  expect(platform.calls).toEqual([]);
});

test("a transfer that breaks off is no whole file", async () => {
  const text = "x".repeat(5_000_000);
  platform.failNext("filesDownload", { body: text, cutAfter: 4_000_000, contentType: "text/plain" });
  const file = await fetch(`${service.origin}${PROXY}/api/v1/file/download/eA`);
  expect([file.status, file.headers.get("content-type")]).toEqual([200, "text/plain"]);
  await expect(file.text()).rejects.toThrow();
});

test("a platform that is away is told apart from a sign-in that is missing", async () => {
  await platform.goAway();
  expect(await askWho()).toMatchObject({ status: 502, body: { code: "NETWORK_UNREACHABLE" } });
  await platform.comeBack();
  expect((await askWho()).status).toBe(200);
  await service.call("POST", "/api/plugins/vantrel/auth/logout");
  platform.calls.splice(0);
  expect(await askWho()).toMatchObject({ status: 401, body: { code: "UNAUTHORIZED" } });
  expect(platform.calls).toEqual([]);
});

test("a platform is trusted when the system trusts whoever vouches for it", async () => {
  const encrypted = await startPlatform({ https: true });
  const certificate = join(import.meta.dirname, "..", "stand-ins", "platform", "untrusted.pem");
  const trusting = await startService({ env: { SSL_CERT_FILE: certificate } });
  const start = ({ call }: TestService) =>
    call("POST", "/api/plugins/vantrel/auth/start", { backendBaseUrl: encrypted.cloudUrl });
  expect((await start(trusting)).body.status).toBe("authorization_pending");
  expect(await start(service)).toMatchObject({ status: 502, body: { code: "API_ERROR" } });
  await trusting.stop();
  await encrypted.close();
});
