/*
 * Reads the agent's options and shows up to two menus, one for its mode and one for its model with
 * the effort. A choice isn't kept here: it goes up as a list of changes, and the menus show it
 * once `options` comes back with new current values.
 */
import { Route, ShieldAlert, ShieldCheck } from "lucide-react";
import { useTranslation } from "react-i18next";
import type { ConfigOption } from "#service-api/conversations.ts";
import type { IconSource } from "#ui/icon.tsx";
import { Menu, MenuItem, MenuLabel } from "#ui/menu.tsx";
import type { OptionChange } from "../../queries/conversation-changes.ts";
import {
  type Choice,
  getAgentModeOptions,
  getPermissionModeOptions,
  readAgentOptions,
  toChoice,
} from "./agent-options.ts";
import { ModelMenu } from "./model-menu.tsx";
import { ToolbarMenuButton } from "./toolbar-menu-button.tsx";

interface AgentOptionMenusProps {
  /** With the values that hold, or that the first prompt will set. */
  options: readonly ConfigOption[];
  disabled?: boolean;
  /** Gets several at once where one choice means several: a model with its effort. */
  onChange(changes: OptionChange[]): void;
  onConfigureModel?(): void;
}

/** What the agent may do unasked, and which model thinks how hard. */
export function AgentOptionMenus({ options, disabled, onChange, onConfigureModel }: AgentOptionMenusProps) {
  const { t } = useTranslation("agent");
  const { model, mode, effort } = readAgentOptions(options);
  // At most one of the two lists has entries: as soon as an agent offers one of the known
  // permission modes, `getAgentModeOptions` answers an empty list. So the sum below is the length
  // of the list that is shown, and a single mode gets no menu, as there would be nothing to
  // choose.
  const rights = mode ? getPermissionModeOptions(mode.options, t) : [];
  const ownModes = mode ? getAgentModeOptions(mode.options) : [];
  // A model that is already current is left out of the changes: with model A current, choosing A
  // at "high" sends the effort alone, while B at "high" sends the model and then the effort. A
  // level is dropped if the agent has no effort option.
  return (
    <>
      {mode && rights.length + ownModes.length > 1 && (
        <ModeMenu
          title={t(rights.length > 0 ? "chat.permissionLabel" : "chat.agentModeLabel")}
          choices={rights.length > 0 ? rights : ownModes}
          current={currentChoice(mode, [...rights, ...ownModes])}
          disabled={disabled}
          onSelect={(value) => onChange([{ configId: mode.id, value }])}
        />
      )}
      {model && (
        <ModelMenu
          model={model}
          effort={effort}
          disabled={disabled}
          onConfigure={onConfigureModel}
          onSelect={(value, level) =>
            onChange([
              ...(value === model.currentValue ? [] : [{ configId: model.id, value }]),
              ...(effort && level ? [{ configId: effort.id, value: level }] : []),
            ])
          }
        />
      )}
    </>
  );
}

/** An agent may be in a mode that isn't offered here, such as planning: then it is called by the agent's own name. */
function currentChoice({ currentValue, options }: ConfigOption, choices: Choice[]): Choice {
  // The offered choices come first because they carry the translated label and the danger flag. A
  // mode that the agent lists but the menu doesn't gets the agent's name for it, and one that is
  // listed nowhere shows its bare value.
  return (
    choices.find(({ value }) => value === currentValue) ??
    toChoice(options.find(({ value }) => value === currentValue) ?? { value: currentValue })
  );
}

/**
 * `current` is passed apart from `choices` because it may not be among them. The button then still
 * names it, while no item in the menu is checked.
 */
function ModeMenu({
  title,
  choices,
  current,
  disabled,
  onSelect,
}: {
  title: string;
  choices: Choice[];
  current: Choice;
  disabled?: boolean;
  onSelect(value: string): void;
}) {
  return (
    <Menu
      side="top"
      align="end"
      disabled={disabled}
      className="w-72"
      trigger={
        <ToolbarMenuButton
          icon={modeIcon(current)}
          title={title}
          value={current.label}
          disabled={disabled}
          className={current.danger ? "text-destructive" : undefined}
        />
      }
    >
      <MenuLabel>{title}</MenuLabel>
      {choices.map((choice) => (
        <MenuItem
          key={choice.value}
          icon={modeIcon(choice)}
          description={choice.description}
          tone={choice.danger ? "destructive" : undefined}
          checked={choice.value === current.value}
          onSelect={() => onSelect(choice.value)}
        >
          {choice.label}
        </MenuItem>
      ))}
    </Menu>
  );
}

/**
 * Danger is tested first, so it decides the icon whatever the value is. `toChoice` sets no such
 * flag, so an agent's own modes get the route icon unless their value is "default".
 */
function modeIcon({ value, danger }: Choice): IconSource {
  if (danger) return ShieldAlert;
  return value === "default" ? ShieldCheck : Route;
}
