/*
 * Shows the user's name as a button for a menu with the settings and the way out, or just a
 * settings button when there is no profile. UserSummary draws the name both in the button and at
 * the head of the menu.
 */
import { LogOut, Settings } from "lucide-react";
import { useTranslation } from "react-i18next";
import { Avatar } from "#ui/avatar.tsx";
import { Menu, MenuItem, MenuSeparator } from "#ui/menu.tsx";
import { SidebarItem } from "#ui/sidebar-item.tsx";
import { type UserProfile, useUserProfile } from "./user-profile.tsx";

const HOVER_DELAY_MS = 200;

/** The way to the settings, and out of the account where there is one. */
export function UserMenu({ onOpenSettings }: { onOpenSettings(): void }) {
  const { t } = useTranslation("agent");
  const profile = useUserProfile();
  // Hooks have to stay above this return, since a profile can appear or go between renders.
  if (!profile) return <SidebarItem icon={Settings} label={t("common.settings")} onClick={onOpenSettings} />;
  return (
    <Menu
      side="top"
      hoverDelay={HOVER_DELAY_MS}
      className="w-64"
      trigger={
        <button
          type="button"
          className="hover-fade flex h-10 w-full min-w-0 items-center rounded-sm px-2 text-left hover:bg-tint/5 popped:bg-tint/8.5"
        >
          <UserSummary {...profile} />
        </button>
      }
    >
      <div className="flex h-10 items-center px-2">
        <UserSummary {...profile} />
      </div>
      <MenuSeparator />
      <MenuItem icon={Settings} onSelect={onOpenSettings}>
        {t("common.settings")}
      </MenuItem>
      <MenuItem icon={LogOut} onSelect={profile.signOut}>
        {t("common.signOut")}
      </MenuItem>
    </Menu>
  );
}

/**
 * Needs only `user`, though both callers spread the whole profile. `min-w-0` lets the flex box
 * shrink below its text, without which a long name would push outwards and not be cut off.
 */
function UserSummary({ user: { displayName } }: Pick<UserProfile, "user">) {
  return (
    <span className="flex min-w-0 items-center gap-2">
      <Avatar name={displayName} />
      <span className="truncate font-medium">{displayName}</span>
    </span>
  );
}
