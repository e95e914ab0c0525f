/** Turns the model settings into Pi's configuration folder; the keys travel in variables and never lie in it. */
import { createHash } from "node:crypto";
import { existsSync, readFileSync, rmSync } from "node:fs";
import { delimiter, join } from "node:path";
import type { EnvBuildContext, EnvStrategy } from "#harness-contract/agents.ts";
import { providerModelIds, providerModelOptions, providerProtocol } from "#service-api/model-options.ts";
import {
  type ModelOptions,
  type ModelProtocol,
  type ModelProvider,
  type ModelSettings,
  THINKING_LEVELS,
} from "#service-api/models.ts";
import { orvekPaths } from "./data-folder.ts";
import { ORVEK_SYSTEM_PROMPT } from "./identity.ts";
import { resolveDefaultModel, resolveSmallModel, usableProvider } from "./model-slots.ts";
import { writeOwnedFile } from "./owned-file.ts";
import { buildPiPermissionConfig } from "./pi-permissions.ts";
import { unversionedAddress, versionedAddress } from "./provider-address.ts";

export const PI_ENV_STRATEGY = "pi-config";
export const PI_IDENTITY_FILE = "orvek-identity.md";
export const PI_MODELS_FILE = "models.json";
export const PI_SETTINGS_FILE = "settings.json";
export const PI_AUTO_NAME_CONFIG_FILE = "auto-session-name.json";
export const PERMISSION_EXTENSION_ID = "pi-permission-system";
export const PI_KEY_ENV_PREFIX = "ORVEK_PI_KEY_";

/**
 * Eight hexadecimal digits are 32 bits of the digest, which keeps the variable names short.
 */
const PI_KEY_ENV_HASH_LEN = 8;
const PI_INPUT_MODALITIES = ["text", "image"] as const;

const PROTOCOL_APIS: Record<ModelProtocol, string> = {
  anthropic: "anthropic-messages",
  openai: "openai-completions",
};

/** Pi would otherwise find providers of its own in the variables that the program was started with. */
export const PI_PROVIDER_ENV_KEYS = [
  "AI_GATEWAY_API_KEY",
  "ANT_LING_API_KEY",
  "ANTHROPIC_API_KEY",
  "ANTHROPIC_AUTH_TOKEN",
  "ANTHROPIC_OAUTH_TOKEN",
  "AZURE_OPENAI_API_KEY",
  "CEREBRAS_API_KEY",
  "CLOUDFLARE_API_KEY",
  "COPILOT_GITHUB_TOKEN",
  "DEEPSEEK_API_KEY",
  "FIREWORKS_API_KEY",
  "GEMINI_API_KEY",
  "GOOGLE_CLOUD_API_KEY",
  "GROQ_API_KEY",
  "HF_TOKEN",
  "KIMI_API_KEY",
  "MINIMAX_API_KEY",
  "MINIMAX_CN_API_KEY",
  "MISTRAL_API_KEY",
  "MOONSHOT_API_KEY",
  "NVIDIA_API_KEY",
  "OPENAI_API_KEY",
  "OPENCODE_API_KEY",
  "OPENROUTER_API_KEY",
  "QWEN_TOKEN_PLAN_API_KEY",
  "QWEN_TOKEN_PLAN_CN_API_KEY",
  "RADIUS_API_KEY",
  "TOGETHER_API_KEY",
  "XAI_API_KEY",
  "XIAOMI_API_KEY",
  "XIAOMI_TOKEN_PLAN_AMS_API_KEY",
  "XIAOMI_TOKEN_PLAN_CN_API_KEY",
  "XIAOMI_TOKEN_PLAN_SGP_API_KEY",
  "ZAI_API_KEY",
  "ZAI_CODING_CN_API_KEY",
  "AWS_ACCESS_KEY_ID",
  "AWS_SECRET_ACCESS_KEY",
  "AWS_SESSION_TOKEN",
  "AWS_PROFILE",
  "AWS_REGION",
  "AWS_DEFAULT_REGION",
  "AWS_BEARER_TOKEN_BEDROCK",
  "AWS_BEDROCK_SKIP_AUTH",
  "AWS_CONTAINER_CREDENTIALS_FULL_URI",
  "AWS_CONTAINER_CREDENTIALS_RELATIVE_URI",
  "AWS_WEB_IDENTITY_TOKEN_FILE",
  "GOOGLE_APPLICATION_CREDENTIALS",
  "GOOGLE_CLOUD_PROJECT",
  "GCLOUD_PROJECT",
  "GOOGLE_CLOUD_LOCATION",
];

export const piEnvStrategy: EnvStrategy = {
  id: PI_ENV_STRATEGY,
  // Writes all files first and then returns the variables that point to them. Later entries win:
  // the mask goes over agentEnv, the provider keys over both, and the paths at the end can't be
  // replaced by agentEnv.
  build(agentEnv, settings, context) {
    const folder = orvekPaths(context.orvekDir).piConfigDir;
    const { identityPath } = ensurePiRuntimeDir(folder, ORVEK_SYSTEM_PROMPT);
    const keys = writePiModelsFile(folder, settings);
    writePiSettingsFile(folder, settings);
    writePiAutoNameConfig(folder, settings);
    const skillDirs = buildPiSkillDirsEnv(context);
    return {
      ...agentEnv,
      ...maskPiProviderEnv(agentEnv),
      ...keys,
      ORVEK_PI_SYSTEM_PROMPT_FILE: identityPath,
      ORVEK_PI_SKILL_DIRS: skillDirs,
      PI_SUBAGENTS_SKILL_PATHS: skillDirs,
      PI_SUBAGENTS_AGENT_DIRS: buildPiAgentDirsEnv(context),
    };
  },
  // Built from the same functions that fill the files, but writes nothing itself. A part that is
  // undefined joins as an empty string. JSON escapes the NUL character, so it can't occur within a
  // part and the borders stay clear.
  modelFingerprint: (settings) =>
    [buildPiModels(settings).json, buildPiAutoNameConfigFor(settings), buildPiSettingsFor(settings)].join(
      "\0",
    ),
};

/**
 * Both files are written anew on each call, so changes made to them by hand are lost. Missing
 * folders are made on the way by writeOwnedFile.
 */
export function ensurePiRuntimeDir(folder: string, identity: string): { identityPath: string } {
  const identityPath = join(folder, PI_IDENTITY_FILE);
  writeOwnedFile(identityPath, `${identity}\n`);
  writeOwnedFile(
    join(folder, "extensions", PERMISSION_EXTENSION_ID, "config.json"),
    buildPiPermissionConfig(),
  );
  return { identityPath };
}

/** The digest keeps two ids apart that would give the same name. */
export function piKeyEnvName(providerId: string): string {
  // The ids my-ai and my_ai both become MY_AI, and only the digest of the untouched id tells them
  // apart. The same id gives the same name each time, which lets the models file and the
  // environment agree without sharing state.
  const digest = createHash("sha256").update(providerId).digest("hex").slice(0, PI_KEY_ENV_HASH_LEN);
  return `${PI_KEY_ENV_PREFIX}${providerId.toUpperCase().replace(/[^A-Z0-9_]/g, "_")}_${digest.toUpperCase()}`;
}

/** The order of the keys is part of the fingerprint. */
export function buildPiModels(settings: ModelSettings): { json: string; env: Record<string, string> } {
  // Drops enabled ids without a usable provider and providers without models. The file and the
  // variables come from this one list, so each key that the file refers to has its variable.
  const usable = settings.enabled
    .map((id) => usableProvider(settings, id))
    .filter((provider) => provider !== undefined)
    .filter((provider) => providerModelIds(provider).length > 0);
  const providers = Object.fromEntries(usable.map((provider) => [provider.id, providerEntry(provider)]));
  return {
    json: JSON.stringify({ providers }, null, 2),
    env: Object.fromEntries(usable.map(({ id, apiKey }) => [piKeyEnvName(id), apiKey])),
  };
}

/**
 * Only the text with the names of the variables reaches the disk; the keys themselves go back to
 * the caller for the environment.
 */
export function writePiModelsFile(folder: string, settings: ModelSettings): Record<string, string> {
  const { json, env } = buildPiModels(settings);
  writeOwnedFile(join(folder, PI_MODELS_FILE), json);
  return env;
}

export function piModelEntry(id: string, options: ModelOptions): Record<string, unknown> {
  // Unset and zero limits are left out instead of written. A map of thinking levels needs
  // reasoning as well. The field for input appears only if images are accepted, in the fixed
  // order: ["image", "text"] gives ["text", "image"].
  const { contextWindow, maxOutputTokens, reasoning, thinkingLevels, inputModalities } = options;
  return {
    id,
    ...(contextWindow && { contextWindow }),
    ...(maxOutputTokens && { maxTokens: maxOutputTokens }),
    ...(reasoning && { reasoning }),
    ...(reasoning && thinkingLevels && { thinkingLevelMap: piThinkingLevelMap(thinkingLevels) }),
    ...(inputModalities?.includes("image") && {
      input: PI_INPUT_MODALITIES.filter((modality) => inputModalities.includes(modality)),
    }),
  };
}

/** A level that maps to nothing can't be chosen; "off" needs no name of its own. */
function piThinkingLevelMap(chosen: NonNullable<ModelOptions["thinkingLevels"]>) {
  // With "off" chosen, its entry is missing; without it, "off" maps to null like every other level
  // not chosen. The order comes from THINKING_LEVELS, so choosing the same levels in another order
  // doesn't change the fingerprint.
  return Object.fromEntries(
    THINKING_LEVELS.filter((level) => level !== "off" || !chosen.includes(level)).map((level) => [
      level,
      chosen.includes(level) ? level : null,
    ]),
  );
}

/** What Pi itself has written into the file stays. */
export function writePiSettingsFile(folder: string, settings: ModelSettings): void {
  const path = join(folder, PI_SETTINGS_FILE);
  const chosen = buildPiSettingsFor(settings);
  // With no default model and no file there is nothing to remove, so no empty file is made.
  if (!chosen && !existsSync(path)) return;
  const { defaultProvider: _, defaultModel: __, ...others } = readRecord(path);
  // With a default model, its two fields replace the old ones and all others stay. Without one,
  // the two fields are taken out, so that Pi doesn't keep a default that no longer holds.
  const content = chosen ? { ...readRecord(path), ...JSON.parse(chosen) } : others;
  writeOwnedFile(path, `${JSON.stringify(content, null, 2)}\n`);
}

/**
 * Gives undefined without a default model, which tells writePiSettingsFile to remove the fields
 * and adds an empty part to the fingerprint.
 */
export function buildPiSettingsFor(settings: ModelSettings): string | undefined {
  const usual = resolveDefaultModel(settings);
  return usual && JSON.stringify({ defaultProvider: usual.provider.id, defaultModel: usual.model });
}

export function writePiAutoNameConfig(folder: string, settings: ModelSettings): void {
  const path = join(folder, "extensions", PI_AUTO_NAME_CONFIG_FILE);
  const text = buildPiAutoNameConfigFor(settings);
  // Without a small model the file has to go, or it would still name the earlier one. With force,
  // a file that doesn't exist is no error.
  if (text) writeOwnedFile(path, text);
  else rmSync(path, { force: true });
}

export function buildPiAutoNameConfigFor(settings: ModelSettings): string | undefined {
  const small = resolveSmallModel(settings);
  return small && `${JSON.stringify({ provider: small.provider.id, model: small.model }, null, 2)}\n`;
}

function maskPiProviderEnv(agentEnv: Record<string, string> | undefined): Record<string, string> {
  // A name that agentEnv fills is skipped, since this result is spread over agentEnv and would
  // blank it. With only OPENAI_API_KEY set there, that one keeps its value and GROQ_API_KEY
  // becomes empty.
  return Object.fromEntries(
    PI_PROVIDER_ENV_KEYS.filter((name) => !agentEnv?.[name]).map((name) => [name, ""]),
  );
}

function buildPiSkillDirsEnv({ orvekDir, agentAssetsList = [] }: EnvBuildContext): string {
  const folders = agentAssetsList.map((assets) => assets.skillsDir);
  // The folders of the assets come before the default one. Missing ones are dropped, so no empty
  // entry arises between two delimiters, which are semicolons on Windows and colons elsewhere.
  return [...folders, orvekPaths(orvekDir).defaultAgentSkillsDir].filter(Boolean).join(delimiter);
}

function buildPiAgentDirsEnv({ orvekDir, agentAssetsList = [] }: EnvBuildContext): string {
  const folders = agentAssetsList.map((assets) => assets.agentsDir);
  return [...folders, orvekPaths(orvekDir).defaultAgentAgentsDir].filter(Boolean).join(delimiter);
}

function providerEntry(provider: ModelProvider) {
  const protocol = providerProtocol(provider);
  // Chooses a function, not an address; it is applied to the base URL below.
  const address = protocol === "openai" ? versionedAddress : unversionedAddress;
  // The first dollar sign in apiKey is plain text: the file gets a reference such as
  // $ORVEK_PI_KEY_ with the rest of the name, and buildPiModels puts the key under that same name.
  return {
    name: provider.name,
    baseUrl: address(provider.baseUrl),
    api: PROTOCOL_APIS[protocol],
    apiKey: `$${piKeyEnvName(provider.id)}`,
    models: providerModelIds(provider).map((id) => piModelEntry(id, providerModelOptions(provider, id))),
  };
}

/**
 * Gives a fresh record that the caller may change. Arrays and null need their own checks because
 * typeof calls both "object".
 */
function readRecord(path: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(readFileSync(path, "utf8"));
    return value !== null && typeof value === "object" && !Array.isArray(value) ? { ...value } : {};
  } catch {
    // A missing file and broken JSON both count as empty, so the settings are then written from
    // scratch instead of stopping the start.
    return {};
  }
}
