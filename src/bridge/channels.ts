/**
 * Everything that passes between a page and the host. A request has one answer, a message none; an event goes to the
 * pages.
 */
export const IpcChannels = {
  GetAppVersion: "app:getVersion",
  FsList: "fs:list",
  FsReadText: "fs:readText",
  FsWrite: "fs:write",
  FsMkdir: "fs:mkdir",
  FsRename: "fs:rename",
  FsRemove: "fs:remove",
  FsSearch: "fs:search",
  FsSaveAs: "fs:saveAs",
  SelectDirectory: "dialog:selectDirectory",
  DesktopLog: "desktop:log",
  ServerReady: "server:ready",
  GetGpuAcceleration: "settings:getGpuAcceleration",
  SetGpuAcceleration: "settings:setGpuAcceleration",
  RelaunchApp: "app:relaunch",
  ThemeSetSource: "theme:setSource",
  UpdaterGetState: "updater:getState",
  UpdaterCheck: "updater:check",
  UpdaterDownload: "updater:download",
  UpdaterQuitAndInstall: "updater:quitAndInstall",
  UpdaterGetAutoUpdate: "updater:getAutoUpdate",
  UpdaterSetAutoUpdate: "updater:setAutoUpdate",
  UpdaterEvent: "updater:event",
  NotificationShow: "notification:show",
  NotificationSetActiveRoute: "notification:setActiveRoute",
  NotificationActivated: "notification:activated",
  NotificationTakePendingActivation: "notification:takePendingActivation",
  NotificationSetRendererReady: "notification:setRendererReady",
  NotificationGetSettings: "notification:getSettings",
  NotificationSetSetting: "notification:setSetting",
} as const;

/** The name under which a page logs that a phase of its start stands in the document. */
export function renderPhaseEvent(phase: "boot" | "app"): string {
  return `renderer.${phase}.commit`;
}

export type IpcChannel = (typeof IpcChannels)[keyof typeof IpcChannels];
