import { PluginIcon } from "#plugin-ui/plugin-icon.tsx";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import { usePlugins } from "#plugin-ui/plugins.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { useWhileClosing } from "#ui/while-closing.ts";
import { PluginDetailSheet } from "./plugin-detail-sheet.tsx";

/** What there is to know and to set up about one plug-in: in a dialog of its own where it brings one. */
export function PluginSetupDialog({
  pluginId,
  onClose,
}: {
  /** Closed while there is none. */
  pluginId: string | undefined;
  onClose(): void;
}) {
  const shownId = useWhileClosing(pluginId);
  return shownId && <DialogOf id={shownId} open={pluginId !== undefined} onClose={onClose} />;
}

function DialogOf({ id, open, onClose }: { id: string; open: boolean; onClose(): void }) {
  const { plugins, setPluginEnabled } = usePlugins();
  const words = usePluginWords(id);
  const plugin = (open && plugins.find((each) => each.id === id)) || null;
  const SetupDialog = pluginUiRegistry.byKey("setupUi", id)?.SetupDialog;
  const onOpenChange = (next: boolean) => !next && onClose();
  if (!SetupDialog) return <PluginDetailSheet plugin={plugin} onOpenChange={onOpenChange} />;
  return (
    <SetupDialog
      plugin={plugin}
      {...words}
      icon={<PluginIcon id={id} size="lg" />}
      onOpenChange={onOpenChange}
      onToggleEnabled={(enabled) => void setPluginEnabled(id, enabled)}
    />
  );
}
