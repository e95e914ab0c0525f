/*
 * Shows one switch for each desktop notification listed in ROWS. The host from the app config both
 * supplies the stored values and takes the changes, with useHostSwitches between it and the
 * switches.
 */
import { useTranslation } from "react-i18next";
import type { DesktopNotifications, NotificationPreferences } from "#bridge/desktop.ts";
import { useAppConfig } from "#service-client/app-config.tsx";
import { SettingRow, SettingSection } from "#ui/setting-row.tsx";
import { Switch } from "#ui/switch.tsx";
import { useHostSwitches } from "./use-host-switches.ts";

const ROWS: readonly (keyof NotificationPreferences)[] = ["waitingApproval", "conversationDone"];

/** Which of the desktop's notifications the user wants; absent where there is no desktop to send them. */
export function NotificationSettings() {
  const { desktopNotifications } = useAppConfig();
  // The switches are a component of their own so that the hook which loads them runs only when
  // there is a host.
  return desktopNotifications && <NotificationSwitches host={desktopNotifications} />;
}

function NotificationSwitches({ host }: { host: DesktopNotifications }) {
  const { t } = useTranslation("desktop");
  // Until the settings have loaded, `switches` is undefined, so the rows below stand off and
  // disabled. When storing fails, the hook turns the switch back, which is why the result of
  // `flip` isn't read here.
  const { switches, flip } = useHostSwitches<keyof NotificationPreferences>(
    "notifications",
    async () => ({ ...(await host.getSettings()) }),
    host.setSetting,
  );
  return (
    <SettingSection title={t("notification.section")}>
      {ROWS.map((name) => (
        <SettingRow key={name} title={t(`notification.${name}`)} description={t(`notification.${name}Desc`)}>
          <Switch
            checked={switches?.[name] ?? false}
            disabled={!switches}
            onCheckedChange={(on) => flip(name, on)}
          />
        </SettingRow>
      ))}
    </SettingSection>
  );
}
