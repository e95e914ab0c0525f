/*
 * Draws the buttons for a new conversation and for the search, each with a hint at its keys. The
 * hints are mere display: useSidebarKeys listens for the keys and takes Ctrl as well as Cmd, so a
 * change of key has to be made in both places.
 */
import { Search, SquarePen } from "lucide-react";
import { useTranslation } from "react-i18next";
import { KeyHint } from "#ui/key-hint.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { Tooltip } from "#ui/tooltip.tsx";

/** What one does most: begin something new, or find something old. */
export function SidebarQuickNav({
  onNewConversation,
  onSearch,
}: {
  onNewConversation(): void;
  onSearch(): void;
}) {
  const { t } = useTranslation("agent");
  return (
    <nav className="px-2.5">
      <Tooltip content="Quick Create" side="right">
        <SidebarItem
          raised
          icon={SquarePen}
          label={t("common.newConversation")}
          actions={<KeyHint keys={["⌘", "O"]} />}
          onClick={onNewConversation}
        />
      </Tooltip>
      <SidebarItem
        icon={Search}
        label={t("common.search")}
        actions={<KeyHint keys={["⌘", "K"]} />}
        onClick={onSearch}
      />
    </nav>
  );
}
