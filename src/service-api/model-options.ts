/** The one way to read what is stored about a provider's models: pages, service and agents all see it through here. */
import {
  INPUT_MODALITIES,
  type InputModality,
  type ModelOptions,
  type ModelProtocol,
  type ModelProvider,
  THINKING_LEVELS,
} from "./models.ts";

/** Keeps what is usable and drops the rest; the order of the keys is fixed, so equal options give equal texts. */
export function sanitizeOptions(value: unknown): ModelOptions {
  const stored = (value ?? {}) as Record<string, unknown>;
  const options: ModelOptions = {};
  if (isPositiveInt(stored.contextWindow)) options.contextWindow = stored.contextWindow;
  if (isPositiveInt(stored.maxOutputTokens)) options.maxOutputTokens = stored.maxOutputTokens;
  if (typeof stored.reasoning === "boolean") options.reasoning = stored.reasoning;
  if (stored.reasoning === true && Array.isArray(stored.thinkingLevels)) {
    const levels = stored.thinkingLevels;
    const known = THINKING_LEVELS.filter((level) => levels.includes(level));
    if (known.length > 0) options.thinkingLevels = known;
  }
  const modalities = sanitizeInputModalities(stored.inputModalities);
  if (modalities) options.inputModalities = modalities;
  return options;
}

/** Every model reads text, whether the list says so or not. */
export function sanitizeInputModalities(value: unknown): InputModality[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return INPUT_MODALITIES.filter((modality) => modality === "text" || value.includes(modality));
}

export function isPositiveInt(value: unknown): value is number {
  return Number.isInteger(value) && (value as number) > 0;
}

export function providerModelOptions(provider: ModelProvider, model: string): ModelOptions {
  const stored = provider.modelOptions;
  return sanitizeOptions(stored && Object.hasOwn(stored, model) ? stored[model] : undefined);
}

export function providerProtocol(provider: ModelProvider): ModelProtocol {
  return provider.protocol ?? "anthropic";
}

export function providerModelIds(provider: ModelProvider): string[] {
  return provider.models ?? [];
}
