/*
 * Checks the settings file that the host shares with another writer. Each test starts from a file
 * holding foreign keys and another edition's update state, then compares what the reader reports
 * with the raw JSON on disk. The scratch home has to be loaded first, so that the file is not the
 * user's own.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";

await vi.hoisted(() => import("../fixtures/scratch-home.ts"));

import {
  desktopSettingsFile,
  readDesktopSettings,
  writeDesktopSettings,
} from "../../src/main/desktop-settings.ts";

/**
 * The top-level `pendingUpdateVersion` has the same name as a host setting but must be neither
 * reported nor changed.
 */
const SERVICE_KEYS = { providers: { a: { apiKey: "secret" } }, pendingUpdateVersion: "1.2.0" };
const OTHER_EDITION = { public: { pendingUpdateVersion: "9.0.0" } };

const stored = () => JSON.parse(readFileSync(desktopSettingsFile, "utf8"));

beforeEach(() => {
  mkdirSync(join(desktopSettingsFile, ".."), { recursive: true });
  writeFileSync(desktopSettingsFile, JSON.stringify({ ...SERVICE_KEYS, releaseUpdateState: OTHER_EDITION }));
});

test("the host changes its own keys only, and keeps updates apart for each edition", () => {
  expect(readDesktopSettings().pendingUpdateVersion).toBe(undefined);

  writeDesktopSettings({ gpuAcceleration: false, pendingUpdateVersion: "2.0.0" });
  expect(readDesktopSettings()).toMatchObject({ gpuAcceleration: false, pendingUpdateVersion: "2.0.0" });
  // The version is filed below `private`, beside the untouched `public` entry, and the foreign one
  // at the top is still 1.2.0.
  expect(stored()).toEqual({
    ...SERVICE_KEYS,
    gpuAcceleration: false,
    releaseUpdateState: { ...OTHER_EDITION, private: { pendingUpdateVersion: "2.0.0" } },
  });

  // Setting a key to undefined deletes it from the file, while the emptied `private` object stays.
  writeDesktopSettings({ gpuAcceleration: undefined, pendingUpdateVersion: undefined });
  expect(stored()).toEqual({ ...SERVICE_KEYS, releaseUpdateState: { ...OTHER_EDITION, private: {} } });
});

// An array, an empty file and a number in place of a version must all read as unset, without
// throwing.
test.each(["[]", "", '{"releaseUpdateState": {"private": {"pendingUpdateVersion": 3}}}'])(
  "what makes no sense counts as not set: %s",
  (text) => {
    writeFileSync(desktopSettingsFile, text);
    const { pendingUpdateVersion, autoUpdate } = readDesktopSettings();
    expect([pendingUpdateVersion, autoUpdate]).toEqual([undefined, undefined]);
  },
);
