/*
 * Offers files, slash commands, plug-ins and the shortcuts that plug-ins have registered, and
 * hands each choice to the composer through a callback. Shortcuts are matched against the commands
 * the agent currently reports, so the same shortcut can be usable with one agent and disabled with
 * another.
 */
import { Paperclip, Plus, SquareSlash } from "lucide-react";
import { useRef } from "react";
import { useTranslation } from "react-i18next";
import { pluginNamespace } from "#plugin-ui/look-ups.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { SlashCommand } from "#service-api/conversations.ts";
import { FileChooser } from "#ui/file-chooser.tsx";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { PlatformPluginsMenu } from "./platform-plugins-menu.tsx";
import { UPLOAD_ACCEPT } from "./uploadable-files.ts";

interface AddMenuProps {
  disabled: boolean;
  commands: readonly SlashCommand[];
  onOpenPlugins?(): void;
  onAttachFiles(files: File[]): void;
  onSlashCommands(): void;
  onInsertPrompt(text: string): void;
}

/** What can go into a prompt beside letters. */
export function AddMenu({
  disabled,
  commands,
  onOpenPlugins,
  onAttachFiles,
  onSlashCommands,
  onInsertPrompt,
}: AddMenuProps) {
  const { t } = useTranslation("agent");
  // The menu item opens the file dialog by clicking this input. The chooser stands beside the menu
  // rather than in it, so it doesn't depend on the menu being open when the files arrive.
  const chooser = useRef<HTMLInputElement>(null);
  const shortcuts = pluginUiRegistry.list("composerShortcut");
  return (
    <>
      <FileChooser inputRef={chooser} multiple accept={UPLOAD_ACCEPT} onFiles={onAttachFiles} />
      <Menu
        side="top"
        disabled={disabled}
        trigger={<IconButton icon={Plus} label={t("chat.addMenu")} disabled={disabled} />}
      >
        <MenuItem icon={Paperclip} onSelect={() => chooser.current?.click()}>
          {t("chat.attachFiles")}
        </MenuItem>
        <MenuItem icon={SquareSlash} onSelect={onSlashCommands}>
          {t("chat.slashCommands")}
        </MenuItem>
        <PlatformPluginsMenu onOpenPlugins={onOpenPlugins} />
        {shortcuts.length > 0 && <MenuSeparator />}
        {shortcuts.map(({ pluginId, skill, labelKey, icon }) => {
          // A shortcut knows only the skill's short name, but the prompt needs the full one: for
          // the skill "write" and a command "docs:write", "/docs:write" is inserted. If several
          // commands end alike, the first one counts. Without a match the item stays visible,
          // disabled and with a reason.
          const command = commands.find(({ name }) => skillShortName(name) === skill);
          return (
            <MenuItem
              key={`${pluginId}/${skill}`}
              icon={icon}
              disabledReason={!command && t("chat.shortcutUnavailable")}
              onSelect={() => command && onInsertPrompt(`/${command.name}`)}
            >
              {t(labelKey, { ns: pluginNamespace(pluginId) })}
            </MenuItem>
          );
        })}
      </Menu>
    </>
  );
}

/** Agents name a plug-in's skill with the plug-in before it. */
function skillShortName(command: string): string {
  // "docs:write" gives "write", and a name without a colon comes back whole. `split` yields at
  // least one part, so the fallback only satisfies the type.
  return command.split(":").at(-1) ?? command;
}
