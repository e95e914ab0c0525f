/** What stands at the right of a conversation while an agent works: its files, its lists and what plug-ins add. */
import { execFileSync } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, expect, test } from "vitest";
import { openPages, type Pages } from "../app/pages.ts";
import { prompt, send, turnEnd } from "../e2e/conversation.ts";
import { seriousFaults } from "../fixtures/accessibility.ts";
import { scratchFolder } from "../fixtures/service.ts";

/**
 * All tests here share this home, the project folder in it and the running service, so a file that
 * one test writes is still there for the next. Only the browser page is new for each.
 */
const home = scratchFolder();
/**
 * Letters outside ASCII, spaces, "#" and "%" all need escaping in an address. Left as it is, "#"
 * would cut the path short, and a bare "%" at the end can't be decoded.
 */
const folder = join(home, "珊瑚 reefs #1 50%");
let pages: Pages;
let page: Page;

// The folder comes first, since git runs inside it. The branch is named here because git's default
// depends on the machine's settings, and the panel is expected to show "survey".
beforeAll(async () => {
  mkdirSync(folder);
  execFileSync("git", ["init", "--quiet", "--initial-branch=survey"], { cwd: folder });
  pages = await openPages({ home, files: true, pluginScreens: join(import.meta.dirname, "reef-plugin.tsx") });
});
// Closing the whole context also drops the storage and any second page opened in it, so no test
// inherits tabs. The page is unset if the first one never opened.
afterEach(() => page?.context().close());
afterAll(() => pages?.close());

/**
 * These are functions because "page" is assigned anew by each test, and once in the middle of the
 * last one. A locator kept in a constant would go on pointing at a closed page.
 */
const viewer = () => page.getByRole("complementary", { name: "Files" });
const tab = (name: string) => viewer().getByRole("tab", { name, exact: true });
const panel = () => page.getByRole("complementary", { name: "About this conversation" });
const write = (name: string, text: string) => writeFileSync(join(folder, name), text);

/** A conversation in the project, on screen. */
async function openConversation(project = { name: "Reefs", path: folder }): Promise<string> {
  const { body: known } = await pages.service.call("GET", "/api/workspaces");
  // A project is recognised by its path, so it is created once and found again by the later tests.
  // The name counts only at the first call.
  const found = known.find(({ path }: { path: string }) => path === project.path);
  const { id } = found ?? (await pages.service.call("POST", "/api/workspaces", project)).body;
  const { body } = await pages.service.call("POST", "/api/conversations", {
    type: "acp",
    name: "Which reefs recover fastest?",
    extra: { backend: "stand-in", workspace: project.path, workspaceId: id },
  });
  // This is a route and not a full address, so it can be opened directly or put behind "#" in a
  // page that already runs.
  return `/conversation/${body.id}`;
}

/**
 * One instruction must stay on one line, which JSON.stringify sees to. The spread comes last, so a
 * caller's own "sessionUpdate" replaces the default: with "tool_call" a call begins, without it a
 * known call is updated.
 */
const toolCall = (update: object) =>
  `update ${JSON.stringify({ sessionUpdate: "tool_call_update", ...update })}`;

test("a file grows in its tab while the agent writes it, and ends as it is on the disk", async () => {
  page = await pages.open(await openConversation());
  const path = join(folder, "report.txt");
  // Called without content, the key is undefined and JSON.stringify leaves it out, so the first
  // message names the path and no text.
  const writing = (content?: string) => ({ toolCallId: "w", rawInput: { file_path: path, content } });
  // Each "until heard-N" has its marker file further down, written only once the stage before has
  // been seen. So no stage can pass before the test has looked at it.
  await send(
    page,
    [
      toolCall({
        ...writing(),
        sessionUpdate: "tool_call",
        title: "Write",
        kind: "edit",
        status: "in_progress",
      }),
      "until heard-0",
      toolCall(writing("north")),
      "until heard-1",
      toolCall(writing("north and south")),
      "until heard-2",
      "run printf 'stored by the agent' > report.txt",
      toolCall({ toolCallId: "w", status: "completed" }),
      "until heard-3",
      "run true",
    ].join("\n"),
  );
  // The wait begins before the click, or a quick answer could arrive unnoticed.
  const missing = page.waitForResponse((answer) => answer.status() === 404);
  await page.locator("[data-step]").getByRole("button", { name: "report.txt", exact: true }).click();
  // Nothing has been written yet, which is no failure.
  await missing;
  // count() doesn't wait. A timer and then a frame give the page time to act on the 404, or the
  // check for "Retry" could pass before anything was drawn.
  await page.evaluate(() => new Promise((drawn) => setTimeout(() => requestAnimationFrame(drawn))));
  expect(await viewer().getByRole("button", { name: "Retry" }).count()).toBe(0);
  write("heard-0", "");
  await viewer().getByText("north").waitFor();
  // The text still comes from the tool call here. "Download" is expected only after the agent has
  // stored the file.
  expect(await viewer().getByRole("button", { name: "Download" }).count()).toBe(0);
  write("heard-1", "");
  await viewer().getByText("north and south").waitFor();
  write("heard-2", "");
  await viewer().getByText("stored by the agent").waitFor();
  await viewer().getByRole("button", { name: "Download" }).waitFor();
  // The file changes before the marker lets the agent go on, and "run true" writes nothing. The
  // new text can therefore only come from reading the disk again.
  write("report.txt", "changed by somebody else");
  write("heard-3", "");
  await viewer().getByText("changed by somebody else").waitFor();
  await turnEnd(page);
});

test("the panel tells what is to do, who helps, what came out and where it comes from; a stop stops it", async () => {
  page = await pages.open(await openConversation());
  const search = { toolCallId: "s", title: "web_search", kind: "search", status: "completed" };
  const text = JSON.stringify({ organic: [{ title: "Recovery", link: "https://reefs.org/recovery" }] });
  // Two of the five plan entries carry "+", which gives "2/5" here and "2 completed" below. The
  // closing "silence" leaves the turn open, so there is something to stop.
  await send(
    page,
    [
      "plan +Read; +Count; >Compare; Write; Draw",
      "subagent surveyor Forty sites were counted.",
      "write a.md A",
      "write b.csv B",
      "write c.py C",
      toolCall({
        ...search,
        sessionUpdate: "tool_call",
        content: [{ type: "content", content: { type: "text", text } }],
      }),
      "silence",
    ].join("\n"),
  );
  for (const words of [
    "survey",
    "Tide: low",
    "2/5",
    "Compare",
    "1 done",
    "a.md",
    "b.csv",
    "c.py",
    "Recovery",
    "Charts",
  ])
    await panel().getByText(words, { exact: true }).waitFor();
  const spinner = panel().locator(".animate-spinner");
  // One spinner is expected while "Compare" is under way. After the stop there must be none,
  // although the plan itself was never updated.
  await expect.poll(() => spinner.count()).toBe(1);
  await page.getByRole("button", { name: "Stop" }).click();
  await panel().getByText("Task stopped").waitFor();
  expect(await spinner.count()).toBe(0);

  await panel().getByRole("button", { name: "2 completed" }).click();
  await panel().getByText("Count", { exact: true }).waitFor();
  await panel()
    .getByRole("button", { name: /0 running/ })
    .click();
  // A pattern, unlike a plain string, minds capitals: the script says "surveyor", the button must
  // say "Surveyor".
  await viewer()
    .getByRole("button", { name: /Surveyor/ })
    .click();
  await viewer().getByRole("article").getByText("Forty sites were counted.").waitFor();

  expect(await seriousFaults(page, "body")).toEqual([]);

  // In a narrow window the viewer becomes a dialog. It has to be closed before the panel can be
  // reached, and a file chosen there opens in a dialog again.
  await page.setViewportSize({ width: 600, height: 800 });
  await page.getByRole("dialog").waitFor();
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Expand information panel" }).click();
  await panel().getByRole("button", { name: "c.py" }).click();
  // Without "exact", "C" would match any text with a "c" in it, the file's name included.
  await page.getByRole("dialog", { name: "c.py" }).getByText("C", { exact: true }).waitFor();
});

test("a comment on a changed line and a file's name go into the prompt", async () => {
  page = await pages.open(await openConversation());
  await prompt(page).fill("write depth.py print(12)\nsay Done.");
  await page.getByRole("button", { name: "Send" }).click();
  await page.getByRole("main").getByRole("button", { name: "Review" }).click();
  await viewer().getByText("print").hover();
  await viewer().getByRole("button", { name: "Comment on line" }).click();
  await viewer().getByRole("textbox").fill("In metres?");
  await viewer().getByRole("button", { name: "Add to chat" }).click();
  // The agent wrote a single line, print(12), so the comment must point at L1. The pattern accepts
  // any white space between the reference and the words.
  await expect.poll(() => prompt(page).innerText()).toMatch(/depth\.py#L1\s+In metres\?/);
  await expect.poll(() => prompt(page).evaluate((field) => field.matches(":focus"))).toBe(true);

  await page.getByRole("button", { name: "Reefs", exact: true }).hover();
  await page.getByRole("navigation", { name: "Projects" }).getByRole("button", { name: "Files" }).click();
  const file = page.getByRole("treeitem", { name: "depth.py" });
  await file.hover();
  // The button isn't inside the tree item, so the search starts two elements further up.
  await file.locator("../..").getByRole("button", { name: "More actions" }).click();
  await page.getByRole("menuitem", { name: "Add to conversation" }).click();
  // The earlier comment must still stand before the name: adding a file appends to the prompt and
  // replaces nothing.
  await expect.poll(() => prompt(page).innerText()).toMatch(/In metres\?\s*@?depth\.py/);
  await expect.poll(() => prompt(page).evaluate((field) => field.matches(":focus"))).toBe(true);
});

test("a plug-in adds a page, a preview and rows of its own, and its page keeps its state", async () => {
  write("dive.ipynb", "{}");
  page = await pages.open(await openConversation());
  // The service doesn't know this plug-in, and would have it switched off.
  const reefs = { id: "reefs", installed: true, enabled: true, togglable: false };
  // The route answers only requests made from now on, hence the reload after it.
  await page.route("**/api/plugins", (route) => route.fulfill({ json: { plugins: [reefs] } }));
  await page.reload();
  await send(
    page,
    `${toolCall({ sessionUpdate: "tool_call", toolCallId: "m", title: "Draw a map" })}\nsilence`,
  );
  // This click raises the count to 1. Finding "Buoys: 1" below, after another tab and a collapsed
  // panel, shows that the page wasn't built afresh.
  await viewer().getByRole("button", { name: "Buoys: 0" }).click();
  const chooser = page.waitForEvent("filechooser");
  await viewer().getByRole("button", { name: "Upload file" }).click();
  // The file that fails stands in the middle, so the third one shows that the rest still goes
  // through. Each holds just its own name, so nothing large is sent.
  const files = ["north.csv", "too-large.bin", "south.csv"].map((name) => ({
    name,
    mimeType: "",
    buffer: Buffer.from(name),
  }));
  await (await chooser).setFiles(files);
  for (const told of ["Uploaded north.csv", "Failed to upload too-large.bin", "Uploaded south.csv"])
    await page.getByText(told).waitFor();
  await viewer().getByRole("treeitem", { name: "south.csv" }).waitFor();

  await page.keyboard.press("Control+Shift+F");
  await page.getByRole("dialog").getByRole("treeitem", { name: "dive.ipynb" }).click();
  await viewer().getByText("Pages of dive.ipynb").waitFor();
  await viewer().getByRole("button", { name: "Collapse side panel" }).click();
  await page.getByRole("button", { name: "Show side panel" }).click();
  await tab("Reef map").click();
  await viewer().getByRole("button", { name: "Buoys: 1" }).waitFor();
  await viewer().getByRole("button", { name: "New tab" }).click();
  // A page that is already open can't be opened a second time.
  expect(await page.getByRole("menuitem", { name: "Reef map" }).getAttribute("aria-disabled")).toBe("true");
});

test("tabs are back after a restart and stay with their project, and a full storage breaks no click", async () => {
  write("notes.txt", "The north side");
  write("depths.txt", "Twelve metres");
  mkdirSync(join(home, "other"), { recursive: true });
  const other = await openConversation({ name: "Other", path: join(home, "other") });
  const own = await openConversation();
  page = await pages.open(own);
  const context = page.context();
  const openFile = async (name: string) => {
    await page.keyboard.press("Control+Shift+F");
    await page.getByRole("textbox", { name: "Search files" }).pressSequentially(name);
    await page.getByRole("dialog").getByRole("treeitem", { name }).waitFor();
    // Index 1 is the second item. Once it has gone, the search has narrowed to one result, and the
    // arrow key can't land on another file.
    await page.getByRole("treeitem").nth(1).waitFor({ state: "detached" });
    await page.keyboard.press("ArrowDown");
    await page.keyboard.press("Enter");
  };
  await page.getByRole("button", { name: "Show side panel" }).click();
  await viewer().waitFor();
  await openFile("notes.txt");
  await viewer().getByText("The north side").waitFor();
  // The program begins with the welcome page.
  const [start] = page.url().split("#");
  // A new page in the same context keeps local storage but loses memory and session storage, much
  // as a restart does.
  await page.close({ runBeforeUnload: false });
  page = await context.newPage();
  await page.goto(start ?? "");
  await prompt(page).waitFor();
  expect(await viewer().count()).toBe(0);
  // Only the part behind "#" changes, so the program moves to the conversation without loading
  // again.
  await page.evaluate((hash) => location.assign(hash), `#${own}`);
  await viewer().getByText("The north side").waitFor();

  await page.evaluate(() => {
    // From here on every write to local or session storage in this page throws, as when it is
    // full. A reload would undo this, so the test moves on by "#" alone.
    Storage.prototype.setItem = () => {
      throw new DOMException("full", "QuotaExceededError");
    };
  });
  await openFile("depths.txt");
  await viewer().getByText("Twelve metres").waitFor();
  await tab("notes.txt").click();
  await viewer().getByText("The north side").waitFor();

  await page.evaluate((hash) => location.assign(hash), `#${other}`);
  await viewer().waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Show side panel" }).click();
  // The other project has had no file opened, so its side panel must come up without the tabs of
  // the first.
  expect(await viewer().getByRole("tab").count()).toBe(0);
});
