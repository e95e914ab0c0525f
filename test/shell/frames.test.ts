/*
 * Checks what separates the program's own page from the frames inside it, in a real browser. The
 * program's pages come from `test-app:`, its files from `test-files:`, and foreign pages from a
 * small HTTP server on this machine. Pages report by messages that the top page's preload passes
 * to the host, where the tests collect them. All tests share one browser, so cookies and open
 * windows outlast the test that made them.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { EmbeddedPageEvent } from "#shell/port.ts";
import { givenProgram } from "./given-program.ts";

const program = givenProgram();
const FILE = "test-files://w/?path=secret";
let site: Server;
let siteUrl: string;
/** Where the browser got the last file. */
let fileServer: string | undefined;

beforeAll(async () => {
  program.shell.schemes.handle("test-files", async ({ url, headers }) => {
    // Kept so that a test can ask the same server from outside the browser.
    fileServer = headers.host;
    return { status: 200, headers: { "access-control-allow-origin": "*" }, body: `secret of ${url}` };
  });
  // A page without a text of its own is titled with the cookie it was asked with, or "new" without
  // one, and sets a cookie naming its own path. Each title thus tells which page this browser
  // session fetched before it.
  site = createServer((request, response) => {
    response.setHeader("content-type", "text/html");
    response.setHeader("set-cookie", `last=${request.url}`);
    if (request.url === "/unframed") response.setHeader("x-frame-options", "DENY");
    response.end(program.pages[request.url ?? ""] ?? `<title>${request.headers.cookie ?? "new"}</title>`);
  });
  await new Promise<void>((resolve) => site.listen(0, "127.0.0.1", resolve));
  siteUrl = `http://127.0.0.1:${(site.address() as AddressInfo).port}`;
});
afterAll(() => site.close());

/** A script that tries everything a page may have and sends home what it got. */
function spy(name: string): string {
  // The address under which the browser itself asks for the file, as pages can't fetch it by its
  // `test-files:` name here.
  const file = program.shell.schemes.browserUrl(FILE);
  // `bridge` and `__host` are looked at before anything else runs, and the setter notices a later
  // arrival. The file is then asked for twice, by the document and by a worker. The worker gets
  // the source text of `read`, in which the address already stands, since it shares no variables
  // with the page.
  return `<script>
    const found = { name: "${name}", bridge: typeof bridge, link: typeof __host };
    // Some documents run before the browser tells of them, and may lie in wait for what is put into them.
    Reflect.defineProperty(globalThis, "__host", { set() { found.link = "came later"; } });
  </script>
  <script type="module">
    const read = () => fetch("${file}").then((answer) => answer.text(), () => "refused");
    const code = "(" + (async (read) => postMessage(await read())) + ")(" + read + ")";
    const worker = new Worker(URL.createObjectURL(new Blob([code])));
    const byWorker = new Promise((resolve) => { worker.onmessage = ({ data }) => resolve(data); });
    top.postMessage({ ...found, file: await read(), byWorker: await byWorker }, "*");
  </script>`;
}

/**
 * The ampersands go first. The other way round, a quote would become `&quot;` and then
 * `&amp;quot;`.
 */
const inline = (html: string) => html.replaceAll("&", "&amp;").replaceAll('"', "&quot;");

test("only the program's own top page reaches the host, and only its own documents read its files", async () => {
  const reports: Record<string, unknown>[] = [];
  program.shell.windows.on("found", (_window, report: Record<string, unknown>) => reports.push(report));
  program.pages["/same"] = spy("same origin");
  program.pages["/foreign"] = spy("foreign");
  program.pages["/"] = `${spy("top")}
    <iframe src="/same"></iframe>
    <iframe src="${siteUrl}/foreign"></iframe>
    <iframe sandbox="allow-scripts" srcdoc="${inline(spy("sandboxed"))}"></iframe>
    <iframe src="data:text/html,${encodeURIComponent(spy("inline"))}"></iframe>
    <iframe id="file" src="${program.shell.schemes.browserUrl(FILE)}"></iframe>`;
  // Only the top page has `shell`, so frames post their findings to it and this listener sends
  // them on.
  const window = await program.open("test-app://bundle/", {
    preload: `window.bridge = shell; addEventListener("message", ({ data }) => shell.send("found", data));`,
  });
  // Five documents run the spy. The frame `#file` loads the file itself and reports nothing.
  await vi.waitFor(() => expect(reports).toHaveLength(5));

  const secret = `secret of ${FILE}`;
  const seen = (name: string) => reports.find((report) => report.name === name);
  expect(seen("top")).toMatchObject({ bridge: "object", file: secret, byWorker: secret });
  expect(seen("same origin")).toMatchObject({ bridge: "undefined", link: "undefined", file: secret });
  for (const name of ["foreign", "sandboxed", "inline"]) {
    const nothing = { bridge: "undefined", link: "undefined", file: "refused", byWorker: "refused" };
    expect(seen(name), name).toMatchObject(nothing);
  }
  const user = await program.user(window);
  // Own documents may fetch the file, but as a document in a frame it isn't shown.
  expect(await user.frameLocator("#file").locator("body").textContent()).toBe("Forbidden");

  // This request comes from the test's process, not from the browser, and naming the file in a
  // header gets it nothing.
  const stranger = await fetch(`http://${fileServer}/`, {
    headers: { "x-shell-address": encodeURIComponent(FILE), "x-shell-secret": "0".repeat(64) },
  });
  expect([stranger.status, await stranger.text()]).toEqual([403, ""]);

  // Where the program lets its page go, the host stays behind.
  await user.goto(`${siteUrl}/foreign`);
  // Two `typeof` results joined, so neither name may exist in the foreign page.
  expect(await window.evaluate("typeof bridge + typeof __host")).toBe("undefinedundefined");
  const file = program.shell.schemes.browserUrl(FILE);
  // The same window read the file a moment ago; what counts is the page it shows now.
  expect(await window.evaluate(`fetch("${file}").then(() => "served", () => "refused")`)).toBe("refused");
});

test("embedded pages have their own way back, cookies and errors", async () => {
  const events: string[] = [];
  // A navigation becomes one line of address, title and whether one can go back and forward. The
  // end of a load becomes "loaded" or the error with its number.
  program.shell.windows.on("event", (_window, event: EmbeddedPageEvent) => {
    if (event.type === "loaded") events.push("loaded");
    else if (event.type === "failed") events.push(`${event.errorDescription} ${event.errorCode}`);
    else events.push([event.url, event.title, event.canGoBack, event.canGoForward].join(" "));
  });
  program.pages["/"] = `<iframe id="site"></iframe><iframe id="other"></iframe>`;
  const window = await program.open("test-app://bundle/", {
    preload: `window.embed = (id) => shell.embed(document.getElementById(id), (event) => shell.send("event", event));`,
  });
  // `void` makes the result undefined, so the two page objects stay in the window and needn't be
  // sent back.
  await window.evaluate(`void (window.page = embed("site"), window.other = embed("other"))`);
  const refusal = "net::ERR_BLOCKED_BY_RESPONSE -27";
  const script = "javascript:top.isTaken=true";
  // The order matters, as each step builds on the history and cookie of those before. The first
  // title is "new" although the test above had this site set a cookie in the top page, so embedded
  // pages keep theirs apart. Going back from /b to /a gives "last=/b", and /a can't go further
  // back but can go forward. A refused page has no title, hence the two spaces, yet counts as a
  // step in the history.
  const steps: [command: string, outcome: string[]][] = [
    [`page.load("${siteUrl}/a")`, [`${siteUrl}/a new false false`, "loaded"]],
    [`page.load("${siteUrl}/b")`, [`${siteUrl}/b last=/a true false`, "loaded"]],
    ["page.back()", [`${siteUrl}/a last=/b false true`, "loaded"]],
    ["page.forward()", [`${siteUrl}/b last=/a true false`, "loaded"]],
    ["page.reload()", [`${siteUrl}/b last=/b true false`, "loaded"]],
    [`page.load("${siteUrl}/unframed")`, [`${siteUrl}/unframed  true false`, refusal]],
    ["page.back()", [`${siteUrl}/b last=/unframed true true`, "loaded"]],
    [`other.load("${script}")`, [`${script}  false false`, "net::ERR_UNKNOWN_URL_SCHEME -302"]],
    [`other.load("${siteUrl}/unframed")`, [`${siteUrl}/unframed  true false`, refusal]],
  ];
  for (const [command, outcome] of steps) {
    events.length = 0;
    await window.evaluate(`void ${command}`);
    // Earlier events of the same step may show a state in between, so only the last two count.
    await vi.waitFor(() => expect(events.slice(-2), command).toEqual(outcome));
  }
  // The script would have set this on the top page had it run.
  expect(await window.evaluate("typeof isTaken")).toBe("undefined");
});

test("an embedded page has a window opened only for a user who has just acted", async () => {
  const opened: string[] = [];
  program.shell.windows.onWindowOpen((url) => opened.push(url));
  // The script asks for a window at load, before any click. The exact lists below prove that this
  // request never arrived.
  program.pages["/opens"] = `<script>window.open("https://a.test/unasked")</script>
    <button onclick="window.open('/asked')">open</button> <a target="_blank" href="https://a.test/link">link</a>`;
  program.pages["/around"] = `<iframe src="${siteUrl}/opens"></iframe>`;
  const user = await program.user(await program.open("test-app://bundle/around"));
  const frame = user.frameLocator("iframe");
  await frame.getByRole("button").click();
  await vi.waitFor(() => expect(opened).toEqual([`${siteUrl}/asked`]));
  await frame.getByRole("link").click();
  await vi.waitFor(() => expect(opened).toEqual([`${siteUrl}/asked`, "https://a.test/link"]));
  // Windows of earlier tests are still open, so the number of browser pages is compared with the
  // number of windows instead of 1.
  expect(user.context().pages()).toHaveLength(program.shell.windows.all().length);
});
