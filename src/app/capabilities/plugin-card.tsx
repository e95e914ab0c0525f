/*
 * Draws one plug-in as a clickable card and gives each capability its icon. The status worked out
 * from the plug-in picks the control in the corner: a badge for a built-in one, a switch for a
 * ready one, a plus button for one that is not installed or still needs authorization. The card
 * keeps no state of its own: opening and switching go out through the two callbacks, and the
 * result comes back in with the plug-in.
 */
import { Boxes, GraduationCap, Plug, Plus, Terminal, UserRound } from "lucide-react";
import { useTranslation } from "react-i18next";
import { PluginIcon } from "#plugin-ui/plugin-icon.tsx";
import { usePluginWords } from "#plugin-ui/plugin-words.ts";
import { pluginStatusOf } from "#plugin-ui/plugins.ts";
import type { PluginCapability, PluginInfo } from "#service-api/plugins.ts";
import { Badge } from "#ui/badge.tsx";
import { ClickableCard } from "#ui/card.tsx";
import type { IconSource } from "#ui/icon.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Switch } from "#ui/switch.tsx";
import { toast } from "#ui/toast.tsx";

/**
 * Being a Record over PluginCapability, the table fails type checking when a capability joins that
 * union without an icon. The detail sheet reads the same table.
 */
export const CAPABILITY_ICONS: Record<PluginCapability, IconSource> = {
  cli: Terminal,
  skill: GraduationCap,
  specialist: UserRound,
  mcp: Plug,
  model: Boxes,
};

export function PluginCard({
  plugin,
  onOpenDetail,
  onToggleEnabled,
}: {
  plugin: PluginInfo;
  onOpenDetail(): void;
  /** Answers whether it has worked. */
  onToggleEnabled(enabled: boolean): Promise<boolean>;
}) {
  const { t } = useTranslation("agent");
  const { name, description } = usePluginWords(plugin.id);
  const status = pluginStatusOf(plugin);

  // The hint follows only when switching on has worked; switching off, or an answer of false,
  // shows nothing here. The switch is given plugin.enabled, so a lasting change has to come from
  // the plug-in data.
  async function toggle(enabled: boolean) {
    if ((await onToggleEnabled(enabled)) && enabled) toast.success(t("plugin.toggle.pendingHint"));
  }

  return (
    <li className="flex">
      <ClickableCard label={name} onClick={onOpenDetail} className="flex flex-1 flex-col gap-3">
        <div className="flex items-start justify-between gap-3">
          <PluginIcon id={plugin.id} />
          {status === "built-in" && <Badge>{t("harness-presentation:plugin.status.builtIn")}</Badge>}
          {status === "ready" && (
            <Switch aria-label={name} checked={plugin.enabled} onCheckedChange={toggle} />
          )}
          {(status === "not-installed" || status === "needs-auth") && (
            <IconButton icon={Plus} label={t("plugin.action.authorize")} onClick={onOpenDetail} />
          )}
        </div>
        <div>
          <h2 className="font-medium">{name}</h2>
          <p className="mt-0.5 line-clamp-3 text-pretty text-muted-foreground text-xs leading-[18px]">
            {description}
          </p>
        </div>
        {plugin.capabilities.length > 0 && (
          <p className="mt-auto flex flex-wrap gap-1.5">
            {plugin.capabilities.map((capability) => (
              <Badge key={capability} icon={CAPABILITY_ICONS[capability]}>
                {t(`plugin.capability.${capability}`)}
              </Badge>
            ))}
          </p>
        )}
      </ClickableCard>
    </li>
  );
}
