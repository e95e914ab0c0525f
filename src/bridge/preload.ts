/*
 * Builds, as text, the script that gives a page its `desktop` object. On the host's side
 * `preloadScript` joins the source of two functions with the facts as JSON; in the page
 * `exposeDesktop` turns these into methods that send messages, make requests or subscribe through
 * the shell. Subscriptions join live events with what the host already holds, and uncaught errors
 * of the page go to the host's log.
 */
import { DEFAULT_SERVICE_PORT } from "#service-api/origins.ts";
import type { PreloadShell } from "#shell/port.ts";
import { IpcChannels } from "./channels.ts";
import type {
  DesktopBridge,
  DesktopLogMessage,
  DesktopUpdater,
  NotificationActivation,
  NotificationPreferences,
  UpdaterState,
} from "./desktop.ts";
import { type PackedEntries, unpackEntries } from "./packed-entries.ts";

/** Begins the page argument that names the service's address. */
export const API_BASE_CLI_ARG = "--orvek-api-base";

/** What the host knows before there is a page. */
export interface HostFacts {
  /** Pages find raw files here. */
  rawBase: string;
  updater: Pick<DesktopUpdater, "isActive" | "downloadPageUrl">;
}

/** The script that puts `desktop` into a page; the shell runs it before any script of the page's own. */
export function preloadScript(host: HostFacts): string {
  // Whatever is added here must survive JSON: a function or an undefined value would be missing in
  // the page.
  const facts: BridgeFacts = {
    ...host,
    channels: IpcChannels,
    apiBaseArgument: `${API_BASE_CLI_ARG}=`,
    defaultApiBase: `http://127.0.0.1:${DEFAULT_SERVICE_PORT}`,
  };
  // A function in a template string becomes its source, so the result is a call written out as
  // text. `shell` stays a bare name, which must be in scope where the script runs.
  return `(${exposeDesktop})(shell, ${JSON.stringify(facts)}, ${unpackEntries});`;
}

interface BridgeFacts extends HostFacts {
  channels: typeof IpcChannels;
  apiBaseArgument: string;
  defaultApiBase: string;
}

/** Travels to the page as text, so it may use nothing from outside itself. */
function exposeDesktop(shell: PreloadShell, facts: BridgeFacts, unpack: typeof unpackEntries): void {
  // The channel names come in as data because the import of `IpcChannels` doesn't exist where this
  // text runs; imported types may be named, since they leave nothing behind at run time.
  const { channels } = facts;

  // `Result` is the caller's word for what the host answers; nothing checks it here.
  function request<Result>(channel: string) {
    return (...args: unknown[]) => shell.request(channel, ...args) as Promise<Result>;
  }

  function log(event: string, fields: Record<string, unknown> = {}): void {
    shell.send(channels.DesktopLog, { event, fields } satisfies DesktopLogMessage);
  }

  /** Hears a channel, and first of all what was there before anyone listened. */
  function subscribe<Message>(
    channel: string,
    earlier: () => Promise<Message | null>,
    listener: (message: Message) => void,
  ): () => void {
    // `stop` ends the channel but can't call back a request under way, so its late answer is
    // dropped by this flag.
    let ended = false;
    const deliver = (message: Message | null) => {
      if (!ended && message !== null) listener(message);
    };
    // Listening starts before the earlier message is asked for, or an event between the two would
    // be lost. A null answer means that nothing was there, and a failed request leaves the live
    // events working.
    const stop = shell.on(channel, deliver);
    earlier().then(deliver, () => undefined);
    return () => {
      ended = true;
      stop();
    };
  }

  // The message and stack of an Error aren't enumerable and would vanish in JSON, so they are
  // copied. Other values become text: a rejection with 404 is logged with the message "404".
  function plain(failure: unknown) {
    return failure instanceof Error
      ? { name: failure.name, message: failure.message, stack: failure.stack }
      : { message: String(failure) };
  }

  // The prefix ends in "=", so what follows it is the address: with the prefix `--a=`, the
  // argument `--a=b` gives `b`. A missing argument and an empty address both lead to the default.
  const apiBase = shell.pageArguments
    .find((argument) => argument.startsWith(facts.apiBaseArgument))
    ?.slice(facts.apiBaseArgument.length);

  const desktop: DesktopBridge = {
    apiBase: apiBase || facts.defaultApiBase,
    getAppVersion: request(channels.GetAppVersion),
    whenServerReady: request(channels.ServerReady),
    log,
    selectDirectory: request(channels.SelectDirectory),
    getGpuAccelerationEnabled: request(channels.GetGpuAcceleration),
    setGpuAccelerationEnabled: request(channels.SetGpuAcceleration),
    relaunchApp: request(channels.RelaunchApp),
    setThemeSource: (source) => shell.send(channels.ThemeSetSource, source),
    embedWebPage: shell.embed,
    updater: {
      getState: request(channels.UpdaterGetState),
      check: request(channels.UpdaterCheck),
      download: request(channels.UpdaterDownload),
      quitAndInstall: request(channels.UpdaterQuitAndInstall),
      getAutoUpdate: request(channels.UpdaterGetAutoUpdate),
      setAutoUpdate: request(channels.UpdaterSetAutoUpdate),
      onEvent: (listener) =>
        subscribe(channels.UpdaterEvent, request<UpdaterState>(channels.UpdaterGetState), listener),
      ...facts.updater,
    },
    notifications: {
      show: (notification) => shell.send(channels.NotificationShow, notification),
      setActiveRoute: (route) => shell.send(channels.NotificationSetActiveRoute, route),
      onActivated(listener) {
        const stop = subscribe(
          channels.NotificationActivated,
          () => {
            // The host hands activations over directly once it knows that somebody listens.
            shell.send(channels.NotificationSetRendererReady, true);
            return request<NotificationActivation | null>(channels.NotificationTakePendingActivation)();
          },
          listener,
        );
        // Also tells the host that nobody listens any more, which ending the subscription alone
        // would not do.
        return () => {
          stop();
          shell.send(channels.NotificationSetRendererReady, false);
        };
      },
      getSettings: request<NotificationPreferences>(channels.NotificationGetSettings),
      setSetting: request(channels.NotificationSetSetting),
    },
    fs: {
      rawBase: facts.rawBase,
      // The host answers in columns, which become entries here. Prefix `src/`, names `a.ts/lib`,
      // folders `[1]` and sizes `[12, null]` give the file `src/a.ts` of size 12 and the folder
      // `src/lib` without a size.
      list: async (root, path) => unpack(await request<PackedEntries>(channels.FsList)(root, path)),
      readText: request(channels.FsReadText),
      write: request(channels.FsWrite),
      mkdir: request(channels.FsMkdir),
      rename: request(channels.FsRename),
      remove: request(channels.FsRemove),
      search: request(channels.FsSearch),
      saveAs: request(channels.FsSaveAs),
    },
  };
  // Defined this way the property can be neither reassigned nor deleted by the page's scripts.
  Object.defineProperty(globalThis, "desktop", { value: desktop, enumerable: true });
  // The page before this one may have listened, and can't say any more that it has gone.
  shell.send(channels.NotificationSetRendererReady, false);

  addEventListener("error", ({ message, filename, lineno, colno, error }) =>
    log("renderer.window.error", { message, filename, lineno, colno, error: plain(error) }),
  );
  addEventListener("unhandledrejection", ({ reason }) =>
    log("renderer.unhandledrejection", { reason: plain(reason) }),
  );
}
