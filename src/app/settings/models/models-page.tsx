import { Cpu, Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useModels } from "#service-client/queries/models.ts";
import { Button } from "#ui/button.tsx";
import { EmptyState } from "#ui/empty-state.tsx";
import { SettingsPage } from "../settings-page.tsx";
import { AddProviderDialog } from "./add-provider-dialog.tsx";
import { ProviderCard } from "./provider-card.tsx";

export function ModelsPage() {
  const { t } = useTranslation("agent");
  const { state, isLoading } = useModels();
  const [isAdding, setIsAdding] = useState(false);
  const providers = Object.values(state.providers).sort((a, b) => (a.sortIndex ?? 0) - (b.sortIndex ?? 0));
  return (
    <SettingsPage
      title={t("model.title")}
      description={t("model.connectedDesc")}
      actions={
        <Button variant="primary" icon={Plus} onClick={() => setIsAdding(true)}>
          {t("model.add")}
        </Button>
      }
    >
      {!isLoading && providers.length === 0 && <EmptyState icon={Cpu} title={t("model.empty")} />}
      {providers.map((provider) => (
        <ProviderCard
          // Whoever has become another provider begins anew.
          key={[provider.id, provider.name, provider.baseUrl, provider.apiKey].join()}
          provider={provider}
        />
      ))}
      <AddProviderDialog open={isAdding} onOpenChange={setIsAdding} />
    </SettingsPage>
  );
}
