/**
 * What a desktop program asks of the machine's windows, dialogs and notifications. Nothing here knows which program
 * it is: names, addresses and scripts are handed in.
 */

/** Ends a subscription. */
export type Unsubscribe = () => void;

export interface DesktopShell {
  readonly app: ShellApp;
  readonly windows: ShellWindows;
  readonly schemes: ShellSchemes;
  readonly dialogs: ShellDialogs;
  readonly notifications: ShellNotifications;
}

/** Who the program is and where it lies; the shell itself knows none of it. */
export interface ShellSettings {
  /** Shown in window frames and dialogs. */
  name: string;
  /** Window class, and the name of the program's folders in the desktop's own places. */
  id: string;
  version: string;
  packaged: boolean;
  folders: { resources: string; executable: string };
  scriptRuntime: { path: string; switchVariable: string };
  /** The command that starts this program again. */
  relaunchCommand: { path: string; args: string[] };
  /** Where the browser leaves its crash dumps. */
  crashDir?: string;
  /** The browser to use instead of the one found on PATH. */
  browserPath?: string;
  /** Tests watch the windows through this port; never set for users, since whoever reaches it owns the program. */
  debuggingPort?: number;
}

export interface ShellApp {
  readonly name: string;
  readonly version: string;
  readonly packaged: boolean;
  readonly platform: NodeJS.Platform;
  readonly arch: string;
  readonly folders: ShellFolders;
  /** The shipped program that runs a script, and the variable that makes it do so. */
  readonly scriptRuntime: { path: string; switchVariable: string };

  /**
   * Answers whether this process is the only one of the program. When another one is, that one has been told, and
   * this process should end without doing anything else.
   */
  acquireSingleInstance(): Promise<boolean>;
  onSecondInstance(listener: () => void): Unsubscribe;

  /** For this run only, and only before `start`. */
  disableHardwareAcceleration(): void;
  /** Starts what draws the windows. Schemes must have been registered before. */
  start(): Promise<void>;

  /** The dock icon was clicked (macOS only). */
  onActivate(listener: () => void): Unsubscribe;
  onAllWindowsClosed(listener: () => void): Unsubscribe;
  /** Before a quit; `hold()` cancels it, and the program asks again when it's ready. */
  onBeforeQuit(listener: (quit: { hold(): void }) => void): Unsubscribe;
  quit(): void;
  /** Ends at once, without asking `onBeforeQuit`. */
  exit(code: number): Promise<never>;
  /** Makes the coming exit a new start, in the same process. */
  relaunch(): void;

  onChildProcessGone(listener: (gone: ChildProcessGone) => void): Unsubscribe;
  /** Opens a web address in the user's browser. */
  openExternal(url: string): Promise<void>;
  setColorScheme(source: "system" | "light" | "dark"): void;
  prefersDark(): boolean;
}

export interface ShellFolders {
  home: string;
  temp: string;
  downloads: string;
  userData: string;
  /** What ships beside the program. */
  resources: string;
  executable: string;
}

export interface ChildProcessGone {
  type: string;
  reason: string;
  exitCode: number;
  serviceName?: string;
  name?: string;
}

export interface WindowOptions {
  width: number;
  height: number;
  title: string;
  /** Shown before the page has painted. */
  backgroundColor: string;
  /**
   * Script text that runs in the window's own page before any script of it, and in no frame inside it. It finds a
   * `PreloadShell` under the name `shell`.
   */
  preload: string;
  /** Handed to the preload script. */
  pageArguments: string[];
}

/** What a preload script has of the shell; the page itself never sees it. */
export interface PreloadShell {
  readonly pageArguments: readonly string[];
  /** Fails with the handler's own message. */
  request(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  on(channel: string, listener: (...args: never[]) => void): Unsubscribe;
  /**
   * Makes a frame of the page show other sites, which the page itself could neither watch nor steer. They keep their own
   * storage, never reach the host and open no windows. Leave the frame's `src` alone.
   */
  embed(frame: HTMLIFrameElement, onEvent: (event: EmbeddedPageEvent) => void): EmbeddedPage;
}

export interface EmbeddedPage {
  load(url: string): void;
  back(): void;
  forward(): void;
  /** Also tries again what could not be loaded. */
  reload(): void;
  /** Ends the events; call it when the frame leaves the page. */
  forget(): void;
}

export type EmbeddedPageEvent =
  /** The page is at another address, or has another title. */
  | { type: "navigated"; url: string; title: string; canGoBack: boolean; canGoForward: boolean }
  | { type: "loaded" }
  /** The code is -3 when another navigation took the place of this one. */
  | { type: "failed"; url: string; errorCode: number; errorDescription: string };

export interface ShellWindows {
  create(options: WindowOptions): Promise<ShellWindow>;
  /** Open windows, oldest first. */
  all(): ShellWindow[];
  /** Answers a page's request on this channel; a failure reaches the page with its message. */
  handle(channel: string, handler: (window: ShellWindow, ...args: never[]) => unknown): void;
  /** Hears a page's one-way messages on this channel, in the order in which the page sent them. */
  on(channel: string, listener: (window: ShellWindow, ...args: never[]) => void): void;
  /** Asked for every address at which a page wants a new window. None is ever opened. */
  onWindowOpen(listener: (url: string) => void): void;
  /** Decides whether a top-level page may leave for this address. */
  setNavigationGuard(guard: (url: string) => boolean, onRefused: (url: string) => void): void;
}

export interface ShellWindow {
  readonly id: number;
  /** Settles when the page is on its way; `onLoadFinished` and `onLoadFailed` tell how it went. */
  load(url: string): Promise<void>;
  /** Also revives a page whose process has died, and a window whose whole browser has. */
  reload(): Promise<void>;
  url(): string;
  /** Runs an expression in the page as if the user had acted, and answers its value. */
  evaluate(expression: string): Promise<unknown>;
  maximize(): Promise<void>;
  restore(): Promise<void>;
  show(): Promise<void>;
  focus(): Promise<void>;
  close(): Promise<void>;
  isMinimized(): Promise<boolean>;
  isFocused(): boolean;
  openDevTools(): Promise<void>;
  /** Sends a message to the window's page. */
  send(channel: string, ...args: unknown[]): void;

  onClosed(listener: () => void): Unsubscribe;
  onLoadFinished(listener: () => void): Unsubscribe;
  onLoadFailed(listener: (failure: LoadFailure) => void): Unsubscribe;
  /** The page's process has died, alone or with the whole browser; `reload` brings the page back. */
  onPageGone(listener: (gone: { reason: string; exitCode: number }) => void): Unsubscribe;
  onUnresponsive(listener: () => void): Unsubscribe;
  onResponsive(listener: () => void): Unsubscribe;
  onConsoleMessage(listener: (message: ConsoleMessage) => void): Unsubscribe;
}

export interface LoadFailure {
  errorCode: number;
  errorDescription: string;
  validatedURL: string;
  isMainFrame: boolean;
}

export interface ConsoleMessage {
  level: "info" | "warning" | "error" | "debug";
  message: string;
  line: number;
  sourceId: string;
}

export interface SchemeRequest {
  /** In the program's own scheme, whatever the browser calls it. */
  url: string;
  method: string;
  headers: Record<string, string>;
}

export interface SchemeResponse {
  status: number;
  headers: Record<string, string>;
  body?: string | Uint8Array | ReadableStream<Uint8Array>;
}

export interface SchemeOptions {
  scheme: string;
  /** Large answers that arrive piece by piece; only the program's own window can reach them. */
  streaming: boolean;
}

export interface ShellSchemes {
  /** Before `start`. */
  register(schemes: SchemeOptions[]): void;
  handle(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeResponse>): void;
  /** Answers with a file of the disk and its media type; fails when it can't be read. */
  serveFile(path: string, request: SchemeRequest): Promise<SchemeResponse>;
  /** The address under which pages reach an address of a registered scheme. */
  browserUrl(url: string): string;
}

export interface ShellDialogs {
  /** Null when the user cancelled; fails with what to install where the desktop offers no dialog. */
  selectFolder(window?: ShellWindow): Promise<string | null>;
  saveFile(suggestedPath: string, window?: ShellWindow): Promise<string | null>;
  /** Shows a message and waits until it's closed; also works without a window. */
  showError(title: string, text: string): Promise<void>;
  /** The same, with a value of any length that the user can copy. */
  showToCopy(title: string, text: string, value: string): Promise<void>;
}

export interface ShellNotifications {
  supported(): Promise<boolean>;
  show(notification: { title: string; body: string }, onClick: () => void): void;
}
