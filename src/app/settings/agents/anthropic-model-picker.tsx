/*
 * Shows the chosen provider and model in a line, with a menu that opens the dialog for changing
 * them. The stored choice is matched against the providers on offer, and both the line and the
 * dialog work from the result.
 */
import { Ellipsis, Pencil } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { providerModelIds, providerProtocol } from "#service-api/model-options.ts";
import { useModels } from "#service-client/queries/models.ts";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu, MenuItem } from "#ui/menu.tsx";
import { AgentModelSettingsDialog } from "./agent-model-settings-dialog.tsx";

/** Which models agents of the Anthropic protocol work with; nothing where no provider speaks it. */
export function AnthropicModelPicker() {
  const { t } = useTranslation("agent");
  const { state, setAnthropicModel } = useModels();
  const [isOpen, setIsOpen] = useState(false);
  // Follows the order of enabled. Ids without a provider drop out first, because the next filter
  // reads the provider itself; one without models would leave nothing to choose.
  const providers = state.enabled
    .map((id) => state.providers[id])
    .filter((provider) => provider !== undefined)
    .filter(
      (provider) => providerProtocol(provider) === "anthropic" && providerModelIds(provider).length > 0,
    );
  if (providers.length === 0) return null;
  // A stored choice whose provider is not on offer counts as none: the line names the default and
  // the dialog starts from null.
  const provider = providers.find(({ id }) => id === state.anthropicModel?.providerId);
  const value = provider && state.anthropicModel;

  return (
    <footer className="flex items-center gap-2 border-t py-1.5 pr-2.5 pl-4 text-muted-foreground text-xs">
      <span className="min-w-0 flex-1 truncate">
        {value ? `${provider.name} · ${value.model}` : t("agents.providerDefault")}
      </span>
      <Menu
        align="end"
        trigger={<IconButton icon={Ellipsis} size="xs" label={t("agents.moreActions")} tooltip={false} />}
      >
        <MenuItem icon={Pencil} onSelect={() => setIsOpen(true)}>
          {t("agents.edit")}
        </MenuItem>
      </Menu>
      <AgentModelSettingsDialog
        open={isOpen}
        onOpenChange={setIsOpen}
        providers={providers}
        value={value ?? null}
        onSave={setAnthropicModel}
      />
    </footer>
  );
}
