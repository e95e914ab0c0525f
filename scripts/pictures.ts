/** Takes a picture of every page, in both themes and languages, to be looked at by someone who cares how they look. */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { CAPABILITY_PAGES } from "#app/capabilities/pages.ts";
import { SETTINGS_PAGES } from "#app/routes/pages.ts";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { createAcpApiClient } from "#service-client/client/acp-api-client.ts";
import { type RunningProgram, startProgram } from "../test/e2e/program.ts";
import { pdfFile } from "../test/fixtures/pdf-file.ts";
import { settingsFor, startModel } from "../test/stand-ins/model.ts";
import { buildProgram } from "./build.ts";
import { startVirtualDisplay } from "./virtual-display.ts";

const FOLDER = join(import.meta.dirname, "..", "dist", "pictures");
/**
 * The name becomes the end of the file name, so the welcome page gives `welcome-light-en.png` and
 * `welcome-light-en-small.png`. The small size comes last and stays in force after the loop, which
 * is why the window is widened again before the files are shown.
 */
const SIZES = [
  { name: "", width: 1440, height: 900 },
  { name: "-small", width: 1000, height: 700 },
];
/** Until what a page asks of the service is there. */
const SETTLING_MS = 400;
/**
 * Every theme is combined with every language, so each page gives 2 × 2 × 2 sizes = 8 pictures and
 * each file 2 × 2 = 4.
 */
const THEMES = ["light", "dark"];
const LANGUAGES = ["en", "cn"];

/** Each page's name and route. `$conversation` stands for one that holds an answer. */
const PAGES = {
  welcome: "/",
  conversation: "/conversation/$conversation",
  ...Object.fromEntries(
    [...CAPABILITY_PAGES, ...SETTINGS_PAGES].map(({ path }) => [path.slice(1).replaceAll("/", "-"), path]),
  ),
  scheduled: "/apps/cron/main",
  "not-found": "/nowhere",
};

/** What lies beside the conversation: a file of each kind, and some that can't be shown. */
const FILES: Record<string, string> = {
  "notes.md": "# Notes\n\nThe north side recovers first.\n",
  "survey.ts": "export const depth = 12;\n".repeat(40),
  "sites.csv": `site,region,cover\n${"North reef,珊瑚海,12\n".repeat(200)}`,
  "calls.vcf": `##source=survey\n#CHROM\tPOS\tREF\tALT\n${"chr1\t1000\tA\tG\n".repeat(50)}`,
  "samples.fasta": `>NC_1 North side\n${"ACGTTGCAAC".repeat(30)}\n>NC_2\nACGTNN\n`,
  "plot.svg":
    '<svg xmlns="http://www.w3.org/2000/svg" width="400" height="300"><circle cx="200" cy="150" r="90" fill="coral"/></svg>',
  "report.pdf": pdfFile(["Reef survey 2026", "珊瑚礁调查"]),
  "page.html": "<h1>Reefs</h1><p>Black on white.</p>",
  "empty.txt": "",
  "damaged.pdf": "no PDF",
  "sheet.xlsx": "PK",
};
/** Until a file has been read and drawn. */
const DRAWING_MS = 3000;

/**
 * The first question of the first project matters most: its conversation is the one that all
 * pictures with `$conversation` show, and the one beside which the files are opened.
 */
const PROJECTS = [
  { name: "reef-survey", asks: ["Write about corals with a table and some code", "What is in notes.md?"] },
  { name: "A project whose name is much longer than the sidebar is wide", asks: ["Compare the two samples"] },
  { name: "珊瑚礁调查", asks: ["哪些珊瑚礁恢复得最快？"] },
];
const CHATS = ["Which reefs have recovered fastest since 2016?", "300 words about the Great Barrier Reef"];

await buildProgram();
const display = await startVirtualDisplay();
const model = await startModel();
const program = await startProgram({ models: settingsFor(model.url), env: { DISPLAY: display.name } });
try {
  // This has to come before the first `choose`, which reads the stored state that `fillProgram`
  // leaves behind.
  const conversationId = await fillProgram(program);
  // Without this, pictures of pages that have since been renamed or removed would stay among the
  // new ones.
  await rm(FOLDER, { recursive: true, force: true });
  await mkdir(FOLDER, { recursive: true });
  for (const theme of THEMES) {
    for (const language of LANGUAGES) {
      await choose(program.page, theme, language);
      for (const [name, route] of Object.entries(PAGES)) {
        // Only the hash changes, so the page isn't loaded again and keeps the theme and language
        // just chosen. With a conversation `abc`, the route becomes `#/conversation/abc`; routes
        // without the placeholder pass through unchanged.
        await program.page.evaluate(
          (hash) => location.assign(hash),
          `#${route.replace("$conversation", conversationId)}`,
        );
        for (const { name: size, ...viewport } of SIZES) {
          await program.page.setViewportSize(viewport);
          await program.page.waitForTimeout(SETTLING_MS);
          await leaveButtons(program.page);
          await program.page.screenshot({
            path: join(FOLDER, `${name}-${theme}-${language}${size}.png`),
            animations: "disabled",
          });
        }
      }
      await program.page.setViewportSize({ width: 1440, height: 900 });
      // A change of the page would write its own tabs over those of the next picture.
      await program.page.evaluate((hash) => location.assign(hash), `#/conversation/${conversationId}`);
      await program.page.waitForTimeout(SETTLING_MS);
      for (const file of Object.keys(FILES)) {
        // Each call loads the page anew with this file as its only tab, so nothing of the previous
        // file remains in the picture.
        await showFile(program.page, file, conversationId);
        await program.page.screenshot({
          path: join(FOLDER, `file-${file}-${theme}-${language}.png`),
          animations: "disabled",
        });
      }
    }
  }
  console.log(`The pictures: ${FOLDER}`);
} finally {
  await program.end();
  await model.close();
  await display.end();
}

/** Gives the program's user some projects and conversations, and answers the one worth a picture. */
async function fillProgram({ page, home }: RunningProgram): Promise<string> {
  // The bridge exists only inside the window, so this part runs there. The address is read after
  // the service is ready and comes back as a plain string for the client out here.
  const baseUrl = await page.evaluate(async () => {
    const { desktop } = globalThis as unknown as { desktop: DesktopBridge };
    await desktop.whenServerReady();
    return desktop.apiBase;
  });
  const client = createAcpApiClient({ baseUrl });

  // Starts a conversation, in a project's folder or in none, and sends it one message. Without a
  // project the folder is empty and `noProject` is set in its place. The text serves both as the
  // conversation's name and as its message.
  async function converse(text: string, project?: { id: string; path: string }): Promise<string> {
    const { id } = await client.createConversation({
      backend: "opencode",
      cwd: project?.path ?? "",
      workspaceId: project?.id,
      mcpServers: [],
      name: text,
      extra: project ? undefined : { noProject: true },
    });
    const turn = await fetch(`${baseUrl}/api/conversations/${id}/messages`, {
      method: "POST",
      headers: { "content-type": "application/json" },
      body: JSON.stringify({ content: text }),
    });
    // Reading the response to its end makes the caller wait for it, so conversations are filled
    // one after the other and in a fixed order.
    await turn.text();
    return id;
  }

  for (const text of CHATS) await converse(text);
  const conversations: string[] = [];
  const projects = [];
  for (const [index, { name, asks }] of PROJECTS.entries()) {
    // The folder is named by the index, `project-0` to `project-2`, so the long and the Chinese
    // project names never have to work as paths.
    const path = join(home, `project-${index}`);
    await mkdir(path, { recursive: true });
    // Every project gets all the files before anything is asked in it, since one of the questions
    // is about `notes.md`.
    for (const [file, text] of Object.entries(FILES)) await writeFile(join(path, file), text);
    const project = await client.createWorkspace({ name, path });
    projects.push(project.id);
    // Only conversations in projects are collected. Those from CHATS are left out, so the first
    // entry belongs to the first project.
    for (const text of asks) conversations.push(await converse(text, project));
  }
  // Replaces the whole stored state with one that names the expanded projects. It takes effect
  // with the reload in `choose`, which keeps it and adds the theme.
  await page.evaluate((expandedProjectIds) => {
    const saved = { state: { expandedProjectIds }, version: 2 };
    localStorage.setItem("orvek:app-state", JSON.stringify(saved));
  }, projects);
  return conversations[0] ?? "";
}

/** As a restart would find the user's choices. */
async function choose(page: Page, theme: string, language: string): Promise<void> {
  // The function runs in the page and can't see variables of this script. Playwright hands over a
  // single argument, hence the pair.
  await page.evaluate(
    ([theme, language]) => {
      // Needs a state that is already stored: with none, parsing the empty text throws. Everything
      // but the theme is carried over, the version included.
      const { state, version } = JSON.parse(localStorage.getItem("orvek:app-state") ?? "");
      localStorage.setItem("orvek:app-state", JSON.stringify({ state: { ...state, theme }, version }));
      // Unlike the state above, the language is stored as bare text, not as JSON.
      localStorage.setItem("i18nextLng", language);
    },
    [theme, language] as const,
  );
  // What was stored is read when the page loads, so the choice shows only after this.
  await page.reload();
  await page.getByRole("main").waitFor();
}

/** Beside the conversation, as a restart would find it. */
async function showFile(page: Page, path: string, conversationId: string): Promise<void> {
  // Overwrites the stored viewer with one open tab. For `notes.md` its id is `file:notes.md`,
  // which `activeTabId` must repeat for the tab to be in front, and the conversation must be the
  // one on the screen.
  await page.evaluate(
    ([path, activeConversationId]) => {
      const id = `file:${path}`;
      const tabs = [{ id, target: { kind: "file", path } }];
      const state = { activeConversationId, tabs, activeTabId: id, visible: true, tabsWorkspaceRoot: null };
      localStorage.setItem("orvek:file-viewer", JSON.stringify({ state, version: 2 }));
    },
    [path, conversationId] as const,
  );
  await page.reload();
  // The tab appears before its contents are drawn, so a fixed wait follows.
  await page.getByRole("tab", { name: path }).waitFor();
  await page.waitForTimeout(DRAWING_MS);
}

/** Someone at the mouse sees no ring around a button. */
async function leaveButtons(page: Page): Promise<void> {
  // Only buttons and links lose the focus; a text field keeps it, as it would for someone who is
  // about to type.
  await page.evaluate(() => {
    const focused = document.activeElement as HTMLElement | null;
    if (focused?.matches("button, a")) focused.blur();
  });
}
