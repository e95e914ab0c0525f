/*
 * Wraps the router in what the screens read from context: the colour scheme outermost, then the
 * service's address, the host's configuration and the translated texts of the kit. The address and
 * the choice of router are taken out of the props; the rest goes on as the configuration, with a
 * frame as the fallback for showing web pages. The routes stand innermost, so that a screen can
 * reach all of these.
 */
import "#ui/styles.css";
import { RouterProvider } from "@tanstack/react-router";
import { type ReactNode, useMemo } from "react";
import { useTranslation } from "react-i18next";
import { HighlightSettingsProvider } from "#rich-text/code/highlight-settings.tsx";
import { type AppConfig, AppConfigProvider, type WebPageProps } from "#service-client/app-config.tsx";
import { Kit } from "#ui/kit.tsx";
import type { KitTexts } from "#ui/kit-texts.tsx";
import { useTheme } from "#ui/theme.ts";
import { ApiBaseContext } from "./api-base.ts";
import { createAppRouter } from "./routes/router.tsx";
import { useAppStateStore } from "./stores/app-state.ts";
import { IframeWebPage } from "./web-page/iframe-web-page.tsx";

export interface AppRootProps extends AppConfig {
  apiBaseUrl?: string;
  useHashRouter?: boolean;
}

/** Everything that a host renders. A field that the host leaves out is a feature that the screens leave out. */
export function AppRoot({ apiBaseUrl, useHashRouter = false, ...config }: AppRootProps) {
  // Kept between renders, because a new router would mount the routes anew; only another
  // `useHashRouter` makes one.
  const router = useMemo(() => createAppRouter(useHashRouter), [useHashRouter]);
  return (
    <ColorSchemeProvider>
      <ApiBaseContext value={{ apiBaseUrl }}>
        <AppConfigProvider value={{ ...config, renderWebPage: config.renderWebPage ?? renderInFrame }}>
          <TranslatedKit>
            <RouterProvider router={router} />
          </TranslatedKit>
        </AppConfigProvider>
      </ApiBaseContext>
    </ColorSchemeProvider>
  );
}

/**
 * Stands outside the component so that the fallback stays the same function from render to render.
 */
const renderInFrame = (page: WebPageProps) => <IframeWebPage {...page} />;

/** Only this is drawn anew for another theme; everything else changes by its style sheet. */
function ColorSchemeProvider({ children }: { children: ReactNode }) {
  // `children` come ready-made from AppRoot, so a change of theme renders this component again
  // while React can skip the unchanged elements below it.
  const theme = useAppStateStore((state) => state.theme);
  const colorTheme = useAppStateStore((state) => state.colorTheme);
  const scheme = useTheme(theme, colorTheme);
  return <HighlightSettingsProvider colorScheme={scheme}>{children}</HighlightSettingsProvider>;
}

function TranslatedKit({ children }: { children: ReactNode }) {
  const { t } = useTranslation("agent");
  // Built again only when `t` changes, as it does with the language; otherwise the kit keeps
  // getting the same object.
  const texts = useMemo<KitTexts>(
    () => ({
      close: t("common.close"),
      clear: t("common.clear"),
      cancel: t("common.cancel"),
      confirm: t("common.confirm"),
      loading: t("common.loading"),
      noResults: t("common.noResults"),
      // A function, unlike its neighbours, since the text names the entry and that is known only
      // at the time of use.
      remove: (entry) => t("common.remove", { entry }),
      toggleSidebar: t("nav.toggleSidebar"),
      expand: t("sidebar.expand"),
      collapse: t("sidebar.collapse"),
      notifications: t("common.notifications"),
    }),
    [t],
  );
  return <Kit texts={texts}>{children}</Kit>;
}
