import type { TFunction } from "i18next";
import type { ConfigOption, ConfigOptionValue } from "#service-api/conversations.ts";
import { THINKING_LEVELS } from "#service-api/models.ts";
import { isModeOption } from "#service-client/queries/config-options.ts";

export interface Choice {
  value: string;
  label: string;
  description?: string;
  danger?: boolean;
}

/** Agents name their options as they like; these are the ones that a composer has menus for. */
export function readAgentOptions(options: readonly ConfigOption[]) {
  const find = (category: string, id: string) =>
    options.find((option) => option.category === category || option.id === id);
  return {
    model: find("model", "model"),
    mode: options.find(isModeOption),
    effort: find("thought_level", "effort"),
  };
}

const PERMISSION_MODES = ["default", "bypassPermissions"];

/** The modes that say only what the agent may do unasked. */
export function getPermissionModeOptions(options: readonly ConfigOptionValue[], t: TFunction): Choice[] {
  return PERMISSION_MODES.filter((mode) => options.some(({ value }) => value === mode)).map((mode) => ({
    value: mode,
    label: t(`agent:chat.permissionModes.${mode}.label`),
    description: t(`agent:chat.permissionModes.${mode}.desc`),
    danger: mode === "bypassPermissions",
  }));
}

/** The modes of an agent that has its own idea of them. */
export function getAgentModeOptions(options: readonly ConfigOptionValue[]): Choice[] {
  return options.some(({ value }) => PERMISSION_MODES.includes(value)) ? [] : options.map(toChoice);
}

export function toChoice({ value, name, label, description }: ConfigOptionValue): Choice {
  return { value, label: name || label || value, description };
}

/** Where a model doesn't know the level, the next higher one comes nearest; else the highest. */
export function nearestLevel(levels: readonly string[], wanted: string): string | undefined {
  const rank = (level: string) => (THINKING_LEVELS as readonly string[]).indexOf(level);
  return levels.find((level) => rank(level) >= rank(wanted)) ?? levels.at(-1);
}

/**
 * The options as a new conversation begins with them: in the mode that asks, whatever the agent itself would begin in, and
 * then as the user has chosen.
 */
export function optionsOfNewConversation(
  options: readonly ConfigOption[],
  chosen: Readonly<Record<string, string>> = {},
): ConfigOption[] {
  return options.map((option) => {
    const isOffered = (wanted?: string) => option.options.some(({ value }) => value === wanted);
    const wanted = [chosen[option.id], isModeOption(option) ? "default" : undefined].find(isOffered);
    return { ...option, currentValue: wanted ?? option.currentValue };
  });
}
