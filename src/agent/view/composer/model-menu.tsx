/*
 * Shows the agent's models as a menu in up to two sections, with a card beside a model where there
 * is something to tell. Choosing a row reports the model alone, choosing a level in a card reports
 * model and level together. No choice is kept here: the mark, the button's text and the level on
 * show follow from the current values handed in, so a choice shows only once the caller passes new
 * ones.
 */
import { Brain, Settings2 } from "lucide-react";
import { Fragment } from "react";
import { useTranslation } from "react-i18next";
import type { ConfigOption } from "#service-api/conversations.ts";
import { THINKING_LEVELS } from "#service-api/models.ts";
import { type ModelPickerOption, useModelPickerOptions } from "#service-client/model-picker.ts";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { Menu, MenuItem, MenuLabel, MenuSeparator } from "#ui/menu.tsx";
import { RadioList } from "#ui/radio-list.tsx";
import { type Choice, nearestLevel, toChoice } from "./agent-options.ts";
import { ToolbarMenuButton } from "./toolbar-menu-button.tsx";

/** The models that the agent offers; a card beside each tells more and sets how hard it thinks. */
export function ModelMenu({
  model,
  effort,
  disabled,
  onSelect,
  onConfigure,
}: {
  model: ConfigOption;
  effort?: ConfigOption;
  disabled?: boolean;
  onSelect(model: string, effort?: string): void;
  /** Leads to where models are added. */
  onConfigure?(): void;
}) {
  const { t } = useTranslation("agent");
  const models = useModelPickerOptions(model.options) ?? [];
  // Undefined when the current value is not among the models; then no row is marked, and the
  // button falls back to the raw value as long as the list holds other models.
  const current = models.find(({ value }) => value === model.currentValue);
  const sections = sectionsOf(models);

  // The current model takes its levels from the effort option, the others from their own list,
  // which may be missing and then gives none.
  function effortsOf({ value, thinkingLevels = [], reason }: ModelPickerOption): Choice[] {
    // A reason also disables the model's row, so levels in its card would offer a choice that the
    // row refuses.
    if (!effort || reason) return [];
    // What the agent offers now belongs to the current model.
    const levels =
      value === model.currentValue ? effort.options : thinkingLevels.map((level) => ({ value: level }));
    return levels.map(toChoice);
  }

  return (
    <Menu
      side="top"
      align="end"
      disabled={disabled}
      className="w-64"
      trigger={
        <ToolbarMenuButton
          icon={Brain}
          title={t("chat.modelLabel")}
          // Without any model an agent may still name one, such as "unknown/unknown".
          value={current?.label || (models.length > 0 && model.currentValue) || t("chat.modelLabel")}
          disabled={disabled}
        />
      }
    >
      {models.length === 0 && <p className="px-2 py-1.5 text-muted-foreground">{t("chat.modelEmpty")}</p>}
      {sections.map(({ titleKey, members }, index) => (
        <Fragment key={titleKey}>
          {index > 0 && <MenuSeparator />}
          <MenuLabel>{t(titleKey)}</MenuLabel>
          {members.map((option) => {
            const efforts = effortsOf(option);
            // A single level is no choice: a model with one level and neither group, source nor
            // context window gets a plain row without a card.
            const hasDetails =
              option.group || option.source || option.contextWindowLabel || efforts.length > 1;
            // A model with a reason stays in the list, with the reason as its description, but it
            // is not marked even when it is the current one.
            return (
              <MenuItem
                key={option.value}
                checked={option === current && !option.reason}
                disabled={Boolean(option.reason)}
                description={option.reason}
                onSelect={() => onSelect(option.value)}
                details={
                  hasDetails && (
                    <ModelDetails
                      option={option}
                      efforts={efforts}
                      isCurrent={option === current}
                      currentEffort={effort?.currentValue}
                      onSelectEffort={(level) => onSelect(option.value, level)}
                    />
                  )
                }
              >
                {option.label}
              </MenuItem>
            );
          })}
        </Fragment>
      ))}
      {onConfigure && (
        <>
          <MenuSeparator />
          <MenuItem icon={Settings2} onSelect={onConfigure}>
            {t("chat.configureModelEntry")}
          </MenuItem>
        </>
      )}
    </Menu>
  );
}

/** Models that a plug-in hosts stand apart from the user's own, and those of one provider together. */
function sectionsOf(models: readonly ModelPickerOption[]) {
  // Groups keep the order in which they first appear, and so do their members: models of groups A,
  // B, A come out as A, A, B. Models without a group share one.
  const groups = [...Map.groupBy(models, ({ group }) => group).values()];
  // One member with a source makes the whole group hosted, so a group is never split between the
  // two sections.
  const isHosted = (group: ModelPickerOption[]) => group.some(({ source }) => source);
  const hosted = groups.filter(isHosted).flat();
  const personal = groups.filter((group) => !isHosted(group)).flat();
  // With only one kind there is nothing to tell apart, so all models stand under the general
  // heading; an empty list gives no section at all.
  if (hosted.length === 0 || personal.length === 0) {
    return models.length > 0 ? [{ titleKey: "chat.modelLabel", members: groups.flat() }] : [];
  }
  // The title keys serve as React keys in the menu, too, so they have to differ.
  return [
    { titleKey: "chat.modelPersonalLabel", members: personal },
    { titleKey: "chat.modelHostedLabel", members: hosted },
  ];
}

function ModelDetails({
  option: { label, group, source, contextWindowLabel },
  efforts,
  isCurrent,
  currentEffort = "",
  onSelectEffort,
}: {
  option: ModelPickerOption;
  efforts: Choice[];
  /**
   * Decides only whether a level is marked in the list; the level beside the effort label is shown
   * for other models as well.
   */
  isCurrent: boolean;
  currentEffort?: string;
  onSelectEffort(effort: string): void;
}) {
  const { t } = useTranslation("agent");
  // A level listed in THINKING_LEVELS gets its translated name, another one keeps the label it
  // came with.
  const levelName = ({ value, label }: Choice) =>
    THINKING_LEVELS.some((level) => level === value) ? t(`model.thinkingLevelNames.${value}`) : label;
  const levels = efforts.map(({ value }) => value);
  // Another model's levels need not contain the current effort. With the levels "low" and "high",
  // a current "high" is kept, while "medium" goes to nearestLevel. The result is only for show:
  // nothing is reported until the user picks a level.
  const present = levels.includes(currentEffort) ? currentEffort : nearestLevel(levels, currentEffort);
  // Finds nothing when there are no levels, and then the part for choosing one is left out.
  const shown = efforts.find(({ value }) => value === present);
  // A fact without a value gets no row, so a model that only has a group shows just its provider.
  const facts = [
    [t("chat.modelProviderLabel"), group],
    [t("chat.modelSourceLabel"), source],
    [t("chat.contextWindowLabel"), contextWindowLabel],
  ].filter(([, value]) => value);
  return (
    <>
      <p className="font-medium [overflow-wrap:anywhere]">{label}</p>
      <dl>
        {facts.map(([name, value]) => (
          <div key={name} className="mt-1.5 flex justify-between gap-3">
            <dt className="shrink-0 text-muted-foreground">{name}</dt>
            <dd className="truncate">{value}</dd>
          </div>
        ))}
      </dl>
      {efforts.length > 1 && shown && (
        <Disclosure className="mt-1.5">
          <DisclosureTrigger chevron className="-mx-1 w-[calc(100%+0.5rem)] rounded-xs px-1">
            <span className="flex-1 text-muted-foreground">{t("chat.effortLabel")}</span>
            {levelName(shown)}
          </DisclosureTrigger>
          <DisclosurePanel>
            <RadioList
              aria-label={t("chat.effortLabel")}
              className="pt-1"
              options={efforts.map((effort) => ({ value: effort.value, label: levelName(effort) }))}
              // Choosing a level chooses its model, too, so none of another model's is marked: a click on it would do nothing.
              value={isCurrent && present ? present : null}
              onValueChange={onSelectEffort}
            />
          </DisclosurePanel>
        </Disclosure>
      )}
    </>
  );
}
