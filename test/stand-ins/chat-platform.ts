/**
 * A chat platform on this machine, as bots see it: they fetch a token, hear of messages and pressed buttons through a
 * connection that stays open, and write and change messages of their own. Tests are the people who chat.
 */
import { randomUUID } from "node:crypto";
import { EventEmitter, once } from "node:events";
import type { AddressInfo } from "node:net";
import { createAdaptorServer } from "@hono/node-server";
import { Hono } from "hono";
import protobuf from "protobufjs";
import { type WebSocket, WebSocketServer } from "ws";

/**
 * The token route compares both values exactly, so a bot under test has to be set up with this
 * pair.
 */
export const APP = { appId: "cli_0123456789abcdef", appSecret: "only-the-bot-knows" };
const BOT = { open_id: "ou_bot", app_name: "Workbench" };
const REFUSED_SECRET = { code: 10014, msg: "app secret invalid" };
const REFUSED_TOKEN = { code: 99991663, msg: "Invalid access token for authorization" };
const GONE = { code: 230011, msg: "The message is withdrawn." };
const TOO_LONG = { code: 230025, msg: "The length of the message content reaches its limit." };
const CLIENT_CONFIG = { PingInterval: 120, ReconnectCount: -1, ReconnectInterval: 120, ReconnectNonce: 30 };
/**
 * Measured in UTF-8 bytes on the serialized `content` string, not on the parsed card. Exactly
 * 30720 bytes still pass, one more is refused.
 */
const CONTENT_LIMIT_BYTES = 30 * 1024;

export interface Said {
  text: string;
  from?: string;
  /** The same one arrives again. */
  id?: string;
  /**
   * Becomes the chat's id and makes it a group chat. Without it the chat is a private one, named
   * after the sender: `oc_ou_ann` for `ou_ann`.
   */
  group?: string;
  topic?: string;
  /** Whether the text names the bot, as `@_user_1`. */
  mentionsBot?: boolean;
  /**
   * For anything but "text", `text` goes out unchanged as the message's content, so it must
   * already have the form that this type needs.
   */
  type?: string;
}

export interface BotMessage {
  id: string;
  replyTo: string;
  /** As it is shown now: a card, or `{ text }`. */
  // biome-ignore lint/suspicious/noExplicitAny: tests say what they expect in it.
  content: any;
  /**
   * Counts the bot's patches. A card that is replaced in answer to a pressed button doesn't add to
   * it.
   */
  changes: number;
}

export type ChatPlatform = Awaited<ReturnType<typeof startChatPlatform>>;

/**
 * Resolves once the server listens, so that `url` can name the real port. Port 0 leaves the choice
 * to the system, which lets several platforms run side by side.
 */
export async function startChatPlatform({ port = 0 } = {}) {
  const messages = new Map<string, BotMessage>();
  // From the `uuid` that the bot sends with a reply to the id of the message it made, so that a
  // repeated request finds the first one.
  const keys = new Map<string, string>();
  // Ids of what people have said. The bot can reply to these and to nothing else.
  const heard = new Set<string>();
  const reactions = new Set<string>();
  // Sockets that have sent a ping, not all that are open. `tell` uses the first.
  const connections = new Set<WebSocket>();
  // Events still waiting, by the id in their frame. Calling one without an argument means that no
  // answer will come, and `tell` then tries again.
  const answers = new Map<string, (answer?: { code: number; data?: string }) => void>();
  let isDeaf = false;

  const api = new Hono()
    .use(async (c, next) => {
      if (isDeaf) return c.text("Bad gateway", 502);
      // The bot has no token yet when it asks for one, and the endpoint that hands out the
      // socket's address is asked without it too.
      const isOpen = c.req.path.startsWith("/callback/") || c.req.path.includes("/auth/");
      if (!isOpen && c.req.header("authorization") !== "Bearer practice-token")
        return c.json(REFUSED_TOKEN, 400);
      return next();
    })
    .post("/open-apis/auth/v3/tenant_access_token/internal", async (c) => {
      const { app_id, app_secret } = await c.req.json<Record<string, string>>();
      // Goes out with HTTP status 200: the refusal shows only in the body's `code`, unlike a bad
      // token, which gets a 400.
      if (app_id !== APP.appId || app_secret !== APP.appSecret) return c.json(REFUSED_SECRET);
      return c.json({ code: 0, tenant_access_token: "practice-token", expire: 7200 });
    })
    .get("/open-apis/bot/v3/info", (c) => c.json({ code: 0, bot: BOT }))
    .post("/callback/ws/endpoint", (c) => {
      // Asked of the server at request time, because the `port` that was passed in may be 0. This
      // local one hides it.
      const { port } = server.address() as AddressInfo;
      const URL = `ws://127.0.0.1:${port}/connection?device_id=1&service_id=1`;
      const ClientConfig = {
        PingInterval: 120,
        ReconnectCount: -1,
        ReconnectInterval: 120,
        ReconnectNonce: 30,
      };
      return c.json({ code: 0, data: { URL, ClientConfig } });
    })
    .post("/open-apis/im/v1/messages/:id/reply", async (c) => {
      const replyTo = c.req.param("id");
      const { content, uuid } = await c.req.json<{ content: string; uuid: string }>();
      if (!heard.has(replyTo)) return c.json(GONE, 400);
      if (Buffer.byteLength(content) > CONTENT_LIMIT_BYTES) return c.json(TOO_LONG, 400);
      // A `uuid` seen before yields the old id. The message then keeps its first content and isn't
      // stored twice, so a bot that retries after a lost response leaves one reply.
      const id = keys.get(uuid) ?? `om_${randomUUID()}`;
      if (!keys.has(uuid)) messages.set(id, { id, replyTo, content: JSON.parse(content), changes: 0 });
      keys.set(uuid, id);
      return c.json({ code: 0, data: { message_id: id } });
    })
    .patch("/open-apis/im/v1/messages/:id", async (c) => {
      const message = messages.get(c.req.param("id"));
      const { content } = await c.req.json<{ content: string }>();
      if (!message) return c.json(GONE, 400);
      if (Buffer.byteLength(content) > CONTENT_LIMIT_BYTES) return c.json(TOO_LONG, 400);
      // Changes the stored object in place, so a test that holds a message from `repliesTo` sees
      // the new content without asking again.
      Object.assign(message, { content: JSON.parse(content), changes: message.changes + 1 });
      return c.json({ code: 0, data: {} });
    })
    .post("/open-apis/im/v1/messages/:id/reactions", (c) => {
      reactions.add(c.req.param("id"));
      return c.json({ code: 0, data: {} });
    })
    .get("/open-apis/im/v1/chats/:id", (c) =>
      c.json({ code: 0, data: { name: `Group ${c.req.param("id")}` } }),
    );

  const server = createAdaptorServer({ fetch: api.fetch });
  const sockets = new WebSocketServer({ server: server as never });
  const listening = new EventEmitter();
  sockets.on("connection", (socket) => {
    socket.on("close", () => {
      // The waiting `tell` calls go on after this handler has run, so they no longer find the
      // closed socket and pick another or wait for one. All waiting events are given up, whichever
      // socket they went through.
      connections.delete(socket);
      for (const giveUp of answers.values()) giveUp();
    });
    socket.on("message", (data) => {
      const { headers, payload } = Frame.decode(data as Buffer) as unknown as FrameRecord;
      const header = (name: string) => headers.find(({ key }) => key === name)?.value ?? "";
      // Whatever is no ping counts as the answer to an event. The bot has to send back the
      // `message_id` header it got. An answer whose event is no longer waiting is dropped.
      if (header("type") !== "ping") {
        answers.get(header("message_id"))?.(JSON.parse(Buffer.from(payload ?? []).toString()));
        return;
      }
      // Only now the bot surely listens.
      socket.send(frame(CONTROL, { type: "pong" }, CLIENT_CONFIG));
      connections.add(socket);
      // Wakes each `tell` that found no connection. Later pings emit again, but the set holds the
      // socket once.
      listening.emit("bot", socket);
    });
  });
  server.listen(port, "127.0.0.1");
  await once(server, "listening");

  /** Answers what the bot has answered the event with. It comes again until the bot has. */
  async function tell(type: string, event: object): Promise<{ data?: { card?: { data: object } } }> {
    // The default is evaluated only when the set is empty, so with a bot connected nothing is
    // awaited here. Without one this waits, with no time limit, for the next ping.
    const [socket = (await once(listening, "bot"))[0] as WebSocket] = connections;
    const id = randomUUID();
    // The function given to a promise runs at once, so the entry is in `answers` before the frame
    // leaves and a quick answer can't be missed.
    const answer = new Promise<{ code: number; data?: string } | undefined>((resolve) =>
      answers.set(id, resolve),
    );
    const message = { schema: "2.0", header: { event_id: id, event_type: type }, event };
    socket.send(frame(DATA, { type: "event", message_id: id, sum: "1", seq: "0", trace_id: id }, message));
    // The bot's answer, which hides the set `heard` within this function. It is undefined when a
    // connection closed in the meantime.
    const heard = await answer;
    answers.delete(id);
    // Any code but 200 counts as unanswered. The next try has a new event id but the same event,
    // so a repeated message is recognizable by its `message_id`.
    if (heard?.code !== 200) return tell(type, event);
    // The answer's `data` is JSON in base64, inside a payload that is JSON itself.
    return heard.data ? { data: JSON.parse(Buffer.from(heard.data, "base64").toString()) } : {};
  }

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    // False until the first ping, even if a socket is already open.
    get isListenedTo() {
      return connections.size > 0;
    },
    /** Somebody writes to the bot, or in a group. Answers the message's id. */
    async say({
      text,
      from = "ou_ann",
      id = `om_${randomUUID()}`,
      group,
      topic,
      mentionsBot,
      type = "text",
    }: Said) {
      // Has to come before the event goes out, since the bot may reply before it acknowledges.
      // Otherwise that reply would be refused as withdrawn.
      heard.add(id);
      await tell("im.message.receive_v1", {
        sender: { sender_id: { open_id: from }, sender_type: "user" },
        message: {
          message_id: id,
          chat_id: group ?? `oc_${from}`,
          ...(topic && { thread_id: topic }),
          chat_type: group ? "group" : "p2p",
          message_type: type,
          content: type === "text" ? JSON.stringify({ text }) : text,
          mentions: mentionsBot
            ? [{ key: "@_user_1", name: BOT.app_name, id: { open_id: BOT.open_id } }]
            : [],
        },
      });
      // By now the bot has acknowledged the event, which doesn't mean that it has replied.
      return id;
    },
    /** Somebody presses the button with this label. The card changes if the bot answers with another one. */
    async press(message: BotMessage, label: string, from = "ou_ann") {
      // Labels are compared with the English version of the card, and the first match is pressed.
      const button = buttonsOf(message.content).find(({ text }) => text.content === label);
      if (!button) throw new Error(`The card has no button "${label}".`);
      const { data } = await tell("card.action.trigger", {
        operator: { open_id: from },
        action: { tag: "button", value: button.value },
        context: { open_message_id: message.id, open_chat_id: `oc_${from}` },
      });
      if (data?.card) message.content = data.card.data;
    },
    /** What the bot has said to this message. */
    repliesTo: (id: string) => [...messages.values()].filter(({ replyTo }) => replyTo === id),
    /** Whether the bot has shown that it works on the message. */
    hasReaction: (id: string) => reactions.has(id),
    /** From now on nobody gets through, or everybody does again. */
    setDeaf(deaf: boolean) {
      isDeaf = deaf;
      // Cutting the sockets also gives up the events under way. Their `tell` calls wait until a
      // bot pings again, so a `say` begun before can still finish afterwards.
      if (deaf) for (const socket of sockets.clients) socket.terminate();
    },
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      // The sockets are cut first because the HTTP server reports its close only after its
      // connections have ended.
      sockets.close();
      server.close();
      await once(server, "close");
    },
  };
}

/** All that a reader with this language sees in a message. */
export function textOf({ content }: BotMessage, language: "en_us" | "zh_cn" = "en_us"): string {
  const { text, header, body, i18n_elements } = content;
  if (text) return text;
  // A card holds its elements either once in `body` or separately for each language. The former
  // wins, and `language` then matters only for the title and the buttons.
  const elements = body?.elements ?? i18n_elements[language];
  // An action row becomes one bracketed line per button: "Yes" and "No" give `[Yes]` and `[No]`.
  // The row is wrapped as a small card so that `buttonsOf` can read it. Elements without words
  // yield undefined, which the filter below removes.
  const words = elements.flatMap((element: { tag: string; content?: string; text?: { content: string } }) =>
    element.tag === "action"
      ? buttonsOf({ i18n_elements: { [language]: [element] } }, language).map(
          (one) => `[${one.text.content}]`,
        )
      : (element.content ?? element.text?.content),
  );
  return [header?.title.i18n[language], ...words].filter(Boolean).join("\n");
}

interface Button {
  text: { content: string };
  value: unknown;
}

/**
 * Elements without `actions` add nothing, and a language that the card lacks gives an empty list.
 */
function buttonsOf(
  card: { i18n_elements: Record<string, { tag: string; actions?: Button[] }[]> },
  language = "en_us",
): Button[] {
  return card.i18n_elements[language]?.flatMap(({ actions = [] }) => actions) ?? [];
}

const CONTROL = 0;
const DATA = 1;

interface FrameRecord {
  headers: { key: string; value: string }[];
  payload?: Uint8Array;
}

const { Field, Root, Type } = protobuf;
const Header = new Type("Header").add(new Field("key", 1, "string")).add(new Field("value", 2, "string"));
/**
 * On the wire a field is known by its number and type, not by its name, so these must agree with
 * what the bot's client uses.
 */
const Frame = new Type("Frame")
  .add(new Field("SeqID", 1, "uint64"))
  .add(new Field("LogID", 2, "uint64"))
  .add(new Field("service", 3, "int32"))
  .add(new Field("method", 4, "int32"))
  .add(new Field("headers", 5, "Header", "repeated"))
  .add(new Field("payload", 8, "bytes"));
// `headers` refers to its type by the name "Header". Both types need a common root for protobufjs
// to resolve it when the first frame is coded.
new Root().define("chat").add(Header).add(Frame);

/**
 * Turns the header object into the repeated pairs of the protocol: `{ type: "pong" }` becomes one
 * pair with key "type" and value "pong". The payload travels as the bytes of its JSON.
 */
function frame(method: number, headers: Record<string, string>, payload: object): Uint8Array {
  return Frame.encode({
    SeqID: 1,
    LogID: 1,
    service: 1,
    method,
    headers: Object.entries(headers).map(([key, value]) => ({ key, value })),
    payload: Buffer.from(JSON.stringify(payload)),
  }).finish();
}
