/*
 * Checks which folder is taken as the home of the agents, using a real temporary folder whose
 * layout file is rewritten for each case. Whatever is wrong with the layout file, the answer falls
 * back to the folder itself instead of an error.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { resolveRuntimePayloadDir } from "../../src/main/service/runtime-folder.ts";

test("the agents lie in the bundle that the layout file names, or else in the folder itself", () => {
  const folder = mkdtempSync(join(tmpdir(), "runtime-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  mkdirSync(join(folder, "agents.bundle"));
  mkdirSync(join(folder, "agents"));
  // Both subfolders exist already, yet without a layout file neither of them is chosen.
  expect(resolveRuntimePayloadDir(folder)).toBe(folder);

  const layout = { schemaVersion: 1, layout: "single-bundle", payload: "agents.bundle" };
  // Each row after the first spoils one field. The folder "agents" does exist, so its refusal
  // shows that existence alone isn't enough for a payload.
  const table: [layout: object, payload: string][] = [
    [layout, join(folder, "agents.bundle")],
    [{ ...layout, schemaVersion: 2 }, folder],
    [{ ...layout, layout: "other" }, folder],
    [{ ...layout, payload: "missing.bundle" }, folder],
    [{ ...layout, payload: "agents" }, folder],
    [{ ...layout, payload: "../agents.bundle" }, folder],
  ];
  for (const [content, payload] of table) {
    writeFileSync(join(folder, "runtime-layout.json"), JSON.stringify(content));
    expect(resolveRuntimePayloadDir(folder), JSON.stringify(content)).toBe(payload);
  }
});
