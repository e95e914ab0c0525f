/*
 * Starts the React app inside a given element and connects it to the desktop bridge where there is
 * one. `startApp` fills the plugin registry, passes theme changes on to the desktop, draws
 * `AppRoot`, then loads the conversation route in idle time. `hostProps` turns what the bridge
 * offers into props, and a missing feature becomes a prop without a value.
 */
import { lazy, StrictMode, Suspense } from "react";
import { createRoot } from "react-dom/client";
import type { DesktopBridge } from "#bridge/desktop.ts";
import { fillPluginUiRegistry } from "#plugin-ui/registry.ts";
import { version } from "../../package.json" with { type: "json" };
import { AppRoot, type AppRootProps } from "./app-root.tsx";
import { desktop } from "./boot/log-boot-event.ts";
import { RELEASE_FEATURES } from "./boot/release-features.ts";
import { RenderPhaseMarker } from "./boot/render-phase-marker.ts";
import { pluginUis } from "./plugin-screens.ts";
import { NotificationSettings } from "./settings/notification-settings.tsx";
import { subscribeThemeChanges } from "./stores/app-state.ts";
import { AboutUpdateSection } from "./update/about-update-section.tsx";
import { UpdateHeaderButton } from "./update/update-header-button.tsx";
import { createWorkspaceFileSystem } from "./workspace-file-system.ts";
import "./translations/setup.ts";

/**
 * `lazy` needs a module with a default export, so the named export is wrapped. The page's code
 * loads when it is first drawn.
 */
const DesktopWebPage = lazy(async () => ({
  default: (await import("./web-page/desktop-web-page.tsx")).DesktopWebPage,
}));

/** Draws the app in the place of the boot screen, with what the desktop offers it. */
export function startApp(place: HTMLElement): void {
  fillPluginUiRegistry(pluginUis);
  // Code is drawn once, and not first in another font.
  void document.fonts.load('1em "JetBrains Mono Variable"');
  // Zustand calls a subscriber on later changes, not with the theme held now. The returned
  // unsubscribe is dropped, so this lasts as long as the page.
  subscribeThemeChanges((theme) => desktop?.setThemeSource?.(theme));
  createRoot(place).render(
    <StrictMode>
      <RenderPhaseMarker phase="app">
        <AppRoot {...hostProps()} />
      </RenderPhaseMarker>
    </StrictMode>,
  );
  // What most users open next is there before they do.
  requestIdleCallback(() => void import("./layouts/conversation-route.tsx"));
}

function hostProps(): AppRootProps {
  const fs = desktop?.fs;
  // One value feeds the header button, the about section and `desktopSettings`, so they agree.
  // There it is written after the spread, so an inactive updater from the bridge is replaced by
  // `undefined`.
  const updater = RELEASE_FEATURES.autoUpdate && desktop?.updater?.isActive ? desktop.updater : undefined;
  const isMac = navigator.userAgent.includes("Macintosh");
  return {
    apiBaseUrl: desktop?.apiBase,
    useHashRouter: true,
    appVersion: version,
    assetPrefix: "./v",
    showAgentSetting: RELEASE_FEATURES.showAgentSetting,
    pluginPolicies: RELEASE_FEATURES.pluginPolicies,
    // The window's own buttons lie over the page there.
    sidebarTriggerOffsetClassName: isMac ? "ml-18" : undefined,
    sidebarBrandOffsetClassName: isMac ? "mt-10" : undefined,
    directoryPicker: desktop?.selectDirectory && (() => pickDirectory(desktop as DesktopBridge)),
    fileSystemProviderFactory: fs && ((workspace) => createWorkspaceFileSystem(fs, workspace)),
    desktopNotifications: desktop?.notifications,
    desktopSettings: desktop?.relaunchApp && { ...(desktop as DesktopBridge), updater },
    appHeaderAction: updater && <UpdateHeaderButton />,
    renderAboutUpdate: updater && ((about) => <AboutUpdateSection {...about} />),
    renderNotificationSettings: () => <NotificationSettings />,
    renderWebPage:
      desktop?.embedWebPage &&
      ((page) => (
        <Suspense>
          <DesktopWebPage {...page} />
        </Suspense>
      )),
  };
}

/**
 * Null passes through as no choice. `/home/ana/data/` splits into pieces ending in an empty one,
 * which is skipped, so the name is `data`; for `/` no piece remains and the path itself is the
 * name.
 */
async function pickDirectory(bridge: DesktopBridge) {
  const path = await bridge.selectDirectory();
  if (path === null) return null;
  return { name: path.split(/[/\\]/).findLast((piece) => piece !== "") ?? path, path };
}
