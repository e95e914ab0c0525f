/** The object `desktop` that every page of the main window finds in its global scope. */

import type { EmbeddedPage, EmbeddedPageEvent } from "#shell/port.ts";

export type { EmbeddedPage, EmbeddedPageEvent };

export type ThemeSource = "system" | "light" | "dark";

export interface FileEntry {
  name: string;
  /** Relative to the workspace's folder. */
  path: string;
  kind: "dir" | "file";
  size?: number;
  mtime?: number;
}

export interface FileMatch {
  name: string;
  path: string;
  kind: "dir" | "file";
}

export interface DesktopNotification {
  kind: "waiting_approval" | "conversation_done" | "conversation_failed";
  title: string;
  body: string;
  route: string;
}

export interface NotificationActivation {
  route: string;
}

export interface NotificationPreferences {
  waitingApproval: boolean;
  conversationDone: boolean;
}

export interface DesktopLogMessage {
  event: string;
  fields: Record<string, unknown>;
}

export type UpdaterState =
  | { status: "idle" | "checking" }
  | { status: "not-available"; checkedAt: number }
  | { status: "available"; version: string; releaseNotes?: string }
  | { status: "downloading"; version: string; progress: UpdateProgress }
  | { status: "preparing-update" | "downloaded" | "preparing-install"; version: string }
  | { status: "error"; code: UpdaterErrorCode; message: string };

export interface UpdateProgress {
  percent: number;
  bytesPerSecond: number;
  transferred: number;
  total: number;
}

export type UpdaterErrorCode =
  | "dev-install-unsupported"
  /** The system doesn't accept the new version's signature. */
  | "mac-unsigned"
  /** The program's own folder can't be written to. */
  | "read-only"
  /** The new version was tried, and the old one came back. */
  | "did-not-start"
  | "network"
  | "feed"
  | "unknown";

export interface DesktopFs {
  /** Pages load a raw file from here, with "?root=" and "&path=" behind it. */
  rawBase: string;
  list(root: string, path: string): Promise<FileEntry[]>;
  readText(root: string, path: string): Promise<string>;
  write(root: string, path: string, text: string): Promise<void>;
  mkdir(root: string, path: string): Promise<void>;
  rename(root: string, path: string, newPath: string): Promise<void>;
  remove(root: string, path: string): Promise<void>;
  search(root: string, query: string): Promise<FileMatch[]>;
  saveAs(root: string, path: string, name: string): Promise<"saved" | "canceled">;
}

export interface DesktopNotifications {
  show(notification: DesktopNotification): void;
  setActiveRoute(route: string): void;
  onActivated(listener: (activation: NotificationActivation) => void): () => void;
  getSettings(): Promise<NotificationPreferences>;
  setSetting(key: keyof NotificationPreferences, enabled: boolean): Promise<void>;
}

export interface DesktopUpdater {
  getState(): Promise<UpdaterState>;
  check(): Promise<void>;
  download(): Promise<void>;
  quitAndInstall(): Promise<void>;
  getAutoUpdate(): Promise<boolean>;
  setAutoUpdate(enabled: boolean): Promise<void>;
  onEvent(listener: (state: UpdaterState) => void): () => void;
  /** Empty where there is none. */
  downloadPageUrl: string;
  /** Whether this program has anywhere to update from. */
  isActive: boolean;
}

export interface DesktopBridge {
  /** Origin of the background service. */
  apiBase: string;
  getAppVersion(): Promise<string>;
  whenServerReady(): Promise<void>;
  log(event: string, fields?: Record<string, unknown>): void;
  selectDirectory(): Promise<string | null>;
  getGpuAccelerationEnabled(): Promise<boolean>;
  setGpuAccelerationEnabled(enabled: boolean): Promise<void>;
  relaunchApp(): Promise<void>;
  setThemeSource(source: ThemeSource): void;
  /** Makes a frame of the page show other sites. Call `forget` of the answer when the frame leaves the page. */
  embedWebPage(frame: HTMLIFrameElement, onEvent: (event: EmbeddedPageEvent) => void): EmbeddedPage;
  updater: DesktopUpdater;
  notifications: DesktopNotifications;
  fs: DesktopFs;
}
