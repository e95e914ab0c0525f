import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import type { ConfigOptionValue } from "#service-api/conversations.ts";
import { providerModelOptions } from "#service-api/model-options.ts";
import type { EffectiveModels, ModelProvider, ModelSlotRef, ThinkingLevel } from "#service-api/models.ts";
import { useEffectiveModels } from "./queries/models.ts";

/** One model in the composer's menu. */
export interface ModelPickerOption {
  value: string;
  label: string;
  /** The provider's name. */
  group?: string;
  /** The plug-in that offers it. */
  source?: string;
  contextWindowLabel?: string;
  /** Absent where there is no choice. */
  thinkingLevels?: readonly ThinkingLevel[];
  /** Why it can't be used now. */
  reason?: string;
}

/** By which agents know a model of the settings. */
export const modelValue = ({ providerId, model }: ModelSlotRef) => `${providerId}/${model}`;

/** What a reasoning model offers that says nothing else. */
export const DEFAULT_THINKING_LEVELS: readonly ThinkingLevel[] = ["off", "minimal", "low", "medium", "high"];

/** The models that an agent offers, each with what its provider's settings know of it. */
export function useModelPickerOptions(
  options: readonly ConfigOptionValue[] | undefined,
): ModelPickerOption[] | undefined {
  const { state } = useEffectiveModels();
  const { t } = useTranslation();
  return useMemo(() => {
    const pluginName = (id: string) => t(`plugin-${id}:name`, { defaultValue: id });
    const stale = new Map(
      state.staleModels.map((one) => [
        modelValue(one),
        {
          label: one.model,
          group: one.name,
          source: pluginName(one.pluginId),
          reason: t(`agent:${one.reasonKey}`),
        },
      ]),
    );
    const labelled = options?.map(({ value, name, label }) => ({ value, label: name || label || value }));
    return (
      labelled &&
      buildComposerModelOptions(labelled, state, pluginName).map((one) => ({
        ...one,
        ...stale.get(one.value),
      }))
    );
  }, [options, state, t]);
}

export function buildComposerModelOptions(
  options: readonly { value: string; label: string }[],
  { providers }: Pick<EffectiveModels, "providers">,
  pluginName: (id: string) => string,
): ModelPickerOption[] {
  return options.map(({ value, label }) => {
    const provider = findProviderForModelValue(value, providers);
    if (!provider) return { value, label };
    const model = value.slice(provider.id.length + 1);
    const {
      contextWindow,
      reasoning,
      thinkingLevels = DEFAULT_THINKING_LEVELS,
    } = providerModelOptions(provider, model);
    const source = provider.pluginId && pluginName(provider.pluginId);
    return {
      value,
      label: model,
      group: provider.name,
      ...(source && { source }),
      ...(contextWindow && { contextWindowLabel: formatContextSize(contextWindow) }),
      ...(reasoning && thinkingLevels.length > 1 && { thinkingLevels }),
    };
  });
}

/** Ids may hold a "/" themselves, so the longest that fits is meant. */
export function findProviderForModelValue(
  value: string,
  providers: Readonly<Record<string, ModelProvider>>,
): ModelProvider | undefined {
  return Object.values(providers)
    .filter(({ id }) => value.startsWith(`${id}/`))
    .reduce<ModelProvider | undefined>(
      (best, one) => (best && best.id.length >= one.id.length ? best : one),
      undefined,
    );
}

const KIBI = 1024;
const MEBI = KIBI * KIBI;

/** Providers count in thousands or in powers of two; either way it reads as a round number. */
export function formatContextSize(tokens: number): string {
  const isDecimal = tokens % 1000 === 0;
  if (!isDecimal && tokens >= MEBI && tokens % MEBI === 0) return `${tokens / MEBI}M`;
  if (tokens >= 1_000_000) return `${Number((tokens / 1_000_000).toFixed(2))}M`;
  if (!isDecimal && tokens >= KIBI && tokens % KIBI === 0) return `${tokens / KIBI}K`;
  return tokens >= 1000 ? `${Math.floor(tokens / 1000)}K` : String(tokens);
}
