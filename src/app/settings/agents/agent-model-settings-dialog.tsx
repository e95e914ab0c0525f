/*
 * Edits the provider, the main model and the optional models for single roles that an agent works
 * with. The form keeps its own draft, seeded from value, and the caller hears nothing before
 * saving. The model lists depend on the provider, so choosing another resets what was picked below
 * it. Saving hands over the whole choice, or null for the default, and closes the dialog only on
 * success.
 */
import { type FormEvent, useState } from "react";
import { useTranslation } from "react-i18next";
import { providerModelIds } from "#service-api/model-options.ts";
import type { AnthropicModelRef, ModelProvider } from "#service-api/models.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { Select } from "#ui/select.tsx";
import { Separator } from "#ui/separator.tsx";
import { orSayWhy } from "../or-say-why.ts";

/**
 * Drives the type, the order of the fields and what rolesOf copies; a new role needs an entry in
 * ROLE_LABELS as well.
 */
const MODEL_FAMILIES = ["opus", "sonnet", "haiku", "reasoning"] as const;
type ModelRoles = Pick<AnthropicModelRef, (typeof MODEL_FAMILIES)[number]>;

const ROLE_LABELS = {
  opus: "model.roleOpus",
  sonnet: "model.roleSonnet",
  haiku: "model.roleHaiku",
  reasoning: "model.roleReasoning",
} as const;

interface ModelSettingsProps {
  providers: readonly ModelProvider[];
  /** Null means that the agent works with the default model. */
  value: AnthropicModelRef | null;
  onSave: (value: AnthropicModelRef | null) => Promise<unknown>;
}

export function AgentModelSettingsDialog({
  open,
  onOpenChange,
  ...form
}: ModelSettingsProps & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation("agent");
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t("agents.modelSettingsTitle")}
      description={t("agents.modelSettingsDesc")}
    >
      <ModelSettingsForm {...form} onClose={() => onOpenChange(false)} />
    </Dialog>
  );
}

function ModelSettingsForm({
  providers,
  value,
  onSave,
  onClose,
}: ModelSettingsProps & { onClose: () => void }) {
  const { t } = useTranslation("agent");
  // Only a seed: a changed value does not reach a form that is already mounted.
  // AnthropicModelPicker passes a value only when its provider is in the list, so the lookup below
  // finds it.
  const [providerId, setProviderId] = useState(value?.providerId ?? null);
  const [model, setModel] = useState(value?.model ?? null);
  const [roles, setRoles] = useState<ModelRoles>(() => rolesOf(value));
  const [isSaving, setIsSaving] = useState(false);
  const provider = providers.find(({ id }) => id === providerId);
  const models = provider ? providerModelIds(provider) : [];

  // The old model and roles go together with the old provider. Switching to one with the models
  // "a" and "b" selects "a" and empties the roles; clearing the provider sets the model to null
  // too.
  function chooseProvider(next: ModelProvider | undefined) {
    setProviderId(next?.id ?? null);
    setModel((next && providerModelIds(next)[0]) ?? null);
    setRoles({});
  }

  async function save(event: FormEvent) {
    // Keeps the browser from submitting the form itself, which would load the page anew.
    event.preventDefault();
    setIsSaving(true);
    // A provider without a model is saved as null, just like no provider. roles is spread last and
    // so must hold nothing but role keys, or it would overwrite the freshly chosen providerId and
    // model.
    const isSaved = await orSayWhy(() =>
      onSave(providerId && model ? { providerId, model, ...roles } : null),
    );
    // The button is released after a failure as well, and the draft stays for another try.
    setIsSaving(false);
    if (isSaved) onClose();
  }

  return (
    <form className="contents" onSubmit={save}>
      <DialogBody>
        <Field label={t("agents.providerSelect")}>
          <Select
            options={providers.map(({ id, name }) => ({ value: id, label: name }))}
            value={providerId}
            onValueChange={(id) => chooseProvider(providers.find((one) => one.id === id))}
            emptyLabel={t("agents.providerDefault")}
            onClear={() => chooseProvider(undefined)}
          />
        </Field>
        <Field label={t("agents.mainModel")}>
          <Select options={optionsOf(models)} value={model} onValueChange={setModel} disabled={!provider} />
        </Field>
        <Separator />
        <div>
          <h3 className="font-medium">{t("model.roleMapping")}</h3>
          <p className="text-muted-foreground text-xs">
            {t(provider ? "model.roleMappingDesc" : "agents.roleMappingNeedsProvider")}
          </p>
        </div>
        <AgentModelRoleSelect models={models} value={roles} onChange={setRoles} disabled={!provider} />
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t("agents.cancel")}</Button>
        <Button type="submit" variant="primary" busy={isSaving}>
          {t("agents.save")}
        </Button>
      </DialogFooter>
    </form>
  );
}

/**
 * Keeps no state of its own: each change is answered with the whole mapping, not just with the
 * role that changed.
 */
function AgentModelRoleSelect({
  models,
  value,
  onChange,
  disabled,
}: {
  models: readonly string[];
  value: ModelRoles;
  onChange: (value: ModelRoles) => void;
  disabled: boolean;
}) {
  const { t } = useTranslation("agent");
  return (
    <div className="grid grid-cols-2 gap-3.5">
      {MODEL_FAMILIES.map((role) => (
        <Field key={role} label={t(ROLE_LABELS[role])}>
          <Select
            options={optionsOf(models)}
            value={value[role] ?? null}
            onValueChange={(model) => onChange({ ...value, [role]: model })}
            emptyLabel={t("model.roleNone")}
            onClear={() => {
              // Takes the key out instead of setting it to null: clearing haiku in { opus: "a",
              // haiku: "b" } leaves { opus: "a" }.
              const { [role]: _, ...others } = value;
              onChange(others);
            }}
            placeholder={t("model.rolePlaceholder")}
            disabled={disabled}
          />
        </Field>
      ))}
    </div>
  );
}

/**
 * Copies just the roles that are set and leaves providerId and model behind, which save relies on.
 * Null gives an empty object.
 */
function rolesOf(value: AnthropicModelRef | null): ModelRoles {
  return Object.fromEntries(MODEL_FAMILIES.flatMap((role) => (value?.[role] ? [[role, value[role]]] : [])));
}

/**
 * A model has no separate name here, so its id serves as value and label.
 */
function optionsOf(models: readonly string[]) {
  return models.map((model) => ({ value: model, label: model }));
}
