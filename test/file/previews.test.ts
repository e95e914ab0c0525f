/** A file of each kind in the real window: as it should be, empty, damaged, gone and far too large. */
import { chmodSync, mkdirSync, rmSync, truncateSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { findBrowser } from "#shell/chromium/find-browser.ts";
import { openFilesOf } from "../e2e/files.ts";
import { type RunningProgram, startProgram } from "../e2e/program.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { PATIENCE_MS } from "../fixtures/patience.ts";
import { pdfFile } from "../fixtures/pdf-file.ts";
import { scratchFolder, standInAgent } from "../fixtures/service.ts";

givenDisplay();

const ATOM = "ATOM      1  CA  ALA A   1       0.000   0.000   0.000  1.00  0.00           C  \n";
/**
 * The scene names its molecule relative to its own folder, so it needs the "good.pdb" that the
 * setup writes into the folder next to it.
 */
const SCENE = JSON.stringify({
  kind: "single",
  metadata: { version: "1", timestamp: "2026-01-01T00:00:00Z" },
  root: {
    kind: "root",
    children: [
      {
        kind: "download",
        params: { url: "../pdb/good.pdb" },
        children: [
          {
            kind: "parse",
            params: { format: "pdb" },
            children: [{ kind: "structure", params: { type: "model" } }],
          },
        ],
      },
    ],
  },
});
const PIXEL =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

/**
 * What stands in the viewer when the file is as it should be, by a selector, and what it says of a damaged one. Kinds
 * without the latter are read like "txt".
 */
const KINDS: Record<string, { good: string | Buffer; shows: string; damaged?: string }> = {
  txt: { good: "coral", shows: "text=coral", damaged: "not supported" },
  md: { good: "# Coral\n\n![reef](../png/good.png) [More](/txt/good.txt)", shows: "img[alt=reef]" },
  html: { good: "<p>coral", shows: "iframe" },
  csv: { good: 'site,cover\n"reef, north",12', shows: "[role=gridcell] >> text=reef, north" },
  vcf: { good: "##x\n#CHROM\tPOS\n1\t5", shows: "[role=columnheader] >> text=CHROM" },
  fasta: { good: ">reef\nACGT", shows: "text=4 bp" },
  png: { good: Buffer.from(PIXEL, "base64"), shows: "img", damaged: "can't be shown" },
  pdf: {
    good: pdfFile(["珊瑚", "coral", "coral", "kelp and kelp"]),
    shows: "img[src^=blob]",
    damaged: "can't be shown",
  },
  pdb: { good: ATOM, shows: "iframe:not(.invisible)", damaged: "can't be shown" },
  mvsj: { good: SCENE, shows: "iframe:not(.invisible)", damaged: "not valid JSON" },
  docx: { good: "PK", shows: "text=not supported" },
};
/** Without a graphics card the processor draws molecules. */
const DRAWING_MS = 3 * PATIENCE_MS;
/** What no text holds. */
const DAMAGE = Buffer.from([0, 1, 2, 0, 0, 7]);

const home = scratchFolder();
const folder = join(home, "珊瑚 reefs #1 50%");
let program: RunningProgram;
/**
 * Both this and the program are set in beforeAll, so they can be used only inside tests and in
 * functions called from them.
 */
let file: (name: string) => Locator;
const viewer = () => program.page.getByRole("complementary", { name: "Files" });

beforeAll(async () => {
  // Each kind is the name of a folder and the ending of the five files in it, for example
  // "csv/good.csv". The good files also serve one another: the Markdown one shows "png/good.png"
  // and links to "txt/good.txt".
  for (const [kind, { good }] of Object.entries(KINDS)) {
    mkdirSync(join(folder, kind), { recursive: true });
    const write = (name: string, content: string | Buffer) =>
      writeFileSync(join(folder, kind, `${name}.${kind}`), content);
    write("good", good);
    write("empty", "");
    write("damaged", DAMAGE);
    write("gone", good);
    write("huge", "");
    // Lengthening the file this way needs no data to be written, and on most file systems takes
    // hardly any room. 3 * 2 ** 30 bytes are the 3072 MB that the message must name.
    truncateSync(join(folder, kind, `huge.${kind}`), 3 * 2 ** 30);
  }
  writeFileSync(join(folder, "txt", "long.txt"), "coral\n".repeat(1000));
  // The files are all in place before the program starts, and it gets the same home, so the
  // project's path is known beforehand.
  program = await startProgram({
    home,
    agent: standInAgent(),
    env: { CHROME_PATH: browserThatDrawsMolecules() },
  });
  // The fewer points, the sooner they are drawn.
  await program.page.setViewportSize({ width: 1100, height: 500 });
  file = await openFilesOf(program.page, folder);
});
afterAll(() => program?.end());

test.each(Object.entries(KINDS))(
  "a %s file shows, or one sentence says why not",
  async (kind, { shows, damaged }) => {
    await file(kind).click();
    await expectIn(`good.${kind}`, shows);
    // Kinds without a sentence of their own stop after the good file.
    if (damaged) {
      await expectIn(`damaged.${kind}`, `text=${damaged}`);
      await expectIn(`empty.${kind}`, "text=This file is empty");
      // Just before the click, or the list has noticed.
      rmSync(join(folder, kind, `gone.${kind}`));
      await expectIn(`gone.${kind}`, "text=Unable to load file");
      await expectIn(`huge.${kind}`, "text=Too large to preview (3072 MB");
    }
    // This second click folds the folder again. The tests below count on that, as their first
    // click on a folder has to open it.
    await file(kind).click();
  },
);

async function expectIn(name: string, sign: string): Promise<void> {
  await file(name).click();
  // Until the new tab is selected, the sign could be found in the one shown before.
  await viewer().getByRole("tab", { name, selected: true }).waitFor();
  // Tabs that were looked at before are still there, out of sight.
  const frame = viewer().locator("iframe").filter({ visible: true }).contentFrame();
  const signs = [viewer(), frame].map((place) => place.locator(sign).filter({ visible: true }).first());
  // Some kinds are shown in the viewer itself, others inside an iframe, so both places are watched
  // at once. The first match is enough, and it fails only when neither has the sign in time.
  await Promise.any(signs.map((found) => found.waitFor({ timeout: DRAWING_MS })));
}

test("a tab is found as it was left, after a look at what a link in another one names", async () => {
  await file("txt").click();
  await expectIn("long.txt", "text=coral");
  const { x = 0, y = 0 } = (await viewer().boundingBox()) ?? {};
  // The wheel turns whatever lies under the pointer, so the pointer has to be over the text first.
  await program.page.mouse.move(x + 100, y + 200);
  await program.page.mouse.wheel(0, 3000);
  // Every line of the file says "coral", so only the line number reads exactly "1". Its distance
  // from the top of the window tells how far the text is scrolled, and is negative once the line
  // has left the top.
  const firstLine = () =>
    viewer()
      .getByText("1", { exact: true })
      .filter({ visible: true })
      .evaluate((line) => line.getBoundingClientRect().top);
  await expect.poll(firstLine).toBeLessThan(-2000);
  const place = await firstLine();
  await file("txt").click();
  await file("md").click();
  await expectIn("good.md", "h1");
  // The link leads from the project's root to "txt/good.txt" and opens it in a tab of its own,
  // which covers the long text.
  await viewer().getByRole("button", { name: "More" }).click();
  await viewer().getByRole("tab", { name: "good.txt", selected: true }).waitFor();
  await viewer().getByRole("tab", { name: "long.txt" }).click();
  // The same pixel as before is expected, not just somewhere near it.
  await expect.poll(firstLine).toBe(place);
  await file("md").click();
});

test("a picture that is drawn anew is seen anew", async () => {
  await file("png").click();
  await expectIn("damaged.png", "text=can't be shown");
  // The name stays the same and only the bytes change, so a picture or a failure remembered by
  // name would still show the old state.
  writeFileSync(join(folder, "png", "damaged.png"), KINDS.png?.good ?? "");
  await program.page.getByRole("button", { name: "Refresh" }).click();
  await viewer().getByRole("img", { name: "damaged.png" }).waitFor();
});

test("a PDF is drawn without fonts of its own, searched, and never looks anything up outside", async () => {
  const { page } = program;
  const asked: string[] = [];
  // Listening starts before the PDF is opened, and the addresses are judged at the very end, when
  // searching, copying and reloading have had their chance to ask for something.
  page.on("request", (request) => asked.push(request.url()));
  await file("pdf").click();
  await expectIn("good.pdf", "img[src^=blob]");
  // This runs inside the page and can use nothing from the test around it. Every fourth value is a
  // pixel's red and the third after it its opacity. A pixel of 20, 20, 20, 255 counts as ink, but
  // an empty one of 0, 0, 0, 0 doesn't, though its red is low too.
  const inkOf = (picture: HTMLImageElement) => {
    const { width, height } = picture;
    const canvas = Object.assign(document.createElement("canvas"), { width, height }).getContext("2d");
    canvas?.drawImage(picture, 0, 0, width, height);
    const { data } = canvas?.getImageData(0, 0, width, height) ?? { data: [] };
    return data.some((value, at) => at % 4 === 0 && value < 100 && data[at + 3] === 255);
  };
  const firstPage = viewer().locator("img[src^=blob]").first();
  await expect.poll(() => firstPage.evaluate(inkOf)).toBe(true);

  const pageField = viewer().getByRole("textbox", { name: "Page" });
  await viewer().getByRole("button", { name: "Search" }).click();
  await page.keyboard.type("kelp");
  await page.keyboard.press("Enter");
  // "kelp" stands twice on the fourth page and nowhere else, hence two matches and page 4 below.
  await viewer().getByText("1 / 2").waitFor();
  await viewer().getByRole("button", { name: "Close", exact: true }).click();
  await expect.poll(() => pageField.inputValue()).toBe("4");
  // The number at the start counts and the rest is dropped, so "1x" leads to page 1.
  await pageField.fill("1x");
  await pageField.press("Enter");
  await expect.poll(() => pageField.inputValue()).toBe("1");

  // What has been marked can be copied, as soon as the page knows where its letters stand.
  const search = page.getByRole("textbox", { name: "Search files" });
  const { x, y, width } = (await firstPage.boundingBox()) ?? { x: 0, y: 0, width: 0 };
  // The whole gesture is repeated until it works, since the letters can't be marked at first.
  // Pasting into the search field shows what was copied, and clearing it each time keeps the
  // rounds apart. Places are fractions of the page's width, so they hold at any scale.
  await expect
    .poll(async () => {
      await page.mouse.move(x + width * 0.13, y + width * 0.22);
      await page.mouse.down();
      await page.mouse.move(x + width * 0.4, y + width * 0.22, { steps: 5 });
      await page.mouse.up();
      await page.keyboard.press("Control+C");
      await search.clear();
      await page.keyboard.press("Control+V");
      return search.inputValue();
    })
    .toBe("珊瑚");
  await search.clear();

  // Whoever reads a report stays at his page when it is written anew.
  await pageField.fill("3");
  await pageField.press("Enter");
  await expect.poll(() => pageField.inputValue()).toBe("3");
  const before = await firstPage.getAttribute("src");
  writeFileSync(join(folder, "pdf", "good.pdf"), KINDS.pdf?.good ?? "");
  await page.getByRole("button", { name: "Refresh" }).click();
  // A new address for the picture proves that the file was drawn again. Without this wait, the
  // check for page 3 would pass on the old drawing.
  await expect.poll(() => firstPage.getAttribute("src")).not.toBe(before);
  await expect.poll(() => pageField.inputValue()).toBe("3");
  // Plain http to this machine passes, also behind "blob:" or under a subdomain of localhost;
  // anything else is listed and fails the test.
  expect(
    asked.filter((url) => !/^(blob:)?http:\/\/([^/]*\.)?(localhost|127\.0\.0\.1)[:/]/.test(url)),
  ).toEqual([]);
});

/** A machine without a graphics card draws them only when it is told to, which no user is made to do. */
function browserThatDrawsMolecules(): string {
  const path = join(scratchFolder(), "browser");
  // "exec" puts the browser in the shell's place, so whoever started the script deals with the
  // browser's own process, and "$@" hands all other arguments on unchanged.
  writeFileSync(
    path,
    `#!/bin/sh\nexec "${findBrowser({ name: "The test" })}" --enable-unsafe-swiftshader "$@"\n`,
  );
  // A file written this way can't be executed until its mode says so.
  chmodSync(path, 0o755);
  return path;
}
