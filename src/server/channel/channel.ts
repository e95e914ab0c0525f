import { isDeepStrictEqual } from "node:util";
import { ServiceFailure } from "#harness-contract/failures.ts";
import type { ChannelSettings, ChannelState, FeishuSettings } from "#service-api/channel.ts";
import type { ConversationFrame } from "#service-api/events.ts";
import type { FailureWords } from "#service-api/failures.ts";
import type { Log } from "../process/log.ts";
import type { ChatConnection, ConnectionState } from "./chat-platform.ts";
import { type ChatsOptions, createChats } from "./chats.ts";
import { connectFeishu } from "./feishu/feishu.ts";
import type { ChannelStore } from "./store.ts";

export type Channel = ReturnType<typeof createChannel>;

export interface ChannelOptions extends Omit<ChatsOptions, "connection"> {
  store: ChannelStore;
  /** Where the platform is, instead of its own address. */
  platformAddress: string | undefined;
  log: Log;
}

const PLATFORM_ADDRESSES: Record<FeishuSettings["domain"], string> = {
  feishu: "https://open.feishu.cn",
  lark: "https://open.larksuite.com",
};

/** The way to the agents from chats elsewhere: what is set for it, and whether it is open. */
export function createChannel({ store, platformAddress, log, ...others }: ChannelOptions) {
  let connection: ChatConnection | undefined;
  let problem: FailureWords | undefined;
  /** Lets go of whoever waits for the first attempt to end. */
  let stopWaiting = () => {};
  const chats = createChats({ ...others, store, log, connection: () => connection });

  async function stop(): Promise<void> {
    const present = connection;
    connection = undefined;
    problem = undefined;
    stopWaiting();
    chats.letGo();
    await present?.close();
  }

  /** Done when it is known how the first attempt has ended; a lost connection is tried for again. */
  async function start(): Promise<void> {
    // Nothing is waited for before the new connection stands: somebody else may start it as well.
    void stop();
    const { enabled, appId, appSecret, domain, allowedUsers } = store.readSettings().adapters.feishu;
    if (!enabled) {
      throw new ServiceFailure(409, "No channel is enabled. Choose one first.", { code: "chat_not_enabled" });
    }
    if (!appId || !appSecret) {
      throw new ServiceFailure(409, "The App ID and the App Secret are missing.", {
        code: "chat_incomplete",
      });
    }
    if (allowedUsers.length === 0) log.warn({}, "channel.openToEveryone");
    const { promise: firstState, resolve } = Promise.withResolvers<ConnectionState | undefined>();
    stopWaiting = () => resolve(undefined);
    const access = { appId, appSecret, address: platformAddress ?? PLATFORM_ADDRESSES[domain] };
    let wasConnected = false;
    const opened = connectFeishu(
      access,
      {
        onMessage: (message) => chats.receive(message),
        onChoice: (choice) => chats.choose(choice),
        onState(state) {
          if (connection !== opened) return;
          take(state);
          if (state.isConnected && !wasConnected) chats.tellInterrupted();
          wasConnected ||= state.isConnected;
          resolve(state);
        },
      },
      log,
    );
    connection = opened;
    const state = await firstState;
    if (!state || state.isConnected || !state.isFinal) return;
    const { error, ...words } = state.problem;
    throw new ServiceFailure(502, error, words);
  }

  function take(state: ConnectionState): void {
    problem = state.isConnected ? undefined : state.problem;
    if (state.isConnected) return;
    log.warn({ problem: state.problem.error }, "channel.notConnected");
    if (state.isFinal) connection = undefined;
  }

  return {
    state: (): ChannelState => ({
      settings: store.readSettings(),
      status: { running: connection !== undefined, adapters: [problem ?? {}] },
    }),

    /** Who may use it, and how, holds at once; with whom it is connected, only from the next start. */
    update(settings: ChannelSettings): { restartRequired: boolean } {
      const before = store.readSettings();
      // A page knows only its own adapters.
      store.writeSettings({ ...settings, adapters: { ...before.adapters, ...settings.adapters } });
      const after = store.readSettings();
      const isOther = !isDeepStrictEqual(accessOf(before), accessOf(after));
      return { restartRequired: connection !== undefined && isOther };
    },

    start,
    stop,

    async startWithService(): Promise<void> {
      const { autoStart, adapters } = store.readSettings();
      if (autoStart && adapters.feishu.enabled) await start();
    },

    follow: (conversationId: string, frame: ConversationFrame) => chats.follow(conversationId, frame),
  };
}

const accessOf = ({ adapters: { feishu } }: ChannelSettings) => [
  feishu.enabled,
  feishu.appId,
  feishu.appSecret,
  feishu.domain,
];
