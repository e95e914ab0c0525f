import "#ui/styles.css";
import { RouterProvider } from "@tanstack/react-router";
import { useMemo } from "react";
import { useTranslation } from "react-i18next";
import { type AppConfig, AppConfigProvider } from "#agent/app-config.tsx";
import { HighlightSettingsProvider } from "#agent/view/code/highlight-settings.tsx";
import { Kit } from "#ui/kit.tsx";
import type { KitTexts } from "#ui/kit-texts.tsx";
import { useTheme } from "#ui/theme.tsx";
import { ApiBaseContext } from "./api-base.ts";
import { createAppRouter } from "./routes/router.tsx";
import { useAppStateStore } from "./stores/app-state.ts";

export interface AppRootProps extends AppConfig {
  apiBaseUrl?: string;
  useHashRouter?: boolean;
}

/** Everything that a host renders. A field that the host leaves out is a feature that the screens leave out. */
export function AppRoot({ apiBaseUrl, useHashRouter = false, ...config }: AppRootProps) {
  const theme = useAppStateStore((state) => state.theme);
  const colorTheme = useAppStateStore((state) => state.colorTheme);
  const scheme = useTheme(theme, colorTheme);
  const router = useMemo(() => createAppRouter(useHashRouter), [useHashRouter]);
  return (
    <HighlightSettingsProvider colorScheme={scheme}>
      <ApiBaseContext value={{ apiBaseUrl }}>
        <AppConfigProvider value={config}>
          <Kit texts={useTranslatedKitTexts()}>
            <RouterProvider router={router} />
          </Kit>
        </AppConfigProvider>
      </ApiBaseContext>
    </HighlightSettingsProvider>
  );
}

function useTranslatedKitTexts(): KitTexts {
  const { t } = useTranslation("agent");
  return {
    close: t("common.close"),
    clear: t("common.clear"),
    cancel: t("common.cancel"),
    confirm: t("common.confirm"),
    loading: t("common.loading"),
    noResults: t("common.noResults"),
    remove: (entry) => t("common.remove", { entry }),
    toggleSidebar: t("nav.toggleSidebar"),
    expand: t("sidebar.expand"),
    collapse: t("sidebar.collapse"),
    notifications: t("common.notifications"),
  };
}
