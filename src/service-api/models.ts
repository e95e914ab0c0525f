/** Model providers and the choice of models, as the service keeps them, agents get them and the pages edit them. */

export const THINKING_LEVELS = ["off", "minimal", "low", "medium", "high", "xhigh", "max"] as const;
export type ThinkingLevel = (typeof THINKING_LEVELS)[number];

export const INPUT_MODALITIES = ["text", "image", "audio", "video", "pdf"] as const;
export type InputModality = (typeof INPUT_MODALITIES)[number];

/** The variables in which an agent may expect its key. */
export const AUTH_ENV_FIELDS = ["ANTHROPIC_AUTH_TOKEN", "ANTHROPIC_API_KEY"] as const;
export type AuthEnvField = (typeof AUTH_ENV_FIELDS)[number];

export type ModelProtocol = "anthropic" | "openai";

export interface ModelOptions {
  contextWindow?: number;
  maxOutputTokens?: number;
  reasoning?: boolean;
  thinkingLevels?: ThinkingLevel[];
  inputModalities?: InputModality[];
}

export interface ModelProvider {
  id: string;
  name: string;
  baseUrl: string;
  apiKey: string;
  /** Absent means ANTHROPIC_AUTH_TOKEN. */
  apiKeyField?: AuthEnvField;
  /** Absent means "anthropic". */
  protocol?: ModelProtocol;
  models?: string[];
  modelOptions?: Record<string, ModelOptions>;
  sortIndex?: number;
  /** Set on providers that a plug-in offers. */
  pluginId?: string;
}

export interface ModelSlotRef {
  providerId: string;
  model: string;
}

export interface AnthropicModelRef extends ModelSlotRef {
  opus?: string;
  sonnet?: string;
  haiku?: string;
  reasoning?: string;
}

export interface ModelSettings {
  /** Ids of the providers that agents may use, in the user's order. */
  enabled: string[];
  providers: Record<string, ModelProvider>;
  defaultModel?: ModelSlotRef | null;
  smallModel?: ModelSlotRef | null;
  anthropicModel?: AnthropicModelRef | null;
}

export interface StaleModel {
  providerId: string;
  model: string;
  name: string;
  pluginId: string;
  reasonKey: string;
}

export interface EffectiveModels {
  enabled: string[];
  providers: Record<string, ModelProvider>;
  staleModels: StaleModel[];
  /** The settings file, when it can't be read: these are the last ones that could be. */
  damagedFile?: string;
}
