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
import { orSayWhy } from "../or-say-why.ts";
import { EditProviderDialog } from "./edit-provider-dialog.tsx";
import { ModelLimitsEditor } from "./model-limits-editor.tsx";
import { PROTOCOL_LABELS } from "./provider-form.tsx";
import { ProviderIcon } from "./provider-icon.tsx";
import { acceptsSlotImpact, computeSlotImpact } from "./slot-impact.tsx";

/** One provider: whether agents may use it, and what its models are used for. */
export function ProviderCard({ provider }: { provider: ModelProvider }) {
  const { t } = useTranslation("agent");
  const { state, setEnabled, updateProvider } = useModels();
  const [isEditing, setIsEditing] = useState(false);
  const { id, name, baseUrl, apiKey } = provider;
  const models = providerModelIds(provider);
  const isOn = state.enabled.includes(id);

  async function switchTo(on: boolean) {
    if (!on && !(await acceptsSlotImpact(t, computeSlotImpact(state, id)))) return;
    const others = state.enabled.filter((one) => one !== id);
    await orSayWhy(async () => {
      const { busyAgents, shadowedBy } = await setEnabled(on ? [...others, id] : others);
      toast.success(t(busyAgents.length > 0 ? "model.enableDeferred" : "model.enableApplied"));
      if (shadowedBy.length > 0) toast.warning(t("model.switchShadowed", { agents: shadowedBy.join(", ") }));
    });
  }

  async function removeModel(model: string) {
    const left = models.filter((one) => one !== model);
    if (!(await acceptsSlotImpact(t, computeSlotImpact(state, id, left)))) return;
    await orSayWhy(() => updateProvider(id, { models: left }));
  }

  return (
    <Card role="group" aria-label={name}>
      <header className="flex items-center gap-3 px-4 py-3">
        <ProviderIcon name={name} baseUrl={baseUrl} />
        <div className="min-w-0 flex-1">
          <h2 className="truncate font-medium">{name}</h2>
          <p className="truncate text-muted-foreground text-xs">
            {baseUrl} · {t(PROTOCOL_LABELS[providerProtocol(provider)])}
          </p>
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
        {models.map((model) => (
          <ModelRow
            key={model}
            provider={provider}
            model={model}
            canBeChosen={isOn && Boolean(baseUrl && apiKey)}
            onRemove={() => removeModel(model)}
          />
        ))}
      </ul>
      <EditProviderDialog open={isEditing} onOpenChange={setIsEditing} provider={provider} />
    </Card>
  );
}

function ModelRow({
  provider,
  model,
  canBeChosen,
  onRemove,
}: {
  provider: ModelProvider;
  model: string;
  canBeChosen: boolean;
  onRemove: () => void;
}) {
  const { t } = useTranslation("agent");
  const { state, setDefaultModel, setSmallModel } = useModels();
  const ref = { providerId: provider.id, model };
  const fills = (slot: "defaultModel" | "smallModel") =>
    state[slot]?.providerId === provider.id && state[slot].model === model;
  const [isDefault, isSmall] = [fills("defaultModel"), fills("smallModel")];
  const { state: effective } = useEffectiveModels();
  const [isConfiguring, setIsConfiguring] = useState(false);
  const hasSettings = Object.hasOwn(provider.modelOptions ?? {}, model);
  const { contextWindow } = providerModelOptions(
    (!hasSettings && effective.providers[provider.id]) || provider,
    model,
  );
  const disabledReason = !canBeChosen && t("model.slotNeedsEnabled");

  const choose = (set: typeof setDefaultModel, isChosen: boolean) =>
    orSayWhy(async () => {
      const { busyAgents } = await set(isChosen ? null : ref);
      toast.success(t(busyAgents.length > 0 ? "model.slotDeferred" : "model.slotSaved"));
    });

  return (
    <li className="group/model flex min-h-8 items-center gap-2 rounded-sm px-2 hover:bg-tint/4">
      <span className="min-w-0 truncate">{model}</span>
      {contextWindow && (
        <Badge outline title={t("model.contextWindowLabel")}>
          {formatContextSize(contextWindow)}
        </Badge>
      )}
      {isDefault && <Badge tone="brand">{t("model.defaultBadge")}</Badge>}
      {isSmall && <Badge icon={Feather}>{t("model.smallBadge")}</Badge>}
      <span className="hover-fade ml-auto flex opacity-0 focus-within:opacity-100 group-hover/model:opacity-100">
        <IconButton
          icon={Star}
          size="sm"
          pressed={isDefault}
          label={t(isDefault ? "model.unsetDefaultModel" : "model.setDefaultModel")}
          disabledReason={disabledReason}
          onClick={() => choose(setDefaultModel, isDefault)}
        />
        <IconButton
          icon={Feather}
          size="sm"
          pressed={isSmall}
          label={t(isSmall ? "model.unsetSmallModel" : "model.setSmallModel")}
          disabledReason={disabledReason}
          onClick={() => choose(setSmallModel, isSmall)}
        />
        <IconButton
          icon={SlidersHorizontal}
          size="sm"
          label={t("model.configureLimits")}
          onClick={() => setIsConfiguring(true)}
        />
        <IconButton icon={Trash2} size="sm" label={t("model.removeModel")} onClick={onRemove} />
      </span>
      <ModelLimitsEditor
        open={isConfiguring}
        onOpenChange={setIsConfiguring}
        provider={provider}
        modelId={model}
      />
    </li>
  );
}
