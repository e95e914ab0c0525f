import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, test } from "vitest";
import { readSettingsFile, updateSettingsFile } from "#settings-file/settings-file.ts";

let folder: string;
let path: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "settings-"));
  path = join(folder, "home", "settings.json");
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

test("two programs that are killed again and again never lose a key", async () => {
  updateSettingsFile(path, () => ({ untouched: "kept" }));
  const written: Record<string, number> = { host: 0, service: 0 };
  for (let round = 0; round < 12; round++) {
    await Promise.all(
      Object.keys(written).map(async (key) => {
        const writer = spawn(process.execPath, [join(import.meta.dirname, "writer.ts"), path, key], {
          stdio: ["ignore", "pipe", "inherit"],
        });
        let last = 0;
        writer.stdout.on("data", (chunk: Buffer) => {
          last = Number(chunk.toString().trim().split("\n").at(-1)) || last;
        });
        await once(writer.stdout, "data");
        await wait(10 + Math.random() * 150);
        writer.kill("SIGKILL");
        await once(writer, "close");
        written[key] = last;
      }),
    );
    const settings = readSettingsFile(path);
    expect(settings.untouched).toBe("kept");
    for (const [key, last] of Object.entries(written)) {
      // The last write can have been done before its number was told.
      expect(settings[key]).toBeOneOf([last, last + 1]);
    }
  }
});

test("a damaged file reads as empty, and its text is kept when it is replaced", () => {
  updateSettingsFile(path, () => ({}));
  writeFileSync(path, '{"providers": {"a": ');
  expect(readSettingsFile(path)).toEqual({});
  updateSettingsFile(path, (settings) => ({ ...settings, autoUpdate: false }));
  expect(readFileSync(path, "utf8")).toBe('{\n  "autoUpdate": false\n}\n');
  const copy = readdirSync(join(path, "..")).find((name) => name.includes("damaged")) ?? "";
  expect(readFileSync(join(path, "..", copy), "utf8")).toBe('{"providers": {"a": ');
});

test("only the owner can read the settings", () => {
  updateSettingsFile(path, () => ({ key: "secret" }));
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(statSync(join(path, "..")).mode & 0o777).toBe(0o700);
});
