/*
 * Builds Pi's environment once for settings with several providers, then reads back the files that
 * this wrote. The first tests look at the variables and at the files of that one build. A later
 * test edits a file and builds again over it, so it has to run after those that expect the first
 * state. The folder is made while the module loads, because its path is needed in the helpers, and
 * it is removed at the end.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { satisfiesPiNodeFloor } from "#harness/pi.ts";
import { piEnvStrategy, piKeyEnvName } from "#harness/pi-config.ts";
import type { ModelProvider, ModelSettings } from "#service-api/models.ts";

const orvekDir = mkdtempSync(join(tmpdir(), "pi-config-"));
const inFolder = (...names: string[]) => join(orvekDir, "runtime", ".pi", ...names);
const read = (...names: string[]) => JSON.parse(readFileSync(inFolder(...names), "utf8"));
const provider = (id: string, more: Partial<ModelProvider> = {}): ModelProvider => ({
  id,
  name: id,
  baseUrl: "https://models.example/v1/",
  apiKey: `key of ${id}`,
  models: ["large", "small"],
  ...more,
});
/**
 * Two ids differ in one sign that no variable name can hold, so their keys could easily fall
 * together. The keyless provider is enabled but unusable, and the disabled one is usable but not
 * enabled; neither may appear in models.json.
 */
const settings: ModelSettings = {
  enabled: ["my-provider", "my.provider", "keyless"],
  providers: {
    "my-provider": provider("my-provider", {
      modelOptions: {
        large: {
          contextWindow: 1000,
          reasoning: true,
          thinkingLevels: ["low", "high"],
          inputModalities: ["text", "image", "audio"],
        },
      },
    }),
    "my.provider": provider("my.provider", { protocol: "openai", baseUrl: "https://models.example" }),
    keyless: provider("keyless", { apiKey: "" }),
    disabled: provider("disabled"),
  },
  defaultModel: { providerId: "my-provider", model: "large" },
  smallModel: { providerId: "my.provider", model: "small" },
};
let env: Record<string, string>;

beforeAll(() => {
  env = piEnvStrategy.build({ OPENAI_API_KEY: "own" }, settings, {
    orvekDir,
    agentAssetsList: [{ skillsDir: "/a/skills" }],
  });
});
afterAll(() => rmSync(orvekDir, { recursive: true }));

test("each usable provider is told with its models, and its key travels in a variable of its own", () => {
  // Both names would read MY_PROVIDER; the ending made from the id keeps them apart. It is spelled
  // out once here, so a change in how it is made gets noticed.
  const [first, second] = ["my-provider", "my.provider"].map(piKeyEnvName) as [string, string];
  expect(first).toBe("ORVEK_PI_KEY_MY_PROVIDER_3C1D9C2E");
  expect(env).toMatchObject({ [first]: "key of my-provider", [second]: "key of my.provider" });
  // Levels that the model has stand for themselves, and the rest are null, not left out.
  const thinkingLevelMap = {
    off: null,
    minimal: null,
    low: "low",
    medium: null,
    high: "high",
    xhigh: null,
    max: null,
  };
  // Both addresses are brought to the form that their protocol wants: /v1/ is cut off for the
  // first and /v1 added for the second. The file names the variable after a dollar sign and never
  // holds the key. Audio is dropped from the input, and a model without options is just its id.
  expect(read("models.json")).toEqual({
    providers: {
      "my-provider": {
        name: "my-provider",
        baseUrl: "https://models.example",
        api: "anthropic-messages",
        apiKey: `$${first}`,
        models: [
          { id: "large", contextWindow: 1000, reasoning: true, thinkingLevelMap, input: ["text", "image"] },
          { id: "small" },
        ],
      },
      "my.provider": {
        name: "my.provider",
        baseUrl: "https://models.example/v1",
        api: "openai-completions",
        apiKey: `$${second}`,
        models: [{ id: "large" }, { id: "small" }],
      },
    },
  });
});

test("Pi finds no provider in its surroundings but one that its record names", () => {
  expect(env).toMatchObject({ OPENAI_API_KEY: "own", ANTHROPIC_API_KEY: "", AWS_PROFILE: "" });
  // The folders of the agent's assets come before the common one.
  expect(env.ORVEK_PI_SKILL_DIRS).toBe(`/a/skills:${join(orvekDir, "runtime", ".agents", "skills")}`);
});

test("a change of the chosen models reaches Pi's files and leaves the rest of them", () => {
  expect(read("settings.json")).toEqual({ defaultProvider: "my-provider", defaultModel: "large" });
  expect(read("extensions", "auto-session-name.json")).toEqual({ provider: "my.provider", model: "small" });
  // A setting of the user's own, the theme, must outlive the next build. The default provider must
  // go even though "x" was written by hand, since no default model is chosen any more.
  writeFileSync(inFolder("settings.json"), '{"theme":"dark","defaultProvider":"x"}');

  const without = { ...settings, defaultModel: null, smallModel: null };
  piEnvStrategy.build({}, without, { orvekDir });

  expect(read("settings.json")).toEqual({ theme: "dark" });
  // Without a small model the file is removed and not left with old values.
  expect(() => read("extensions", "auto-session-name.json")).toThrow("ENOENT");
  // The fingerprint must change with the chosen models but not with a key: the last two settings
  // differ in nothing but "new" against "key of my-provider".
  const rekeyed = { ...settings.providers, "my-provider": provider("my-provider", { apiKey: "new" }) };
  expect(piEnvStrategy.modelFingerprint(without)).not.toBe(piEnvStrategy.modelFingerprint(settings));
  expect(piEnvStrategy.modelFingerprint({ ...without, providers: rekeyed })).toBe(
    piEnvStrategy.modelFingerprint({
      ...without,
      providers: { ...rekeyed, "my-provider": provider("my-provider") },
    }),
  );
});

// The parts are compared from the left: 23.0.0 passes by its first number, and 22.18.9 fails at 18
// against 19, whatever its last number.
test.each([
  ["22.19.0", true],
  ["23.0.0", true],
  ["22.18.9", false],
  ["20.20.2", false],
])("Node %s runs Pi: %s", (version, runs) => expect(satisfiesPiNodeFloor(version)).toBe(runs));
