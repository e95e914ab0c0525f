/** The files of a project in the real window: found, read, renamed and deleted. */
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { prompt } from "../e2e/conversation.ts";
import { startProgram } from "../e2e/program.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";

givenDisplay();

test("files open beside the page, and what the user does to them is what happens on the disk", async () => {
  const { page, home, end } = await startProgram({ agent: standInAgent() });
  // Registered right after the start, so the program is ended even if a later step fails.
  onTestFinished(end);
  const folder = join(home, "珊瑚 reefs #1 50%");
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text);
  mkdirSync(join(folder, "src"), { recursive: true });
  mkdirSync(join(folder, "gone"));
  write("notes.md", "# Notes\n\nThe north side recovers first.");
  write("src/site & plan.ts", "const depth = 12;");
  write("empty.txt", "");
  // The quoted comma must not split the cell. At 17 bytes a row this makes about 850 kB, so the
  // table is also tried with many rows.
  write("sites.csv", `site,cover\n${'"reef, north",12\n'.repeat(50_000)}`);
  write("damaged.png", "no picture");
  writeFileSync(join(folder, "damaged.txt"), Buffer.from([0, 1, 2, 0, 0]));

  const { apiBase, rawBase } = await page.evaluate(async () => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    await desktop.whenServerReady();
    return { apiBase: desktop.apiBase, rawBase: desktop.fs.rawBase };
  });
  const secret = `${rawBase}?root=${encodeURIComponent(folder)}&path=notes.md`;
  // The page tries to read a project file, the service and the window around it. A blocked fetch
  // rejects and a forbidden look at the parent throws, and both leave "refused"; whatever succeeds
  // would show up as other words in the joined answer.
  write(
    "page.html",
    `<p>waiting</p><script>
      const asks = ${JSON.stringify([secret, `${apiBase}/api/workspaces`])}
        .map((url) => fetch(url).then((answer) => answer.text()).then((text) => "read " + text, () => "refused"));
      let host = "refused";
      try { host = typeof parent.desktop; } catch {}
      Promise.all([...asks, host]).then((answers) => {
        document.querySelector("p").textContent = answers.join();
      });
    </script>`,
  );
  await createAcpApiClient({ baseUrl: apiBase }).createWorkspace({ name: "Reefs", path: folder });
  // The project was created through the service and not in the window, which shows it after
  // loading again.
  await page.reload();
  const file = (name: string) => page.getByRole("treeitem", { name, exact: true });
  const viewer = page.getByRole("complementary", { name: "Files" });
  await page.getByRole("button", { name: "Reefs", exact: true }).hover();
  await page.getByRole("navigation", { name: "Projects" }).getByRole("button", { name: "Files" }).click();

  // Nothing is kept free for what isn't there.
  const { width = 0, x = 0 } = (await page.getByRole("main").boundingBox()) ?? {};
  // With no file open, the main part must reach the right edge of the window, give or take 20
  // pixels.
  expect(x + width).toBeGreaterThan((await page.evaluate(() => innerWidth)) - 20);
  await file("notes.md").click();
  await viewer.getByText("The north side recovers first.").waitFor();
  // The file is changed behind the program's back, and "Refresh" must reach the open tab as well
  // as the list.
  write("notes.md", "The south side is slower.");
  await page.getByRole("button", { name: "Refresh" }).click();
  await viewer.getByText("The south side is slower.").waitFor();
  await file("src").click();
  await file("site & plan.ts").click();
  await viewer.getByText("const depth = 12;").waitFor();
  await file("sites.csv").click();
  await viewer.getByRole("gridcell", { name: "reef, north" }).first().waitFor();
  await file("damaged.txt").click();
  await viewer.getByText("not supported for preview").waitFor();
  await file("damaged.png").click();
  await viewer.getByText("may be damaged").waitFor();
  await file("page.html").click();
  await viewer.frameLocator("iframe").getByText("refused,refused,refused").waitFor();

  // The border follows the pointer over the page, too.
  const edge = async () => Math.round((await viewer.boundingBox())?.x ?? 0);
  const border = (await page.getByRole("separator").boundingBox()) ?? { x: 0, width: 0 };
  await page.mouse.move(border.x + border.width / 2, 400);
  await page.mouse.down();
  // The pointer goes 200 pixels to the left and then 150 back. The way back leads over the viewer,
  // whose iframe would swallow the moves if nothing prevented it, and the edge would stay at its
  // leftmost place.
  await page.mouse.move(border.x - 200, 400, { steps: 5 });
  const leftmost = await edge();
  await page.mouse.move(border.x - 50, 400, { steps: 5 });
  await page.mouse.up();
  expect(await edge()).toBeGreaterThan(leftmost + 50);

  const choose = async (name: string, action: string) => {
    await file(name).hover();
    await file(name).locator("../..").getByRole("button", { name: "More actions" }).click();
    await page.getByRole("menuitem", { name: action }).click();
  };
  const rename = async (name: string, newName: string) => {
    await choose(name, "Rename");
    await page.getByRole("textbox", { name: "Rename" }).fill(newName);
    await page.keyboard.press("Enter");
  };
  // The name is taken. The rename must fail and leave the text of "notes.md" alone, and
  // "empty.txt" must still be there for the next attempt.
  await rename("empty.txt", "notes.md");
  await page.getByText("Rename failed").waitFor();
  expect(readFileSync(join(folder, "notes.md"), "utf8")).toBe("The south side is slower.");
  await rename("empty.txt", "still empty.txt");
  await file("still empty.txt").waitFor();

  rmSync(join(folder, "gone"), { recursive: true });
  // The list still shows the folder that has just been removed, so opening it has to end in a
  // message; the row goes with the next refresh.
  await file("gone").click();
  await page.getByText("Unable to read directory").waitFor();
  await page.getByRole("button", { name: "Refresh" }).click();
  await file("gone").waitFor({ state: "detached" });

  const question = page.getByRole("alertdialog");
  await choose("notes.md", "Delete");
  // Cancelling comes first, while the file is still there to prove that nothing was deleted.
  await question.getByRole("button", { name: "Cancel" }).click();
  await question.waitFor({ state: "detached" });
  expect(existsSync(join(folder, "notes.md"))).toBe(true);
  await choose("notes.md", "Delete");
  await question.getByRole("button", { name: "Delete" }).click();
  await viewer.getByRole("tab", { name: "notes.md" }).waitFor({ state: "detached" });
  expect(existsSync(join(folder, "notes.md"))).toBe(false);
  // The row that had the focus is gone with its file. The focus must move to a neighbour, here
  // "page.html", and not be lost to the body.
  const hasFocus = () => file("page.html").evaluate((row) => row === document.activeElement);
  await expect.poll(hasFocus).toBe(true);

  // What the viewer covers hears no key.
  await viewer.getByRole("button", { name: "Fullscreen" }).click();
  // With no button focused, the keys go to the page as a whole, where a covered prompt might pick
  // them up. It must still be empty at the end.
  await viewer.getByRole("button", { name: "Exit fullscreen" }).blur();
  await page.keyboard.type("unseen");
  await page.keyboard.press("Escape");
  // "exact" matters here, since "Fullscreen" would also match "Exit fullscreen".
  await viewer.getByRole("button", { name: "Fullscreen", exact: true }).waitFor();
  expect((await prompt(page).innerText()).trim()).toBe("");
});
