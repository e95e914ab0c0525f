import { useEffect, useState } from "react";
import type { OptionChange } from "#agent/queries/conversation-changes.ts";
import {
  nearestLevel,
  optionsOfNewConversation,
  readAgentOptions,
} from "#agent/view/composer/agent-options.ts";
import type { AgentListItem, ConfigOption } from "#service-api/conversations.ts";
import type { StaleModel } from "#service-api/models.ts";
import { modelValue, useModelPickerOptions } from "#service-client/model-picker.ts";
import { useEffectiveModels, useModels } from "#service-client/queries/models.ts";
import { defaultModelKey, useAgentStateStore } from "../stores/agent-state.ts";

/** Their agents take the models from the settings, and so also miss those that have gone there. */
const STALE_MODEL_STRATEGIES: readonly (string | undefined)[] = ["opencode-config", "pi-config"];
const USUAL_MODEL_OPTION = "model";

/**
 * What the first prompt will set. Each agent keeps its choices while this page stands, and its model until another default
 * model is chosen.
 */
export function useChosenOptions(
  agent: AgentListItem | undefined,
  offered: readonly ConfigOption[] = [],
): {
  /** With the values that the conversation will begin with. */
  options: ConfigOption[];
  choose(changes: OptionChange[]): void;
  /** Where the conversation would begin otherwise. */
  changes: { model?: OptionChange; others: OptionChange[] };
  /** Set while the model to begin with can't be used. */
  staleModel?: StaleModel;
} {
  const [chosenByAgent, setChosenByAgent] = useState<Record<string, Record<string, string>>>({});
  const savedModel = useAgentStateStore((state) => agent && state.byAgent[agent.id]?.selectedModel);
  const { staleModels } = useEffectiveModels().state;
  const { defaultModel } = useModels().state;
  useEffect(
    () => useAgentStateStore.getState().syncDefaultModel(defaultModelKey(defaultModel)),
    [defaultModel],
  );

  const { model: modelOption, effort } = readAgentOptions(offered);
  const modelId = modelOption?.id ?? USUAL_MODEL_OPTION;
  const chosen = { ...(savedModel && { [modelId]: savedModel }), ...chosenByAgent[agent?.id ?? ""] };
  const missed = STALE_MODEL_STRATEGIES.includes(agent?.envStrategy) ? staleModels : [];
  const known = offered.map((option) => (option === modelOption ? withModels(option, missed) : option));
  const beginning = optionsOfNewConversation(known);
  const model = readAgentOptions(optionsOfNewConversation(known, chosen)).model;
  // The agent's own word on the effort is for the model that it would begin with.
  const levels = useModelPickerOptions(model?.options)?.find(
    ({ value }) => value === model?.currentValue,
  )?.thinkingLevels;
  const isOtherModel = model?.currentValue !== modelOption?.currentValue;
  const otherEffort = effort && levels && isOtherModel ? withLevels(effort, levels) : undefined;
  const options = optionsOfNewConversation(
    known.map((option) => (otherEffort && option === effort ? otherEffort : option)),
    chosen,
  );

  function choose(changes: OptionChange[]) {
    if (!agent) return;
    const values = Object.fromEntries(changes.map(({ configId, value }) => [configId, value]));
    setChosenByAgent({ ...chosenByAgent, [agent.id]: { ...chosenByAgent[agent.id], ...values } });
    if (values[modelId]) useAgentStateStore.getState().setSelectedModel(agent.id, values[modelId]);
  }

  const wanted =
    options.length > 0
      ? options
          .filter(
            ({ id, currentValue }, index) =>
              currentValue !== beginning[index]?.currentValue || id === otherEffort?.id,
          )
          .map(({ id, currentValue }) => ({ configId: id, value: currentValue }))
      : // An agent that hasn't said yet what it offers is told all the same.
        Object.entries(chosen).map(([configId, value]) => ({ configId, value }));
  return {
    options,
    choose,
    changes: {
      model: wanted.find(({ configId }) => configId === modelId),
      others: wanted.filter(({ configId }) => configId !== modelId),
    },
    staleModel: missed.find((one) => modelValue(one) === model?.currentValue),
  };
}

function withModels(option: ConfigOption, models: readonly StaleModel[]): ConfigOption {
  const more = models.map((one) => ({ value: modelValue(one), name: one.model }));
  const isNew = ({ value }: { value: string }) => !option.options.some((known) => known.value === value);
  return { ...option, options: [...option.options, ...more.filter(isNew)] };
}

function withLevels(effort: ConfigOption, levels: readonly string[]): ConfigOption {
  return {
    ...effort,
    options: levels.map((value) => ({ value })),
    currentValue: nearestLevel(levels, effort.currentValue) ?? effort.currentValue,
  };
}
