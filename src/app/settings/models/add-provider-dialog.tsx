/*
 * Shows the provider form in a dialog, creates a provider from what it submits, and closes on
 * success or cancel.
 */
import { useTranslation } from "react-i18next";
import { useModels } from "#service-client/queries/models.ts";
import { Dialog, type DialogProps } from "#ui/dialog.tsx";
import { ProviderForm } from "./provider-form.tsx";

export function AddProviderDialog({
  open,
  onOpenChange,
  finalFocus,
}: Pick<DialogProps, "finalFocus"> & {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}) {
  const { t } = useTranslation("agent");
  const { createProvider } = useModels();
  // After a submit this runs only once createProvider has resolved. A rejection skips it and goes
  // on to the form through the returned promise.
  const close = () => onOpenChange(false);
  return (
    <Dialog open={open} onOpenChange={onOpenChange} title={t("model.addTitle")} finalFocus={finalFocus}>
      <ProviderForm
        submitLabel={t("model.confirm")}
        onSubmit={(input) => createProvider(input).then(close)}
        onCancel={close}
      />
    </Dialog>
  );
}
