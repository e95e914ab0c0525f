/*
 * Builds the page for language, light or dark theme, colour theme and, where the host offers it,
 * GPU acceleration. The choices live in different places: the language in i18next, both themes in
 * the app state store, and GPU acceleration with the desktop host. Each row reads its own source
 * and writes back to it directly, so there is no save step. Only the GPU row can fail visibly in
 * its flow and goes on to offer a restart.
 */
import { Monitor, Moon, Sun } from "lucide-react";
import { useEffect } from "react";
import { useTranslation } from "react-i18next";
import { type AppConfig, useAppConfig } from "#service-client/app-config.tsx";
import { askToConfirm } from "#ui/alert-dialog.tsx";
import { Select } from "#ui/select.tsx";
import { SettingRow, SettingSection } from "#ui/setting-row.tsx";
import { Switch } from "#ui/switch.tsx";
import type { ColorTheme } from "#ui/theme.ts";
import { ToggleGroup } from "#ui/toggle-group.tsx";
import { useAppStateStore } from "../stores/app-state.ts";
import { type Language, SUPPORTED_LANGUAGES } from "../translations/setup.ts";
import { SettingsPage } from "./settings-page.tsx";
import { useHostSwitches } from "./use-host-switches.ts";

/** Each language by its own name, so that whoever is lost in a foreign one finds the way back. */
const LANGUAGES: readonly { value: Language; label: string }[] = [
  { value: "cn", label: "中文" },
  { value: "en", label: "English" },
];

/**
 * `label` is the last part of a translation key under `setting.general`, while `value` is what the
 * store keeps.
 */
const THEMES = [
  { value: "light", label: "themeLight", icon: Sun },
  { value: "dark", label: "themeDark", icon: Moon },
  { value: "system", label: "themeSystem", icon: Monitor },
] as const;

/**
 * `swatch` holds the bare numbers for `oklch()`, without the function around them, so that
 * `Swatch` can also add an opacity.
 */
const COLOR_THEMES: readonly { value: ColorTheme; label: string; swatch: string }[] = [
  { value: "neutral", label: "colorThemeNeutral", swatch: "0.205 0 0" },
  { value: "green", label: "colorThemeGreen", swatch: "0.785 0.2 153.08" },
  { value: "yellow", label: "colorThemeYellow", swatch: "0.78 0.156 83.93" },
  { value: "blue", label: "colorThemeBlue", swatch: "0.598 0.219 262.2" },
  { value: "purple", label: "colorThemePurple", swatch: "0.608 0.221 283.53" },
];

export function SettingGeneralPage() {
  const { t } = useTranslation("web");
  // Both come from the app's configuration and may be absent: without `desktopSettings` the whole
  // app section is left out, and without the render function nothing is added at the end.
  const { desktopSettings, renderNotificationSettings } = useAppConfig();
  return (
    <SettingsPage title={t("setting.general.title")}>
      <SettingSection title={t("setting.general.sectionAppearance")}>
        <LanguageRow />
        <ThemeRow />
        <ColorThemeRow />
      </SettingSection>
      {desktopSettings && (
        <SettingSection title={t("setting.general.sectionApp")}>
          <GpuAccelerationRow host={desktopSettings} />
        </SettingSection>
      )}
      {renderNotificationSettings?.()}
    </SettingsPage>
  );
}

function LanguageRow() {
  const { t, i18n } = useTranslation("web");
  useEffect(() => {
    // Ready before the choice, so that the choice shows at once.
    void i18n.loadLanguages([...SUPPORTED_LANGUAGES]);
  }, [i18n]);
  // `resolvedLanguage` is the language whose texts are really in use. A detected `en-US` can thus
  // still match the option `en`, which `i18n.language` would not.
  return (
    <SettingRow title={t("setting.general.language")} description={t("setting.general.languageDesc")}>
      <Select
        className="w-40"
        options={LANGUAGES}
        value={i18n.resolvedLanguage as Language}
        onValueChange={(language) => void i18n.changeLanguage(language)}
      />
    </SettingRow>
  );
}

function ThemeRow() {
  const { t } = useTranslation("web");
  const theme = useAppStateStore((state) => state.theme);
  const setTheme = useAppStateStore((state) => state.setTheme);
  // Used twice: as the visible title of the row and as the name of the group for assistive
  // technology.
  const title = t("setting.general.theme");
  return (
    <SettingRow title={title} description={t("setting.general.themeDesc")}>
      <ToggleGroup
        aria-label={title}
        options={THEMES.map((each) => ({ ...each, label: t(`setting.general.${each.label}`) }))}
        value={theme}
        onValueChange={setTheme}
      />
    </SettingRow>
  );
}

function ColorThemeRow() {
  const { t } = useTranslation("web");
  const colorTheme = useAppStateStore((state) => state.colorTheme);
  const setColorTheme = useAppStateStore((state) => state.setColorTheme);
  // The store may hold a colour theme that isn't in the list. The select then shows `neutral`, but
  // the stored value stays as it is until the user chooses another.
  const isKnown = COLOR_THEMES.some(({ value }) => value === colorTheme);
  return (
    <SettingRow title={t("setting.general.colorTheme")} description={t("setting.general.colorThemeDesc")}>
      <Select
        className="w-40"
        options={COLOR_THEMES.map(({ value, label, swatch }) => ({
          value,
          label: t(`setting.general.${label}`),
          icon: <Swatch color={swatch} />,
        }))}
        value={isKnown ? colorTheme : "neutral"}
        onValueChange={setColorTheme}
      />
    </SettingRow>
  );
}

/**
 * Uses the same numbers for the fill and for a fainter outline: green gives `oklch(0.785 0.2
 * 153.08)` and `oklch(0.785 0.2 153.08 / 40%)`.
 */
function Swatch({ color }: { color: string }) {
  return (
    <span
      // The darkest of them would be lost on a dark page.
      className="size-2.5 rounded-full outline dark:ring-2 dark:ring-input"
      style={{ backgroundColor: `oklch(${color})`, outlineColor: `oklch(${color} / 40%)` }}
    />
  );
}

function GpuAccelerationRow({ host }: { host: NonNullable<AppConfig["desktopSettings"]> }) {
  const { t } = useTranslation("web");
  // The hook works with named switches, so the host's single value is wrapped as `{ acceleration
  // }`. The writer can ignore the name, as there is only this one.
  const { switches, flip } = useHostSwitches(
    "gpu",
    async () => ({ acceleration: await host.getGpuAccelerationEnabled() }),
    (_name, on) => host.setGpuAccelerationEnabled(on),
  );

  async function change(on: boolean) {
    // Asks about a restart only if the host took the change; after a failure there is nothing to
    // restart for.
    if ((await flip("acceleration", on)) === "failed") return;
    const restartNow = await askToConfirm({
      title: t("setting.general.gpuAccelerationRestartTitle"),
      description: t("setting.general.gpuAccelerationRestartHint"),
      confirmLabel: t("setting.general.gpuAccelerationRestartNow"),
      cancelLabel: t("setting.general.gpuAccelerationRestartLater"),
    });
    // Choosing "later" skips only the relaunch; the setting has already been written and isn't
    // taken back.
    if (restartNow) await host.relaunchApp();
  }

  // Until the host's value is known the switch is off and disabled, so that nobody flips a value
  // not yet read.
  return (
    <SettingRow
      title={t("setting.general.gpuAcceleration")}
      description={t("setting.general.gpuAccelerationDesc")}
    >
      <Switch checked={switches?.acceleration ?? false} disabled={!switches} onCheckedChange={change} />
    </SettingRow>
  );
}
