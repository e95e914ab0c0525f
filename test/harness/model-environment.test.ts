import { statSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, test } from "vitest";
import { anthropicEnvStrategy } from "#harness/anthropic-env.ts";
import { buildOpencodeConfigContent, opencodeEnvStrategy } from "#harness/opencode-config.ts";
import { sanitizeOptions } from "#service-api/model-options.ts";
import type { ModelProvider, ModelSettings } from "#service-api/models.ts";
import { home } from "../fixtures/scratch-home.ts";

const provider = (id: string, more: Partial<ModelProvider> = {}): ModelProvider => ({
  id,
  name: id.toUpperCase(),
  baseUrl: `https://${id}.example`,
  apiKey: `${id}-key`,
  models: [`${id}-large`, `${id}-small`],
  ...more,
});

/**
 * Turns on each provider given, in the order of the list, on which the choice of the first that
 * fits depends. The slots are spread last and leave out what a test doesn't choose.
 */
function settings(providers: ModelProvider[], slots: Partial<ModelSettings> = {}): ModelSettings {
  return {
    enabled: providers.map(({ id }) => id),
    providers: Object.fromEntries(providers.map((one) => [one.id, one])),
    ...slots,
  };
}

const large = (id: string) => ({ providerId: id, model: `${id}-large` });
const small = (id: string) => ({ providerId: id, model: `${id}-small` });
const a = provider("a");
const b = provider("b");
/**
 * Speaks the other protocol, so the Anthropic variables can't use it, while the configuration of
 * OpenCode can.
 */
const open = provider("open", { protocol: "openai" });

/** Who answers, and with which models: main, opus, sonnet, haiku, reasoning. */
const summary = (env: Record<string, string>) =>
  [
    env.ANTHROPIC_BASE_URL,
    env.ANTHROPIC_MODEL,
    env.ANTHROPIC_DEFAULT_OPUS_MODEL,
    env.ANTHROPIC_DEFAULT_SONNET_MODEL,
    env.ANTHROPIC_DEFAULT_HAIKU_MODEL,
    env.ANTHROPIC_REASONING_MODEL,
  ].map((value) => value?.replace("https://", "").replace(".example", ""));

describe("agents with the Anthropic variables", () => {
  const context = { orvekDir: home };

  // The expected values stand in the order of summary. The small model fills the haiku place
  // alone, and just when it is from the same provider as the main one: with a-large and b-small,
  // haiku stays a-large. A model set for one kind of work goes before both, and an empty one
  // counts as not set. When the chosen provider doesn't fit, its whole choice is dropped, so the
  // "o" for opus doesn't reach provider a. With nothing chosen, x lacks a key, open speaks another
  // protocol and y has no models, which leaves b.
  test.each<[string, ModelSettings, (string | undefined)[]]>([
    [
      "the choice for them",
      settings([a, b], { anthropicModel: large("b"), defaultModel: large("a") }),
      ["b", "b-large", "b-large", "b-large", "b-large", "b-large"],
    ],
    [
      "with a small model of the same provider",
      settings([a], { anthropicModel: large("a"), smallModel: small("a") }),
      ["a", "a-large", "a-large", "a-large", "a-small", "a-large"],
    ],
    [
      "with a small model from elsewhere",
      settings([a, b], { anthropicModel: large("a"), smallModel: small("b") }),
      ["a", "a-large", "a-large", "a-large", "a-large", "a-large"],
    ],
    [
      "with models of their own for some work",
      settings([a], {
        anthropicModel: { ...large("a"), opus: "o", haiku: "h", reasoning: "" },
        smallModel: small("a"),
      }),
      ["a", "a-large", "o", "a-large", "h", "a-large"],
    ],
    [
      "the usual model when their own speaks another protocol",
      settings([open, a], { anthropicModel: { ...large("open"), opus: "o" }, defaultModel: small("a") }),
      ["a", "a-small", "a-small", "a-small", "a-small", "a-small"],
    ],
    [
      "the first that fits when nothing is chosen",
      settings([provider("x", { apiKey: "" }), open, provider("y", { models: [] }), b]),
      ["b", "b-large", "b-large", "b-large", "b-large", "b-large"],
    ],
    ["nothing when nobody fits", settings([open], { defaultModel: large("open") }), Array(6).fill(undefined)],
    ["nothing from a provider that is off", { ...settings([a]), enabled: [] }, Array(6).fill(undefined)],
  ])("get %s", (_case, given, expected) => {
    expect(summary(anthropicEnvStrategy.build({}, given, context))).toEqual(expected);
  });

  // Without an apiKeyField the key goes out as the token; the second provider asks for the other
  // variable.
  const byToken = settings([a]);
  const byKey = settings([provider("a", { apiKeyField: "ANTHROPIC_API_KEY" })]);
  // The variable that isn't used must be there as an empty string, and not be left out. A key of
  // the agent's own wins even if the provider uses the other variable: the own token stays, and
  // a-key appears in neither.
  test.each([
    ["the provider's token", {}, byToken, { ANTHROPIC_AUTH_TOKEN: "a-key", ANTHROPIC_API_KEY: "" }],
    ["the provider's key", {}, byKey, { ANTHROPIC_AUTH_TOKEN: "", ANTHROPIC_API_KEY: "a-key" }],
    [
      "their own instead",
      { ANTHROPIC_AUTH_TOKEN: "own" },
      byKey,
      { ANTHROPIC_AUTH_TOKEN: "own", ANTHROPIC_API_KEY: "" },
    ],
    [
      "their own without a provider",
      { ANTHROPIC_API_KEY: "own" },
      settings([]),
      { ANTHROPIC_AUTH_TOKEN: "", ANTHROPIC_API_KEY: "own" },
    ],
  ])("get exactly one key: %s", (_case, own, given, expected) => {
    expect(anthropicEnvStrategy.build(own, given, context)).toMatchObject(expected);
  });

  test("keep their own model, unless it is empty", () => {
    // The empty model counts as missing and is filled with a-large, while "mine" stays. OTHER has
    // nothing to do with models and keeps its empty value.
    const own = { ANTHROPIC_MODEL: "", ANTHROPIC_REASONING_MODEL: "mine", OTHER: "" };
    const env = anthropicEnvStrategy.build(own, byToken, context);
    expect(env).toMatchObject({ ANTHROPIC_MODEL: "a-large", ANTHROPIC_REASONING_MODEL: "mine", OTHER: "" });
  });
});

describe("OpenCode", () => {
  test("gets every usable provider with what is known of its models", () => {
    // The address ends in /v1 and two slashes and must come out with one /v1 and no slash, whereas
    // that of open has none and gets it. b-small has a context window but no output limit, so no
    // limit is written at all, and since it takes text alone, nothing is said of attachments
    // either: its entry is empty.
    const picky = provider("b", {
      baseUrl: "https://b.example/v1//",
      models: ["b-large", "b-small"],
      modelOptions: {
        "b-large": { contextWindow: 1000, maxOutputTokens: 100, reasoning: true, inputModalities: ["image"] },
        "b-small": { contextWindow: 1000, inputModalities: ["text"] },
      },
    });
    // The provider without models is enabled but must not be listed. No small model is chosen, so
    // small_model falls back to the default, b-large.
    const given = settings([open, provider("empty", { models: [] }), picky], { defaultModel: large("b") });
    expect(JSON.parse(buildOpencodeConfigContent(given, "/identity.md", "/plugin.js", ["/skills"]))).toEqual({
      instructions: ["/identity.md"],
      plugin: ["/plugin.js"],
      skills: { paths: ["/skills"] },
      enabled_providers: ["open", "b"],
      provider: {
        open: {
          npm: "@ai-sdk/openai-compatible",
          name: "OPEN",
          options: { baseURL: "https://open.example/v1", apiKey: "open-key" },
          models: { "open-large": {}, "open-small": {} },
        },
        b: {
          npm: "@ai-sdk/anthropic",
          name: "B",
          options: { baseURL: "https://b.example/v1", apiKey: "b-key" },
          models: {
            "b-large": {
              limit: { context: 1000, output: 100 },
              reasoning: true,
              attachment: true,
              modalities: { input: ["text", "image"], output: ["text"] },
            },
            "b-small": {},
          },
        },
      },
      model: "b/b-large",
      small_model: "b/b-large",
    });
  });

  test("sees no provider but those, except what its own record names", () => {
    // Three fates of a variable: the own model and the own "0" are kept, the old configuration is
    // replaced by a new one, and the key and address that the record doesn't name are set to empty
    // strings.
    const own = {
      ANTHROPIC_MODEL: "mine",
      OPENCODE_CONFIG_CONTENT: "old",
      OPENCODE_DISABLE_EXTERNAL_SKILLS: "0",
    };
    const env = opencodeEnvStrategy.build(own, settings([]), { orvekDir: home });
    expect(env).toMatchObject({
      ANTHROPIC_MODEL: "mine",
      ANTHROPIC_API_KEY: "",
      ANTHROPIC_BASE_URL: "",
      OPENCODE_DISABLE_EXTERNAL_SKILLS: "0",
    });
    expect(JSON.parse(env.OPENCODE_CONFIG_CONTENT ?? "")).toMatchObject({ enabled_providers: [] });
    // The mask takes off the bits for the file type, which leaves the permissions: the folder is
    // open to its owner alone.
    expect(statSync(join(home, ".local", "share", "opencode")).mode & 0o777).toBe(0o700);
  });
});

// A field of the wrong type is dropped by itself: the string "1000", the fraction 1.5, the word
// "yes". Thinking levels need reasoning to be true, and then lose unknown names and repeats and
// take a fixed order, so high, off, huge, high becomes off, high. A list of modalities gains
// "text" in front, even when it was empty.
test.each([
  [undefined, {}],
  [{ contextWindow: "1000", maxOutputTokens: 1.5, reasoning: "yes", inputModalities: "text" }, {}],
  [
    { reasoning: false, thinkingLevels: ["high"], inputModalities: [] },
    { reasoning: false, inputModalities: ["text"] },
  ],
  [
    {
      maxOutputTokens: 5,
      reasoning: true,
      thinkingLevels: ["high", "off", "huge", "high"],
      inputModalities: ["pdf"],
    },
    {
      maxOutputTokens: 5,
      reasoning: true,
      thinkingLevels: ["off", "high"],
      inputModalities: ["text", "pdf"],
    },
  ],
])("stored options are cleaned: %j", (stored, expected) => {
  expect(sanitizeOptions(stored)).toEqual(expected);
});
