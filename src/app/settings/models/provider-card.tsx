/*
 * Shows one provider as a card with an on/off switch, its models, and the slots they fill as
 * default or small model. Each change that could take a model away from a slot, such as switching
 * off or removing a model, asks the user first and is written only after a yes. Writes go through
 * orSayWhy, and toasts tell whether busy agents delay the effect. The buttons of the models and
 * both dialogs are created at the first pointer entry or focus and then stay.
 */
import { Feather, SlidersHorizontal, Star, Trash2 } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { providerModelIds, providerModelOptions, providerProtocol } from "#service-api/model-options.ts";
import type { ModelProvider } from "#service-api/models.ts";
import { formatContextSize } from "#service-client/model-picker.ts";
import { useEffectiveModels, useModels } from "#service-client/queries/models.ts";
import { Badge } from "#ui/badge.tsx";
import { Button } from "#ui/button.tsx";
import { Card } from "#ui/card.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";
import { TruncatedText } from "#ui/truncated-text.tsx";
import { orSayWhy } from "../or-say-why.ts";
import { EditProviderDialog } from "./edit-provider-dialog.tsx";
import { ModelLimitsEditor } from "./model-limits-editor.tsx";
import { PROTOCOL_LABELS } from "./provider-form.tsx";
import { ProviderIcon } from "./provider-icon.tsx";
import { acceptsSlotImpact, computeSlotImpact } from "./slot-impact.tsx";

/**
 * The names are also the keys under which the models state holds its slots, so state[slot] works
 * directly.
 */
type Slot = "defaultModel" | "smallModel";

/** One provider: whether agents may use it, and what its models are used for. */
export function ProviderCard({ provider }: { provider: ModelProvider }) {
  const { t } = useTranslation("agent");
  const { state, setEnabled, updateProvider, setDefaultModel, setSmallModel } = useModels();
  // A second view of the models, used here only to find context windows that the provider's own
  // options don't give.
  const { state: effective } = useEffectiveModels();
  // Lives in the card, not in the dialog, because the dialog isn't created until the card has been
  // in use. That flag is never set back, so an open dialog survives the pointer's leaving.
  const [isEditing, setIsEditing] = useState(false);
  // Of twenty providers with ten models each, hardly one is changed: the others do without a thousand buttons.
  const [isInUse, setIsInUse] = useState(false);
  // Closing changes open alone and keeps the model id, so the editor doesn't lose its subject as
  // it closes.
  const [configured, setConfigured] = useState({ model: "", open: false });
  // The empty default matters to contextWindowOf: Object.hasOwn throws on undefined.
  const { id, name, baseUrl, apiKey, modelOptions = {} } = provider;
  const models = providerModelIds(provider);
  const isOn = state.enabled.includes(id);

  async function switchTo(on: boolean) {
    // Switching on takes nothing away and needs no question. Switching off asks without a model
    // list, since all of the provider's models drop out.
    if (!on && !(await acceptsSlotImpact(t, computeSlotImpact(state, id)))) return;
    // Taking the id out first prevents a double entry. With a, b and c enabled, switching b off
    // sends a and c; switching it on again sends a, c and b, so it moves to the end.
    const others = state.enabled.filter((one) => one !== id);
    await orSayWhy(async () => {
      const { busyAgents, shadowedBy } = await setEnabled(on ? [...others, id] : others);
      toast.success(t(busyAgents.length > 0 ? "model.enableDeferred" : "model.enableApplied"));
      // Comes in addition to the success message: the switch was stored, but for the agents named
      // here something else takes precedence.
      if (shadowedBy.length > 0) toast.warning(t("model.switchShadowed", { agents: shadowedBy.join(", ") }));
    });
  }

  async function removeModel(model: string) {
    const left = models.filter((one) => one !== model);
    // The question is about the models that remain, so removing one that fills no slot should
    // touch nothing.
    if (!(await acceptsSlotImpact(t, computeSlotImpact(state, id, left)))) return;
    // Sends only the list of models; the other settings of the provider are not part of this
    // update.
    await orSayWhy(() => updateProvider(id, { models: left }));
  }

  // Both ids must agree, because two providers can offer a model of the same name. An empty slot
  // gives undefined on the left and so false.
  const fills = (slot: Slot, model: string) => state[slot]?.providerId === id && state[slot].model === model;

  /** A model that fills the slot already leaves it. */
  async function choose(slot: Slot, model: string) {
    // Both setters take the same argument and return the busy agents, which lets one function
    // serve both slots.
    const set = slot === "defaultModel" ? setDefaultModel : setSmallModel;
    await orSayWhy(async () => {
      // null empties the slot. Choosing the current default again therefore removes it, while
      // choosing another model replaces it in one step.
      const { busyAgents } = await set(fills(slot, model) ? null : { providerId: id, model });
      toast.success(t(busyAgents.length > 0 ? "model.slotDeferred" : "model.slotSaved"));
    });
  }

  // Options stored for the model win as a whole: if they exist but hold no context window, the
  // effective view is not asked. Otherwise the provider of the same id there answers, and if it
  // has none, the result is undefined and no badge shows.
  function contextWindowOf(model: string): number | undefined {
    const known = Object.hasOwn(modelOptions, model) ? provider : effective.providers[id];
    return known && providerModelOptions(known, model).contextWindow;
  }

  return (
    <Card
      role="group"
      aria-label={name}
      onPointerEnter={() => setIsInUse(true)}
      onFocus={() => setIsInUse(true)}
    >
      <header className="flex items-center gap-3 px-4 py-3">
        <ProviderIcon name={name} baseUrl={baseUrl} />
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-medium">{name}</h2>
          <TruncatedText className="block text-muted-foreground text-xs">
            {t("model.baseUrl")}: {baseUrl} · {t("model.protocol")}:{" "}
            {t(PROTOCOL_LABELS[providerProtocol(provider)])}
          </TruncatedText>
        </div>
        <Button size="sm" variant="ghost" onClick={() => setIsEditing(true)}>
          {t("model.edit")}
        </Button>
        <Switch aria-label={name} checked={isOn} onCheckedChange={switchTo} />
      </header>
      <ul className="border-t px-2 py-1.5">
        {models.length === 0 && (
          <li className="px-2 py-1 text-muted-foreground">{t("model.modelListEmpty")}</li>
        )}
        {models.map((model) => {
          // One model may fill both slots at once and then carries both badges.
          const [isDefault, isSmall] = [fills("defaultModel", model), fills("smallModel", model)];
          const contextWindow = contextWindowOf(model);
          return (
            <li
              key={model}
              className="group/model flex min-h-8 items-center gap-2 rounded-sm px-2 hover:bg-tint/4"
            >
              <TruncatedText>{model}</TruncatedText>
              {contextWindow && (
                <Badge outline title={t("model.contextWindowLabel")}>
                  {formatContextSize(contextWindow)}
                </Badge>
              )}
              {isDefault && <Badge tone="brand">{t("model.defaultBadge")}</Badge>}
              {isSmall && <Badge icon={Feather}>{t("model.smallBadge")}</Badge>}
              {isInUse && (
                <ModelActions
                  isDefault={isDefault}
                  isSmall={isSmall}
                  canBeChosen={isOn && Boolean(baseUrl && apiKey)}
                  onChoose={(slot) => choose(slot, model)}
                  onConfigure={() => setConfigured({ model, open: true })}
                  onRemove={() => removeModel(model)}
                />
              )}
            </li>
          );
        })}
      </ul>
      {isInUse && (
        <>
          <EditProviderDialog open={isEditing} onOpenChange={setIsEditing} provider={provider} />
          <ModelLimitsEditor
            open={configured.open}
            onOpenChange={(open) => setConfigured({ ...configured, open })}
            provider={provider}
            modelId={configured.model}
          />
        </>
      )}
    </Card>
  );
}

/**
 * Four buttons that stay invisible until the row is hovered or one of them has the focus, so they
 * can be reached by keyboard too. They hold no state: the card decides what a click does,
 * including any question to the user.
 */
function ModelActions({
  isDefault,
  isSmall,
  canBeChosen,
  onChoose,
  onConfigure,
  onRemove,
}: {
  isDefault: boolean;
  isSmall: boolean;
  /**
   * True when the provider is switched on and has both an address and a key. It concerns the two
   * slot buttons; configuring and removing don't depend on it.
   */
  canBeChosen: boolean;
  /**
   * Called alike for setting and unsetting; the card tells the two apart by looking at what the
   * slot holds now.
   */
  onChoose: (slot: Slot) => void;
  onConfigure: () => void;
  onRemove: () => void;
}) {
  const { t } = useTranslation("agent");
  // Is false when the model can be chosen, which means no reason. One text covers all causes, so a
  // missing key reads the same as a provider that is switched off.
  const disabledReason = !canBeChosen && t("model.slotNeedsEnabled");
  return (
    <span className="hover-fade ml-auto flex opacity-0 focus-within:opacity-100 group-hover/model:opacity-100">
      <IconButton
        icon={Star}
        pressed={isDefault}
        label={t(isDefault ? "model.unsetDefaultModel" : "model.setDefaultModel")}
        disabledReason={disabledReason}
        onClick={() => onChoose("defaultModel")}
      />
      <IconButton
        icon={Feather}
        pressed={isSmall}
        label={t(isSmall ? "model.unsetSmallModel" : "model.setSmallModel")}
        disabledReason={disabledReason}
        onClick={() => onChoose("smallModel")}
      />
      <IconButton icon={SlidersHorizontal} label={t("model.configureLimits")} onClick={onConfigure} />
      <IconButton icon={Trash2} label={t("model.removeModel")} onClick={onRemove} />
    </span>
  );
}
