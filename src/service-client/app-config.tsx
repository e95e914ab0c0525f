import { createContext, type ReactNode, useContext } from "react";
import type { DesktopBridge, DesktopNotifications } from "#bridge/desktop.ts";
import type { FileSystemProvider } from "./file-system.ts";

/** What the host offers the interface. A missing field is a missing feature, and screens hide what needs it. */
export interface AppConfig {
  /** By plug-in. */
  pluginPolicies?: Record<string, PluginPolicy>;
  /** Base address of what a page loads only when it needs it, such as formula fonts. */
  assetPrefix?: string;
  appVersion?: string;
  editionLabel?: string;
  /** Keeps the sidebar's switch and brand clear of the window's own buttons. */
  sidebarTriggerOffsetClassName?: string;
  sidebarBrandOffsetClassName?: string;
  /** Lets the user choose a folder with the system's dialog; null when the user cancels. */
  directoryPicker?: () => Promise<{ name: string; path: string } | null>;
  /** Reaches the files of a project's folder. */
  fileSystemProviderFactory?: (workspace: { id: string; path: string }) => FileSystemProvider;
  desktopNotifications?: DesktopNotifications;
  desktopSettings?: Pick<
    DesktopBridge,
    "getAppVersion" | "getGpuAccelerationEnabled" | "setGpuAccelerationEnabled" | "relaunchApp"
  > &
    Partial<Pick<DesktopBridge, "updater">>;
  showAgentSetting?: boolean;
  /** Stands at the end of every page's bar. */
  appHeaderAction?: ReactNode;
  /** What the host adds to the page about the program, and to the general settings. */
  renderAboutUpdate?: (about: { currentVersion: string }) => ReactNode;
  renderNotificationSettings?: () => ReactNode;
  /** Shows a web page inside the program. */
  renderWebPage?: (page: WebPageProps) => ReactNode;
}

/** What a release restricts about a plug-in. */
export interface PluginPolicy {
  hidden?: boolean;
  /** Wins over an address that the user enters or the plug-in reports. */
  fixedBackendBaseUrl?: string;
}

export interface WebPageProps {
  url: string;
  /** Receives null when the page goes away. */
  onControlsReady?: (controls: WebPageControls | null) => void;
  onNavigate?: (navigation: WebPageNavigation) => void;
  /** Shows the text that was fetched from the page, for when the page itself can't be shown. */
  onShowContent?: () => void;
}

export interface WebPageControls {
  goBack(): void;
  goForward(): void;
  reload(): void;
}

export interface WebPageNavigation {
  url: string;
  title: string;
  canGoBack: boolean;
  canGoForward: boolean;
}

const AppConfigContext = createContext<AppConfig>({});

export const AppConfigProvider = AppConfigContext.Provider;

export function useAppConfig(): AppConfig {
  return useContext(AppConfigContext);
}
