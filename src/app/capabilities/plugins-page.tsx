/*
 * Lays out the plug-ins as cards under tabs, one tab for all of them and one for each category
 * that has some. Opening a card stores the plug-in's id, and the set-up dialog is open for as long
 * as an id is stored; switching goes straight to the function from usePlugins. A spinner or a
 * failure message can take the place of the tabs, but the dialog stays mounted beside them.
 */
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { usePlugins } from "#plugin-ui/plugins.ts";
import type { PluginInfo } from "#service-api/plugins.ts";
import { Spinner } from "#ui/spinner.tsx";
import { TabList, TabPanel, Tabs } from "#ui/tabs.tsx";
import { LoadFailure } from "../empty-list.tsx";
import { CapabilityPage } from "./capability-page.tsx";
import { PluginCard } from "./plugin-card.tsx";
import { groupPluginsByCategory } from "./plugin-categories.ts";
import { PluginSetupDialog } from "./plugin-setup-dialog.tsx";

/**
 * Shares its key space with the categories, so no category may have this key: tab values and React
 * keys have to differ.
 */
const ALL = "all";

/** What the program can be connected with. */
export function PluginsPage() {
  const { t } = useTranslation("agent");
  const { plugins, query, setPluginEnabled } = usePlugins();
  // Holds the id and not the plug-in, so the dialog looks up the current entry on each render and
  // sees a change of its enabled state.
  const [opened, setOpened] = useState<string>();
  const categories = groupPluginsByCategory(plugins);
  // The tab for all is joined from the categories, so its cards follow the category order and not
  // that of the incoming list.
  const groups = [{ key: ALL, plugins: categories.flatMap((category) => category.plugins) }, ...categories];
  const cards = (shown: PluginInfo[]) =>
    shown.map((plugin) => (
      <PluginCard
        key={plugin.id}
        plugin={plugin}
        onOpenDetail={() => setOpened(plugin.id)}
        onToggleEnabled={(enabled) => setPluginEnabled(plugin.id, enabled)}
      />
    ));

  return (
    <CapabilityPage path="/plugins">
      {query.isLoading ? (
        <Spinner size={20} label={t("common.loading")} className="mx-auto my-10" />
      ) : query.isLoadingError ? (
        <LoadFailure query={query} />
      ) : (
        <Tabs defaultValue={ALL}>
          <TabList
            tabs={groups.map(({ key }) => ({
              value: key,
              label:
                key === ALL ? t("plugin.categoryAll") : t(`plugin.category.${key}`, { defaultValue: key }),
            }))}
          />
          {groups.map((group) => (
            <TabPanel key={group.key} value={group.key}>
              <ul className="grid grid-cols-1 gap-3 pt-4 md:grid-cols-2">{cards(group.plugins)}</ul>
            </TabPanel>
          ))}
        </Tabs>
      )}
      <PluginSetupDialog pluginId={opened} onClose={() => setOpened(undefined)} />
    </CapabilityPage>
  );
}
