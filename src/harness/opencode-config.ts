/** Hands OpenCode its whole configuration in one variable, so that keys never lie in its folder. */
import { randomBytes } from "node:crypto";
import { mkdirSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import type { EnvStrategy } from "#harness-contract/agents.ts";
import { providerModelIds, providerModelOptions, providerProtocol } from "#service-api/model-options.ts";
import type { ModelOptions, ModelProtocol, ModelProvider, ModelSettings } from "#service-api/models.ts";
import { ANTHROPIC_ENV_KEYS } from "./anthropic-env.ts";
import { orvekPaths } from "./data-folder.ts";
import { FILE_HISTORY_PLUGIN_SOURCE } from "./file-history-plugin.ts";
import { ORVEK_SYSTEM_PROMPT } from "./identity.ts";
import { type ResolvedModel, resolveDefaultModel, resolveSmallModel, usableProvider } from "./model-slots.ts";
import { refusePackages, USUAL_PACKAGES_PLUGIN_SOURCE } from "./opencode-packages.ts";
import { writeOwnedFile } from "./owned-file.ts";
import { versionedAddress } from "./provider-address.ts";
import { SUB_AGENT_QUESTIONS_PLUGIN_SOURCE } from "./sub-agent-questions-plugin.ts";

export const OPENCODE_ENV_STRATEGY = "opencode-config";
export const CONFIG_SHELL_FILE = "opencode.json";
export const IDENTITY_FILE = "orvek-identity.md";
export const OPENCODE_FILE_HISTORY_PLUGIN_FILE = "orvek-file-history-plugin.js";
/** OpenCode loads by itself what lies in the folder "plugin". */
const OWN_PLUGINS = {
  "plugin/orvek-sub-agent-questions.js": SUB_AGENT_QUESTIONS_PLUGIN_SOURCE,
  "plugin/orvek-usual-packages.js": USUAL_PACKAGES_PLUGIN_SOURCE,
};

const CONFIG_SCHEMA = "https://opencode.ai/config.json";
const OPENCODE_OUTPUT_MODALITIES = ["text"];

const PROTOCOL_ADAPTERS: Record<ModelProtocol, string> = {
  anthropic: "@ai-sdk/anthropic",
  openai: "@ai-sdk/openai-compatible",
};

export const opencodeEnvStrategy: EnvStrategy = {
  id: OPENCODE_ENV_STRATEGY,
  build(agentEnv, settings, { orvekDir, agentAssetsList, serviceOrigin }) {
    const folder = orvekPaths(orvekDir).opencodeConfigDir;
    const { identityPath, pluginPath } = ensureOpencodeRuntimeDir(folder, ORVEK_SYSTEM_PROMPT);
    const skillDirs = agentAssetsList?.map((assets) => assets.skillsDir);
    keepRecordsPrivate({ ...process.env, ...agentEnv });
    return {
      OPENCODE_DISABLE_EXTERNAL_SKILLS: "1",
      // It would fetch a list of all providers' models, of which it may use none but ours.
      OPENCODE_DISABLE_MODELS_FETCH: "1",
      // It opens a port at which, without a password, everybody on the machine and many a web site could run commands.
      OPENCODE_SERVER_PASSWORD: randomBytes(32).toString("hex"),
      ...refusePackages(serviceOrigin),
      ...agentEnv,
      ...maskAnthropicEnv(agentEnv),
      OPENCODE_CONFIG_CONTENT: buildOpencodeConfigContent(settings, identityPath, pluginPath, skillDirs),
    };
  },
  modelFingerprint: (settings) => buildOpencodeConfigContent(settings, ""),
};

/**
 * OpenCode keeps its log and its sessions where everybody on the machine can read them, also what providers say of a key.
 * A folder that it finds it leaves as it is.
 */
function keepRecordsPrivate({ XDG_DATA_HOME, HOME = homedir() }: NodeJS.ProcessEnv): void {
  const folder = join(XDG_DATA_HOME || join(HOME, ".local", "share"), "opencode");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
}

export function opencodeConfigFile(folder: string): string {
  return join(folder, CONFIG_SHELL_FILE);
}

export function ensureOpencodeRuntimeDir(folder: string, identity: string) {
  const identityPath = join(folder, IDENTITY_FILE);
  const pluginPath = join(folder, OPENCODE_FILE_HISTORY_PLUGIN_FILE);
  writeOwnedFile(opencodeConfigFile(folder), `${JSON.stringify({ $schema: CONFIG_SCHEMA }, null, 2)}\n`);
  writeOwnedFile(identityPath, `${identity}\n`);
  writeOwnedFile(pluginPath, FILE_HISTORY_PLUGIN_SOURCE);
  for (const [file, source] of Object.entries(OWN_PLUGINS)) writeOwnedFile(join(folder, file), source);
  return { identityPath, pluginPath };
}

/** OpenCode would otherwise find a provider of its own in the variables that the program was started with. */
export function maskAnthropicEnv(agentEnv: Record<string, string> | undefined): Record<string, string> {
  return Object.fromEntries(ANTHROPIC_ENV_KEYS.filter((name) => !agentEnv?.[name]).map((name) => [name, ""]));
}

/** The order of the keys is part of the fingerprint. */
export function buildOpencodeConfigContent(
  settings: ModelSettings,
  identityPath: string,
  pluginPath?: string,
  skillDirs?: string[],
): string {
  const providers = settings.enabled
    .map((id) => usableProvider(settings, id))
    .filter((provider) => provider !== undefined)
    .filter((provider) => providerModelIds(provider).length > 0);
  const usual = resolveDefaultModel(settings);
  const small = resolveSmallModel(settings);
  return JSON.stringify({
    instructions: [identityPath],
    ...(pluginPath && { plugin: [pluginPath] }),
    ...(skillDirs?.length && { skills: { paths: skillDirs } }),
    enabled_providers: providers.map((provider) => provider.id),
    ...(providers.length > 0 && {
      provider: Object.fromEntries(providers.map((provider) => [provider.id, providerEntry(provider)])),
    }),
    ...(usual && { model: modelName(usual) }),
    ...(small && { small_model: modelName(small) }),
  });
}

/** OpenCode lets a model think for half of what it may write, and for -1 tokens where it doesn't know that. */
const USUAL_OUTPUT_OF_REASONING = 32_000;
const UNKNOWN = 0;

export function opencodeModelEntry(options: ModelOptions): Record<string, unknown> {
  const { contextWindow, maxOutputTokens, reasoning, inputModalities } = options;
  const readsMoreThanText = inputModalities?.some((modality) => modality !== "text");
  return {
    ...(contextWindow && maxOutputTokens && { limit: { context: contextWindow, output: maxOutputTokens } }),
    ...(reasoning &&
      !maxOutputTokens && {
        limit: { context: contextWindow ?? UNKNOWN, output: USUAL_OUTPUT_OF_REASONING },
      }),
    ...(reasoning && { reasoning }),
    ...(readsMoreThanText && {
      attachment: true,
      modalities: { input: inputModalities, output: OPENCODE_OUTPUT_MODALITIES },
    }),
  };
}

function providerEntry(provider: ModelProvider) {
  return {
    npm: PROTOCOL_ADAPTERS[providerProtocol(provider)],
    name: provider.name,
    options: { baseURL: versionedAddress(provider.baseUrl), apiKey: provider.apiKey },
    models: Object.fromEntries(
      providerModelIds(provider).map((id) => [id, opencodeModelEntry(providerModelOptions(provider, id))]),
    ),
  };
}

function modelName({ provider, model }: ResolvedModel): string {
  return `${provider.id}/${model}`;
}
