/*
 * Opens a menu from an ellipsis button: the caller's own entries come first, then renaming, then
 * deletion behind a separator. Each text key is built from `of`, so "session" reads
 * `session.rename` and "project" reads `project.rename`.
 */
import { Ellipsis } from "lucide-react";
import type { ReactNode } from "react";
import { useTranslation } from "react-i18next";
import { IconButton } from "#ui/icon-button.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { useSidebar } from "#ui/sidebar-frame.tsx";

/** Renames or deletes what the row stands for. */
export function RowMenu({
  of,
  tabIndex,
  className,
  onRename,
  onDelete,
  children,
}: {
  /**
   * Picks the texts only; the callbacks do the work. A further value needs `moreActions`, `rename`
   * and `delete` among the translations.
   */
  of: "project" | "session";
  tabIndex: number;
  className?: string;
  onRename(): void;
  onDelete(): void;
  /** Further entries, before the others. */
  children?: ReactNode;
}) {
  const { t } = useTranslation("agent");
  const { narrow } = useSidebar();
  return (
    <Menu
      side={narrow ? "bottom" : "right"}
      align={narrow ? "end" : "start"}
      className={className}
      trigger={<IconButton icon={Ellipsis} size="2xs" label={t(`${of}.moreActions`)} tabIndex={tabIndex} />}
    >
      {children}
      <MenuItem onSelect={onRename}>{t(`${of}.rename`)}</MenuItem>
      <MenuSeparator />
      <MenuItem tone="destructive" onSelect={onDelete}>
        {t(`${of}.delete`)}
      </MenuItem>
    </Menu>
  );
}
