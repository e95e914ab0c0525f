/*
 * Tests reading and updating the settings file against what can happen to it outside the program:
 * killed writers, damaged text, a slow editor and a leftover lock. Each test gets a fresh folder,
 * and `path` lies in a subfolder "home" that doesn't exist yet. That is why tests begin with an
 * update, which creates it, before they write or link anything there themselves. Other processes
 * play the competing writers and the editor, since reads and updates are synchronous and block
 * this one.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import {
  lutimesSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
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
        // Each writer counts from 1 again in every round, so its key is compared with the numbers
        // of this round only.
        const writer = spawn(process.execPath, [join(import.meta.dirname, "writer.ts"), path, key], {
          stdio: ["ignore", "pipe", "inherit"],
        });
        let last = 0;
        writer.stdout.on("data", (chunk: Buffer) => {
          // One chunk can carry several lines, of which the last counts. Text that gives no number
          // leaves the old value.
          last = Number(chunk.toString().trim().split("\n").at(-1)) || last;
        });
        // After the first number at least one write is done. The random 10 to 160 ms then let the
        // kill hit a different moment each time.
        await once(writer.stdout, "data");
        await wait(10 + Math.random() * 150);
        writer.kill("SIGKILL");
        // "close" comes after the output has ended, so `last` is final. If 41 was the last number
        // told and the kill came after the next write, the file holds 42.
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
  // Without a copy the name is "", and reading the folder itself as a file then throws.
  const copy = readdirSync(join(path, "..")).find((name) => name.includes("damaged")) ?? "";
  expect(readFileSync(join(path, "..", copy), "utf8")).toBe('{"providers": {"a": ');
});

test("an editor that saves in the middle of a read is waited for", async () => {
  updateSettingsFile(path, () => ({}));
  // "half" is printed after the broken text is written, so the read starts on `{"providers"`. The
  // complete text follows 150 ms later, and the read has to outlast that.
  const half = "require('fs').writeFileSync(process.argv[1], '{\"providers\"'); console.log('half');";
  const whole = "setTimeout(() => require('fs').writeFileSync(process.argv[1], '{\"providers\": 1}'), 150)";
  const editor = spawn(process.execPath, ["-e", half + whole, path]);
  await once(editor.stdout, "data");
  expect(readSettingsFile(path)).toEqual({ providers: 1 });
});

test("a lock whose owner's number has passed to another process holds nobody up", () => {
  updateSettingsFile(path, () => ({}));
  const lock = `${path}.lock`;
  // The parent process is alive, so asking whether the owner exists would keep this lock forever.
  // Only its age tells: the link is dated a year back, long before that process started.
  // `lutimesSync` dates the link itself, not its target.
  symlinkSync(String(process.ppid), lock);
  const lastYear = new Date(Date.now() - 365 * 24 * 3600 * 1000);
  lutimesSync(lock, lastYear, lastYear);
  updateSettingsFile(path, () => ({ key: 1 }));
  expect(readdirSync(join(path, ".."))).toEqual(["settings.json"]);
});

test("only the owner can read the settings", () => {
  updateSettingsFile(path, () => ({ key: "secret" }));
  // The mask drops the bits for the file type. The folder checked next was made by the update too,
  // since `mkdtempSync` makes only its parent.
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(statSync(join(path, "..")).mode & 0o777).toBe(0o700);
});
