/*
 * Puts the settings page for models together: the user's own providers as cards, a button to add
 * one, and a tab with hosted models if a plug-in offers them. Without such a plug-in the cards
 * stand alone, without tabs. The page holds just the chosen tab and whether the add dialog is
 * open; providers come from useModels in the list itself.
 */
import { Cpu, Plus } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { usePlugins } from "#plugin-ui/plugins.ts";
import { useModels } from "#service-client/queries/models.ts";
import { Button } from "#ui/button.tsx";
import { TabList, TabPanel, Tabs } from "#ui/tabs.tsx";
import { EmptyList } from "../../empty-list.tsx";
import { SettingsPage } from "../settings-page.tsx";
import { AddProviderDialog } from "./add-provider-dialog.tsx";
import { PluginModelsTable } from "./plugin-models-table.tsx";
import { ProviderCard } from "./provider-card.tsx";

export function ModelsPage() {
  const { t } = useTranslation("agent");
  const [isAdding, setIsAdding] = useState(false);
  const { plugins } = usePlugins();
  // The first enabled plug-in with the model capability gets the tab; further ones are not shown
  // here.
  const platform = plugins.find(({ enabled, capabilities }) => enabled && capabilities.includes("model"));
  // Kept outside the tabs so that adding a provider can switch them. Without a platform the value
  // has no effect.
  const [tab, setTab] = useState<"custom" | "plugin">("custom");

  function add() {
    // Where the new provider will show.
    setTab("custom");
    // Opens the dialog at the bottom of the page, which sets this back through onOpenChange.
    setIsAdding(true);
  }
  return (
    <SettingsPage
      title={t("model.title")}
      description={t("model.connectedDesc")}
      actions={
        <Button variant="primary" icon={Plus} onClick={add}>
          {t("model.add")}
        </Button>
      }
    >
      {platform ? (
        <Tabs value={tab} onValueChange={setTab}>
          <TabList
            tabs={[
              { value: "custom", label: t("pluginModels.tabCustom") },
              { value: "plugin", label: t("pluginModels.tabPlugin") },
            ]}
          />
          <TabPanel value="custom" className="flex flex-col gap-6 pt-6">
            <ProviderList />
          </TabPanel>
          <TabPanel value="plugin" className="pt-6">
            <PluginModelsTable pluginId={platform.id} />
          </TabPanel>
        </Tabs>
      ) : (
        <ProviderList />
      )}
      <AddProviderDialog open={isAdding} onOpenChange={setIsAdding} />
    </SettingsPage>
  );
}

function ProviderList() {
  const { t } = useTranslation("agent");
  const { state, query } = useModels();
  // Object.values makes a new array, so sorting in place leaves the shared state alone. A provider
  // without a sortIndex counts as 0, and equal ones keep the order they have in the state.
  const providers = Object.values(state.providers).sort((a, b) => (a.sortIndex ?? 0) - (b.sortIndex ?? 0));
  if (providers.length === 0) return <EmptyList query={query} icon={Cpu} title={t("model.empty")} />;
  return providers.map((provider) => (
    <ProviderCard
      // Whoever has become another provider begins anew.
      key={[provider.id, provider.name, provider.baseUrl, provider.apiKey].join()}
      provider={provider}
    />
  ));
}
