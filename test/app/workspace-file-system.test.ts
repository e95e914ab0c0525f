/*
 * Starts the program, writes a file into its home folder and lets the page fetch it. The test
 * builds the URL from the page's own rawBase, and the page then loads it, so both ends have to
 * agree on the escaping.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createWorkspaceFileSystem } from "#app/workspace-file-system.ts";
import type { DesktopFs } from "#bridge/desktop.ts";
import { startProgram } from "../e2e/program.ts";
import { givenDisplay } from "../fixtures/display.ts";
import { standInAgent } from "../fixtures/service.ts";

givenDisplay();

test("a page loads a file whatever its folder and name are called", async () => {
  const { page, home, end } = await startProgram({ agent: standInAgent() });
  onTestFinished(end);
  // Characters with a meaning in URLs: unescaped, the "#" would cut off the rest as a fragment,
  // and a "%" would start an escape.
  const folder = join(home, "珊瑚 & reefs #1?");
  const name = "50% + a=b&c.txt";
  mkdirSync(folder);
  writeFileSync(join(folder, name), "The north side recovers first.");

  const rawBase = String(await page.evaluate("desktop.fs.rawBase"));
  const files = createWorkspaceFileSystem({ rawBase } as DesktopFs, { id: "reefs", path: folder });
  const read = (url: string) => fetch(url).then((answer) => answer.text());
  expect(await page.evaluate(read, files.rawUrl(name))).toBe("The north side recovers first.");
});
