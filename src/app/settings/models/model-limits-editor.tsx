/*
 * Edits the token limits, thinking levels and input kinds of one model and stores them in its
 * provider's modelOptions. The form starts from the stored options; one request for the provider's
 * model list may then fill in fields the user hasn't touched. If that answer carries a catalogue
 * match for the host, the capability fields are locked to it until the user chooses to customise
 * them. Saving and resetting share one function that rebuilds the options of the whole provider.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { RotateCcw } from "lucide-react";
import { useEffect, useState } from "react";
import { Controller, useForm, useWatch } from "react-hook-form";
import { useTranslation } from "react-i18next";
import { providerModelIds, providerModelOptions, providerProtocol } from "#service-api/model-options.ts";
import { type ModelOptions, type ModelProvider, THINKING_LEVELS } from "#service-api/models.ts";
import type { FoundModel } from "#service-client/client/models-client.ts";
import { useModels } from "#service-client/queries/models.ts";
import { Button } from "#ui/button.tsx";
import { Dialog, DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { MultiSelect } from "#ui/multi-select.tsx";
import { Switch } from "#ui/switch.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { toast } from "#ui/toast.tsx";
import { orSayWhy } from "../or-say-why.ts";
import {
  type Capability,
  catalogCapability,
  type LimitsForm,
  limitsFormFromOptions,
  limitsFormSchema,
  MODEL_LIMIT_FIELDS,
  NON_TEXT_MODALITIES,
  optionsFromLimitsForm,
  orderExtraModalities,
  orderThinkingLevels,
  sameCapability,
} from "./model-limits-form.ts";

/**
 * Indexed by the entries of MODEL_LIMIT_FIELDS, so a field added there needs a label here.
 */
const LIMIT_LABELS = {
  contextWindow: "model.contextWindowLabel",
  maxOutputTokens: "model.maxOutputTokensLabel",
} as const;

interface ModelOfProvider {
  provider: ModelProvider;
  modelId: string;
}

/** What agents are told of one model, where its provider tells nothing or the user knows better. */
export function ModelLimitsEditor({
  open,
  onOpenChange,
  ...model
}: ModelOfProvider & { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation("agent");
  return (
    <Dialog
      open={open}
      onOpenChange={onOpenChange}
      title={t("model.configureModelTitle", { model: model.modelId })}
    >
      <EditorForm {...model} onClose={() => onOpenChange(false)} />
    </Dialog>
  );
}

function EditorForm({ provider, modelId, onClose }: ModelOfProvider & { onClose: () => void }) {
  const { t } = useTranslation("agent");
  const { updateProvider } = useModels();
  // An own entry counts even if it is empty, and a model id that equals an inherited property name
  // is not mistaken for one. The result decides whether fetched values may fill the form and
  // whether the reset button shows.
  const hasSettings = Object.hasOwn(provider.modelOptions ?? {}, modelId);
  const { register, control, reset, getValues, setValue, handleSubmit, formState } = useForm<LimitsForm>({
    defaultValues: limitsFormFromOptions(providerModelOptions(provider, modelId)),
    resolver: zodResolver(limitsFormSchema),
  });
  // The messages in errors are translation keys set by the schema, so they go through t where they
  // are shown.
  const { errors, isSubmitting } = formState;
  // Resetting goes past handleSubmit, so isSubmitting doesn't cover it. Each of the two buttons is
  // disabled while the other one's work runs.
  const [isResetting, setIsResetting] = useState(false);
  // Watching the value redraws the form when the switch moves, so that the list of levels comes
  // and goes with it. Hiding the list does not clear the chosen levels.
  const reasoning = useWatch({ control, name: "reasoning" });
  // Stays undefined until the provider's answer brings a usable catalogue match; until then
  // nothing is locked and no catalogue note shows.
  const [catalog, setCatalog] = useState<Capability>();
  const [isCustomised, setIsCustomised] = useState(false);
  // Locks the reasoning switch, the levels and the input kinds, but not the two token limits,
  // which stay editable in either state.
  const isLocked = catalog !== undefined && !isCustomised;

  useFoundModel(provider, modelId, (found) => {
    // Stored options win over fetched ones. Without stored options the form takes the fetched
    // values, while fields the user has already changed during the request keep their content.
    if (!hasSettings) reset(limitsFormFromOptions(found), { keepDirtyValues: true });
    // Only a match marked "host" that says something about reasoning or input kinds may lock the
    // fields; otherwise the defaults filled in by catalogCapability would pass for catalogue
    // facts.
    if (found.catalogMatch !== "host" || !(found.reasoning !== undefined || found.inputModalities)) return;
    const known = catalogCapability(found);
    setCatalog(known);
    // Must come after the reset above, because it compares what the form holds now. An untouched
    // form without stored options equals the catalogue and is locked; stored options with
    // reasoning off against a catalogue with reasoning on count as customised and stay editable.
    setIsCustomised(!sameCapability(getValues(), known));
  });

  /** Without options the model goes back to what its provider tells. */
  async function save(options: ModelOptions | undefined, successText: string) {
    // The map is built anew from the other models that are still in the provider's list and have
    // options of their own. With models a, b and c and options for a and b, saving b sends a and
    // b, while resetting b sends a alone. Options of a model no longer listed are dropped.
    const others = providerModelIds(provider)
      .filter((model) => model !== modelId && Object.hasOwn(provider.modelOptions ?? {}, model))
      .map((model) => [model, providerModelOptions(provider, model)]);
    const modelOptions = Object.fromEntries(options ? [...others, [modelId, options]] : others);
    // On failure the dialog stays open with its values, and no success is announced.
    if (!(await orSayWhy(() => updateProvider(provider.id, { modelOptions })))) return;
    toast.success(successText);
    onClose();
  }

  function followCatalog() {
    // Copies the three catalogue fields back over the user's choices and leaves the token limits
    // as typed. Nothing is stored until the form is saved.
    for (const field of ["reasoning", "thinkingLevels", "extraModalities"] as const) {
      if (catalog) setValue(field, catalog[field], { shouldDirty: true });
    }
    // Locks the fields again, now that they hold the catalogue's values.
    setIsCustomised(false);
  }

  return (
    <form
      noValidate
      className="contents"
      onSubmit={handleSubmit((form) => save(optionsFromLimitsForm(form), t("model.saveSuccess")))}
    >
      <DialogBody>
        <div className="grid grid-cols-2 gap-3.5">
          {MODEL_LIMIT_FIELDS.map((field) => (
            <Field
              key={field}
              label={t(LIMIT_LABELS[field])}
              hint={t("model.limitUnit")}
              error={errors[field]?.message && t(errors[field].message)}
            >
              <TextInput
                {...register(field)}
                inputMode="numeric"
                placeholder={t("model.limitBlankPlaceholder")}
                className="tabular-nums"
              />
            </Field>
          ))}
        </div>
        <div className="flex flex-col gap-1.5">
          <div className="flex items-center justify-between">
            <span className="font-medium leading-[18px]">{t("model.thinkingLevelsLabel")}</span>
            <Controller
              control={control}
              name="reasoning"
              render={({ field }) => (
                <Switch
                  aria-label={t("model.reasoningLabel")}
                  checked={field.value}
                  onCheckedChange={field.onChange}
                  disabled={isLocked}
                />
              )}
            />
          </div>
          {reasoning && (
            <Controller
              control={control}
              name="thinkingLevels"
              render={({ field }) => (
                <MultiSelect
                  aria-label={t("model.thinkingLevelsLabel")}
                  options={THINKING_LEVELS.map((value) => ({
                    value,
                    label: t(`model.thinkingLevelNames.${value}`),
                  }))}
                  value={orderThinkingLevels(field.value)}
                  onValueChange={field.onChange}
                  placeholder={t("model.thinkingLevelsPlaceholder")}
                  disabled={isLocked}
                />
              )}
            />
          )}
        </div>
        <Field label={t("model.inputModalitiesLabel")}>
          <Controller
            control={control}
            name="extraModalities"
            render={({ field }) => (
              <MultiSelect
                options={NON_TEXT_MODALITIES.map((value) => ({
                  value,
                  label: t(`model.inputModalityNames.${value}`),
                }))}
                value={orderExtraModalities(field.value)}
                onValueChange={field.onChange}
                placeholder={t("model.inputModalitiesPlaceholder")}
                disabled={isLocked}
              />
            )}
          />
        </Field>
        {catalog && (
          <p className="flex items-baseline justify-between gap-4 text-muted-foreground text-xs">
            {t(isLocked ? "model.capabilityFromCatalog" : "model.capabilityCustomized")}
            <Button
              variant="link"
              size="xs"
              onClick={() => (isLocked ? setIsCustomised(true) : followCatalog())}
            >
              {t(isLocked ? "model.capabilityCustomize" : "model.capabilityUseCatalog")}
            </Button>
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        {hasSettings && (
          <IconButton
            icon={RotateCcw}
            size="md"
            label={t("model.resetOptions")}
            tooltip={t("model.resetOptionsHint")}
            busy={isResetting}
            disabled={isSubmitting}
            className="-ml-2 mr-auto"
            onClick={async () => {
              // A failed update makes save return early rather than close the dialog, so the busy
              // state has to be taken back afterwards for the buttons to work again.
              setIsResetting(true);
              await save(undefined, t("model.resetOptionsSuccess"));
              setIsResetting(false);
            }}
          />
        )}
        <Button onClick={onClose}>{t("model.cancel")}</Button>
        <Button type="submit" variant="primary" busy={isSubmitting} disabled={isResetting}>
          {t("model.save")}
        </Button>
      </DialogFooter>
    </form>
  );
}

/** Looks once what the provider's list tells of the model. Without an answer nothing is lost. */
function useFoundModel(provider: ModelProvider, modelId: string, onFound: (model: FoundModel) => void): void {
  const { fetchModels } = useModels();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, whatever changes while the dialog is open
  useEffect(() => {
    const { baseUrl, apiKey } = provider;
    // Without an address or a key no request is sent, and the form keeps what it started with.
    if (!baseUrl || !apiKey) return;
    // Cleared on unmount, so that a late answer doesn't call back into a form that is gone.
    let isOpen = true;
    fetchModels(baseUrl, apiKey, providerProtocol(provider)).then(
      ({ models }) => {
        const found = models.find(({ id }) => id === modelId);
        // An entry with nothing besides its id tells nothing about the model. Passing it on would
        // reset the form to bare defaults.
        if (isOpen && found && Object.keys(found).length > 1) onFound(found);
      },
      () => {},
    );
    return () => {
      isOpen = false;
    };
  }, []);
}
