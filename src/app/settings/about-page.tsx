/*
 * Lays out the program's name and version, a place for the host's update notice, and a list of
 * facts about the platform. The version comes from the config at first and gives way to the
 * desktop host's answer when there is one. System and channel are read from the browser's user
 * agent string.
 */
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { useAppConfig } from "#service-client/app-config.tsx";
import { Card } from "#ui/card.tsx";
import { BrandLogo } from "../brand-logo.tsx";
import { SettingsPage } from "./settings-page.tsx";

/** How the desktop program names itself to the pages that it shows. */
const DESKTOP_TOKEN = "Zodivu";

/** What a user tells when something is wrong: which program this is, and where it runs. */
export function SettingAboutPage() {
  const { t } = useTranslation("web");
  const { editionLabel, renderAboutUpdate } = useAppConfig();
  const version = useAppVersion();
  // The keys double as the ends of translation keys, such as setting.about.platform.os, so a new
  // fact needs a label of that name.
  const facts = {
    os: operatingSystem(navigator.userAgent),
    channel: navigator.userAgent.includes(DESKTOP_TOKEN) ? DESKTOP_TOKEN : "Web",
    appVersion: `v${version}`,
  };
  return (
    <SettingsPage title={t("setting.about.title")}>
      <Card className="divide-y">
        <div className="flex items-center gap-4 p-4">
          <BrandLogo className="size-12" />
          <div>
            <h2 className="font-semibold text-lg tracking-[-0.006em]">{t("setting.about.appName")}</h2>
            <p className="text-muted-foreground tabular-nums">
              {t("setting.about.version", { version })}
              {editionLabel && ` ${editionLabel}`}
            </p>
          </div>
        </div>
        {renderAboutUpdate?.({ currentVersion: version })}
      </Card>
      <Card className="divide-y">
        <header className="px-4 py-3">
          <h2 className="font-medium">{t("setting.about.platform.title")}</h2>
          <p className="text-muted-foreground text-xs leading-[18px]">{t("setting.about.platform.desc")}</p>
        </header>
        <dl className="select-text divide-y">
          {Object.entries(facts).map(([name, value]) => (
            <div key={name} className="flex min-h-10 items-center justify-between gap-6 px-4">
              <dt className="text-muted-foreground">{t(`setting.about.platform.${name}`)}</dt>
              <dd className="tabular-nums">{value}</dd>
            </div>
          ))}
        </dl>
      </Card>
    </SettingsPage>
  );
}

/** The host knows best which version runs; what it was started with stands until it answers. */
function useAppVersion(): string {
  const { appVersion = "", desktopSettings } = useAppConfig();
  const [version, setVersion] = useState(appVersion);
  useEffect(() => {
    let isGone = false;
    // Without desktopSettings nothing is asked. The second handler swallows a rejection, which
    // leaves the version from the config on screen.
    desktopSettings?.getAppVersion().then(
      (answer) => isGone || setVersion(answer),
      () => undefined,
    );
    // An answer that arrives after unmounting, or after desktopSettings has been exchanged, is
    // ignored.
    return () => {
      isGone = true;
    };
  }, [desktopSettings]);
  return version;
}

const SYSTEMS = [
  ["Mac", "macOS"],
  ["Win", "Windows"],
  ["Linux", "Linux"],
] as const;

/**
 * The first mark found in the order of SYSTEMS wins: "Windows NT 10.0" contains "Win" and gives
 * "Windows", while a string with none of the marks gives "Unknown".
 */
function operatingSystem(userAgent: string): string {
  return SYSTEMS.find(([mark]) => userAgent.includes(mark))?.[1] ?? "Unknown";
}
