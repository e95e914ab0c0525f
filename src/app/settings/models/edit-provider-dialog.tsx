/*
 * Edits or deletes one stored provider in a dialog around the shared provider form. Both ways
 * first work out which model slots the change would touch and let the user back out before
 * anything is written. The dialog closes only after the write has succeeded, or on cancel.
 */
import { useTranslation } from "react-i18next";
import { providerModelIds, providerProtocol } from "#service-api/model-options.ts";
import type { ModelProvider } from "#service-api/models.ts";
import type { ModelProviderInput } from "#service-client/client/models-client.ts";
import { useModels } from "#service-client/queries/models.ts";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Button } from "#ui/button.tsx";
import { Dialog } from "#ui/dialog.tsx";
import { toast } from "#ui/toast.tsx";
import { orSayWhy } from "../or-say-why.ts";
import { ProviderForm } from "./provider-form.tsx";
import { acceptsSlotImpact, computeSlotImpact, SlotImpactLines } from "./slot-impact.tsx";

export function EditProviderDialog({
  open,
  onOpenChange,
  provider,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  provider: ModelProvider;
}) {
  const { t } = useTranslation("agent");
  const { state, updateProvider, deleteProvider } = useModels();
  // The default covers a provider stored without a key field, so that the form starts with a
  // definite choice.
  const { name, baseUrl, apiKey, apiKeyField = "ANTHROPIC_AUTH_TOKEN" } = provider;
  const close = () => onOpenChange(false);

  async function save(input: ModelProviderInput) {
    // The submitted model ids are compared with the slots in use. A refusal returns before the
    // write and leaves the dialog open.
    if (!(await acceptsSlotImpact(t, computeSlotImpact(state, provider.id, input.models)))) return;
    // A failure here rejects the promise that the form got from onSubmit, so neither the toast nor
    // the closing below takes place.
    await updateProvider(provider.id, input);
    toast.success(t("model.saveSuccess"));
    close();
  }

  async function remove() {
    // The last provider can't be deleted: with one left, the user gets a notice, and the function
    // ends whatever the answer is.
    if (Object.keys(state.providers).length <= 1) {
      await askToConfirm({
        title: t("model.deleteBlockedTitle"),
        description: t("model.deleteBlockedBody"),
        confirmLabel: t("model.confirm"),
        cancelLabel: null,
      });
      return;
    }
    // No list of remaining models is passed, unlike in save, because none of this provider's
    // models will be left.
    const impact = computeSlotImpact(state, provider.id);
    const confirmed = await askToConfirm({
      title: t("model.deleteTitle"),
      description: (
        <>
          {t("model.deleteBody")}
          {impact.length > 0 && <span className="mt-2 block">{t("model.slotImpactDesc")}</span>}
          <SlotImpactLines t={t} impact={impact} />
        </>
      ),
      confirmLabel: t("model.confirm"),
      cancelLabel: t("model.cancel"),
      destructive: true,
    });
    // Deletion starts only after a yes, and a falsy answer from orSayWhy keeps the dialog open.
    if (confirmed && (await orSayWhy(() => deleteProvider(provider.id)))) close();
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={t("model.editTitle")}>
      <ProviderForm
        initial={{
          name,
          baseUrl,
          apiKey,
          apiKeyField,
          protocol: providerProtocol(provider),
          models: providerModelIds(provider),
        }}
        submitLabel={t("model.save")}
        onSubmit={save}
        onCancel={close}
        otherActions={
          <Button variant="destructive" className="mr-auto" onClick={remove}>
            {t("model.delete")}
          </Button>
        }
      />
    </Dialog>
  );
}
