/*
 * Collects the name, address, key, protocol and models of a provider in a dialog form and hands
 * the checked values to the caller's onSubmit. The typed address and key also feed two questions:
 * which protocol answers there, and which models are on offer. The first is asked quietly when the
 * address or key field loses focus, or openly from the button, and its answer is written back into
 * the form. The second is asked when the model list opens, with the protocol chosen by then.
 * Submitting waits for neither.
 */
import { zodResolver } from "@hookform/resolvers/zod";
import { type ReactNode, useRef, useState } from "react";
import { Controller, useForm, useWatch } from "react-hook-form";
import { useTranslation } from "react-i18next";
import { z } from "zod";
import { AUTH_ENV_FIELDS, type ModelProtocol } from "#service-api/models.ts";
import type { ModelProviderInput } from "#service-client/client/models-client.ts";
import { getErrorMessage } from "#service-client/client/service-errors.ts";
import { useModels } from "#service-client/queries/models.ts";
import { Button } from "#ui/button.tsx";
import { DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Field } from "#ui/field.tsx";
import { MultiSelect } from "#ui/multi-select.tsx";
import { Select } from "#ui/select.tsx";
import { TextInput } from "#ui/text-input.tsx";
import { toast } from "#ui/toast.tsx";

/**
 * Doubles as the mark of a new provider: lookOnce compares `initial` with this very object, so an
 * equal copy passed by a caller would get no quiet detection.
 */
const PROVIDER_FORM_DEFAULTS: ModelProviderInput = {
  name: "",
  baseUrl: "",
  apiKey: "",
  apiKeyField: "ANTHROPIC_AUTH_TOKEN",
  protocol: "anthropic",
  models: [],
};

/**
 * Messages are translation keys, put into words by errorOf. Trimming comes before the length
 * check, so a name of three spaces is refused, and " home " reaches onSubmit as "home" because
 * handleSubmit passes on what the schema returns. An empty list of models is accepted.
 */
const providerFormSchema = z.object({
  name: z.string().trim().min(1, "model.nameRequired"),
  baseUrl: z.string().trim().min(1, "model.baseUrlRequired"),
  apiKey: z.string().trim().min(1, "model.apiKeyRequired"),
  apiKeyField: z.enum(AUTH_ENV_FIELDS),
  protocol: z.enum(["anthropic", "openai"]),
  models: z.array(z.string()),
});

/**
 * Translation keys rather than texts, so each use passes them through `t`. The Record type demands
 * an entry for every ModelProtocol.
 */
export const PROTOCOL_LABELS: Record<ModelProtocol, string> = {
  anthropic: "model.protocolAnthropic",
  openai: "model.protocolOpenai",
};

/** What describes a provider. It keeps what was typed until the service has taken it. */
export function ProviderForm({
  initial = PROVIDER_FORM_DEFAULTS,
  submitLabel,
  onSubmit,
  onCancel,
  otherActions,
}: {
  /**
   * Fills the fields on the first render only; showing another provider takes a fresh mount, for
   * example through a `key`.
   */
  initial?: ModelProviderInput;
  submitLabel: string;
  /** A failure shows here, and the form stays. */
  onSubmit: (input: ModelProviderInput) => Promise<unknown>;
  onCancel: () => void;
  otherActions?: ReactNode;
}) {
  const { t } = useTranslation("agent");
  const [failure, setFailure] = useState<string>();
  const { register, control, setValue, getValues, getFieldState, handleSubmit, formState } =
    useForm<ModelProviderInput>({
      defaultValues: initial,
      resolver: zodResolver(providerFormSchema),
    });
  const { errors, isSubmitting } = formState;
  // Watched so that the button and the model list follow each keystroke. These values are as
  // typed, spaces included, and are trimmed where they are used.
  const [baseUrl, apiKey, protocol] = useWatch({ control, name: ["baseUrl", "apiKey", "protocol"] });
  const canAsk = baseUrl.trim() !== "" && apiKey.trim() !== "";
  // With shouldDirty, a found protocol that differs from the initial one counts like a choice by
  // hand, and lookOnce asks no more.
  const detection = useProtocolDetection((found) => setValue("protocol", found, { shouldDirty: true }));
  const detectNow = (quiet: boolean) => {
    const values = getValues();
    return detection.detect(values.baseUrl, values.apiKey, values.protocol, quiet);
  };
  const errorOf = (field: "name" | "baseUrl" | "apiKey") => {
    // The schema's message is a key; without an error this stays undefined and the field shows
    // none.
    const message = errors[field]?.message;
    return message && t(message);
  };
  /** Whoever has chosen the protocol himself, or edits a provider that works, isn't overruled. */
  const lookOnce = () => {
    // On a new form, leaving the address while the key is still empty gets as far as `detect`,
    // which returns at once; leaving the filled key field then sends the question.
    if (initial === PROVIDER_FORM_DEFAULTS && !getFieldState("protocol").isDirty) void detectNow(true);
  };

  return (
    <form
      noValidate
      className="contents"
      onSubmit={handleSubmit(async (input) => {
        setFailure(undefined);
        // Catching here keeps the rejection from leaving handleSubmit, and awaiting keeps
        // isSubmitting true, and the submit button busy, until the caller's promise settles.
        await onSubmit(input).catch((error: unknown) => setFailure(getErrorMessage(error)));
      })}
    >
      <DialogBody>
        <Field label={t("model.name")} required error={errorOf("name")}>
          <TextInput {...register("name")} />
        </Field>
        <Field label={t("model.baseUrl")} required error={errorOf("baseUrl")}>
          <TextInput
            {...register("baseUrl", { onBlur: lookOnce })}
            inputMode="url"
            spellCheck={false}
            placeholder="https://"
          />
        </Field>
        <Field label={t("model.apiKey")} required error={errorOf("apiKey")}>
          <TextInput {...register("apiKey", { onBlur: lookOnce })} type="password" autoComplete="off" />
        </Field>
        <div className="flex items-end gap-2">
          <Field label={t("model.protocol")} required className="flex-1">
            <Controller
              control={control}
              name="protocol"
              render={({ field }) => (
                <Select
                  value={field.value}
                  onValueChange={field.onChange}
                  options={(["anthropic", "openai"] as const).map((value) => ({
                    value,
                    label: t(PROTOCOL_LABELS[value]),
                  }))}
                />
              )}
            />
          </Field>
          <Button busy={detection.detecting} disabled={!canAsk} onClick={() => detectNow(false)}>
            {t("model.detect")}
          </Button>
        </div>
        <Field label={t("model.models")}>
          <Controller
            control={control}
            name="models"
            render={({ field }) => (
              <ModelMultiSelect
                value={field.value}
                onValueChange={field.onChange}
                address={{ baseUrl, apiKey, protocol }}
                canFetch={canAsk}
              />
            )}
          />
        </Field>
        {failure && (
          <p role="alert" className="whitespace-pre-line text-destructive [overflow-wrap:anywhere]">
            {failure}
          </p>
        )}
      </DialogBody>
      <DialogFooter>
        {otherActions}
        <Button onClick={onCancel}>{t("model.cancel")}</Button>
        <Button type="submit" variant="primary" busy={isSubmitting}>
          {submitLabel}
        </Button>
      </DialogFooter>
    </form>
  );
}

function useProtocolDetection(onFound: (protocol: ModelProtocol) => void) {
  const { t } = useTranslation("agent");
  const { detectProtocol } = useModels();
  const [detecting, setDetecting] = useState(false);
  // The address and key of the latest question. A ref, because a running `detect` must see what a
  // later call wrote, and a change needs no render.
  const lastAsked = useRef("");

  /** Quietly it only fills in what it finds, and asks each address once. */
  async function detect(baseUrl: string, apiKey: string, preferred: ModelProtocol, quiet: boolean) {
    const [address, key] = [baseUrl.trim(), apiKey.trim()];
    const asked = `${address}|${key}`;
    // Blank input is never sent. A quiet repeat of the same pair stops here, while the button may
    // ask again, for instance after a failure.
    if (!address || !key || (quiet && asked === lastAsked.current)) return;
    // Written before the request starts, so that a second blur during the wait counts as a repeat
    // and an older answer can be told from the current one.
    lastAsked.current = asked;
    // The quiet look begins as the user leaves the field, perhaps for this very button, and must not swallow the click.
    if (!quiet) setDetecting(true);
    try {
      const { protocol, supported } = await detectProtocol(address, key, preferred);
      // Another address was typed meanwhile.
      if (asked !== lastAsked.current) return;
      // Several protocols work, so the form keeps the one it has and onFound isn't called.
      if (supported.length > 1) {
        if (!quiet) toast.info(t("model.detectMultiple"));
      } else if (protocol === "unknown") {
        if (!quiet) toast.warning(t("model.detectUnknown"));
      } else {
        // Reached only with exactly one usable answer: "unknown" is ruled out above, which also
        // lets PROTOCOL_LABELS be indexed below.
        onFound(protocol);
        if (!quiet) toast.success(t("model.detectApplied", { protocol: t(PROTOCOL_LABELS[protocol]) }));
      }
    } catch (error) {
      if (!quiet) toast.error(getErrorMessage(error));
    } finally {
      if (!quiet) setDetecting(false);
    }
  }
  return { detecting, detect };
}

/** The provider's models, asked for when the list opens. What the provider doesn't list can be typed. */
function ModelMultiSelect({
  value,
  onValueChange,
  address,
  canFetch,
}: {
  value: string[];
  onValueChange: (ids: string[]) => void;
  address: Pick<ModelProviderInput, "baseUrl" | "apiKey" | "protocol">;
  canFetch: boolean;
}) {
  const { t } = useTranslation("agent");
  const { fetchModels } = useModels();
  const [found, setFound] = useState<string[]>([]);
  const [loading, setLoading] = useState(false);
  // The fetchKey that `found` belongs to. It is set only after a successful answer, so a failed
  // fetch is tried again the next time the list opens.
  const foundFor = useRef("");
  // Includes the protocol, so switching it makes the next opening fetch again even when address
  // and key are unchanged.
  const fetchKey = `${address.baseUrl}|${address.apiKey}|${address.protocol}`;

  async function load() {
    // Opening the list again costs no request while one is running or when the models for this
    // address, key and protocol are already here.
    if (!canFetch || loading || fetchKey === foundFor.current) return;
    setLoading(true);
    try {
      const { models } = await fetchModels(address.baseUrl.trim(), address.apiKey.trim(), address.protocol);
      setFound(models.map(({ id }) => id));
      foundFor.current = fetchKey;
    } catch (error) {
      toast.error(getErrorMessage(error) ?? t("model.fetchFailed"));
    } finally {
      setLoading(false);
    }
  }

  return (
    <MultiSelect
      custom
      options={[...new Set([...found, ...value])].sort().map((id) => ({ value: id, label: id }))}
      value={value}
      onValueChange={onValueChange}
      onOpenChange={(open) => open && void load()}
      loading={loading}
      loadingText={`${t("model.fetchModels")}…`}
      placeholder={t("model.modelsPlaceholder")}
      emptyText={t(canFetch ? "model.typeModel" : "model.modelsUnavailable")}
      removeLabel={(model) => t("model.removeSelectedModel", { model })}
    />
  );
}
