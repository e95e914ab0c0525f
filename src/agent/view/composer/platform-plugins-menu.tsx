/*
 * Lists the plug-ins whose status is "ready" in a submenu, each as a check item that switches it
 * on or off. No copy of the state is kept here: a toggle goes out through setPluginEnabled, and
 * the tick shows plugin.enabled as usePlugins gives it.
 */
import { Blocks, Plus } from "lucide-react";
import { useTranslation } from "react-i18next";
import { PluginSymbol } from "#plugin-ui/plugin-icon.tsx";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import { pluginStatusOf, usePlugins } from "#plugin-ui/plugins.ts";
import type { PluginInfo } from "#service-api/plugins.ts";
import { MenuCheckItem, MenuItem, MenuSeparator, Submenu } from "#ui/menu.tsx";

/** Switches plug-ins from where one writes. It belongs into a menu. */
export function PlatformPluginsMenu({ onOpenPlugins }: { onOpenPlugins?(): void }) {
  const { t } = useTranslation("agent");
  const { plugins, setPluginEnabled } = usePlugins();
  // Plug-ins with another status are left out, not greyed. When none is left, a disabled item says
  // so, and the way to add some stays if the caller gave one.
  const ready = plugins.filter((plugin) => pluginStatusOf(plugin) === "ready");
  return (
    <Submenu icon={Blocks} label={t("chat.platformPlugins")}>
      {ready.length === 0 && <MenuItem disabled>{t("chat.platformPluginsEmpty")}</MenuItem>}
      {ready.map((plugin) => (
        <PluginSwitch
          key={plugin.id}
          plugin={plugin}
          onToggle={(enabled) => void setPluginEnabled(plugin.id, enabled)}
        />
      ))}
      {onOpenPlugins && (
        <>
          <MenuSeparator />
          <MenuItem icon={Plus} onSelect={onOpenPlugins}>
            {t("chat.platformPluginsAdd")}
          </MenuItem>
        </>
      )}
    </Submenu>
  );
}

function PluginSwitch({ plugin, onToggle }: { plugin: PluginInfo; onToggle(enabled: boolean): void }) {
  // Each row is a component of its own because this hook needs the row's id, and hooks can't be
  // called in a loop over a list that may change its length.
  const { name } = usePluginWords(plugin.id);
  return (
    <MenuCheckItem icon={<PluginSymbol id={plugin.id} />} checked={plugin.enabled} onCheckedChange={onToggle}>
      {name}
    </MenuCheckItem>
  );
}
