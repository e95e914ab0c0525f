/*
 * Shows one plug-in in a sheet: its icon, words and status, then either its capabilities as
 * installed components or a line saying that it is not installed. The plug-in passed in decides
 * whether the sheet is open, while the held one fills it, so the two can differ during closing.
 * The button in the footer only reports the wish to close; the owner closes the sheet by passing
 * null.
 */
import { useTranslation } from "react-i18next";
import { PluginIcon } from "#plugin-ui/plugin-icon.tsx";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import { pluginStatusOf } from "#plugin-ui/plugins.ts";
import { PluginStatusBadge } from "#plugin-ui/wizard/wizard-dialog.tsx";
import { WizardConnectedSummary, WizardInstalledComponents } from "#plugin-ui/wizard/wizard-parts.tsx";
import type { PluginInfo } from "#service-api/plugins.ts";
import { Button } from "#ui/button.tsx";
import { DialogBody, DialogFooter } from "#ui/dialog.tsx";
import { Sheet } from "#ui/sheet.tsx";
import { useWhileClosing } from "#ui/while-closing.ts";
import { CAPABILITY_ICONS } from "./plugin-card.tsx";

/** For plug-ins that need no set-up. */
export function PluginDetailSheet({
  plugin,
  onOpenChange,
}: {
  /** Closed while there is none. */
  plugin: PluginInfo | null;
  onOpenChange(open: boolean): void;
}) {
  const { t } = useTranslation("agent");
  const shown = useWhileClosing(plugin);
  // Hooks must run in the same order on each render, so this one stands before the early return
  // and has to cope with there being no plug-in.
  const { name, description } = usePluginWords(shown?.id ?? "");
  if (!shown) return null;
  // An installed plug-in without capabilities gets neither the component list nor the line about
  // not being installed, so the body stays empty.
  const { id, installed, capabilities } = shown;
  return (
    <Sheet
      open={plugin !== null}
      onOpenChange={onOpenChange}
      title={name}
      titleAfter={<PluginStatusBadge status={pluginStatusOf(shown)} />}
      description={description}
      tile={<PluginIcon id={id} size="lg" />}
    >
      <div className="mt-4 flex min-h-0 flex-1 flex-col border-t">
        {installed && capabilities.length > 0 && <WizardConnectedSummary capabilities={capabilities} />}
        <DialogBody className="flex-1">
          {installed && capabilities.length > 0 && (
            <WizardInstalledComponents
              capabilities={capabilities}
              components={capabilities.map((capability) => ({
                key: capability,
                icon: CAPABILITY_ICONS[capability],
                name: t(`plugin.capability.${capability}`),
                description: t(`plugin.componentDesc.${capability}`),
              }))}
            />
          )}
          {!installed && <p>{t("plugin.error.notInstalled")}</p>}
        </DialogBody>
        <DialogFooter>
          <Button variant="primary" onClick={() => onOpenChange(false)}>
            {t("plugin.detail.close")}
          </Button>
        </DialogFooter>
      </div>
    </Sheet>
  );
}
