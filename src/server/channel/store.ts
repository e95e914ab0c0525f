/*
 * Keeps the channel's settings, which conversation each place belongs to, and which messages have
 * come in. Settings are repaired while they are read, whereas places and messages live in database
 * tables. A message is received first and marked once answered; what is still unmarked can be
 * listed again, for instance after a restart.
 */
import { z } from "zod";
import type { ChannelSettings } from "#service-api/channel.ts";
import type { Database } from "../database/database.ts";
import type { KeptSettings } from "../kept-settings/kept-settings.ts";

export type ChannelStore = ReturnType<typeof createChannelStore>;

const KEY = "channel";
/** The platform gives up sending a message again after some hours. */
const MESSAGES_KEPT_MS = 7 * 24 * 60 * 60 * 1000;

/**
 * The fallback also covers a missing field, so parsing {} gives a complete set of defaults.
 */
const text = z.string().catch("");
const on = z.boolean().catch(true);
const off = z.boolean().catch(false);

const feishu = z.looseObject({
  enabled: off,
  appId: text,
  appSecret: text,
  domain: z.enum(["feishu", "lark"]).catch("feishu"),
  allowedUsers: z.array(z.string()).catch([]),
  dmEnabled: on,
  groupEnabled: off,
  requireMention: on,
  streamEnabled: on,
});
/** What is wrong in the file is passed over; what others have put there stays. */
const settings = z.looseObject({
  autoStart: on,
  defaultWorkspaceId: text,
  permissionPolicy: z.enum(["ask", "auto-approve"]).catch("ask"),
  adapters: z.looseObject({ feishu: feishu.catch(feishu.parse({})) }).catch({ feishu: feishu.parse({}) }),
});

export function createChannelStore(kept: KeptSettings, database: Database) {
  const conversationOf = database
    .prepare<[string], string>(
      `SELECT id FROM channel_chats JOIN conversations ON number = conversation WHERE place = ?`,
    )
    .pluck();
  // The number is looked up by id in the same statement. An unknown id selects no row, so nothing
  // is written and the place keeps what it had.
  const setConversation = database.prepare(
    `INSERT OR REPLACE INTO channel_chats (place, conversation)
     SELECT ?, number FROM conversations WHERE id = ?`,
  );
  const forgetConversation = database.prepare("DELETE FROM channel_chats WHERE place = ?");
  // A repeated id is ignored and changes 0 rows, which is how receive can answer false; the first
  // prompt and time stay.
  const receive = database.prepare(
    "INSERT OR IGNORE INTO channel_messages (id, prompt, received_at) VALUES (?, ?, ?)",
  );
  const markAnswered = database.prepare("UPDATE channel_messages SET is_answered = 1 WHERE id = ?");
  // Oldest first, so that messages can be taken up again in the order they came.
  const unanswered = database.prepare<[], { id: string; prompt: string }>(
    "SELECT id, prompt FROM channel_messages WHERE NOT is_answered ORDER BY received_at",
  );
  // Goes by age alone: a message past the seven days is dropped even if it was never answered.
  const forgetOld = database.prepare("DELETE FROM channel_messages WHERE received_at < ?");

  return {
    readSettings: () => settings.parse(kept.read(KEY) ?? {}) as ChannelSettings,
    writeSettings: (value: ChannelSettings) => kept.write(KEY, value),

    /** The conversation that the place belongs to, unless it was deleted. */
    conversationOf: (place: string) => conversationOf.get(place),
    setConversation: (place: string, conversationId: string) =>
      void setConversation.run(place, conversationId),
    forgetConversation: (place: string) => void forgetConversation.run(place),

    /** Answers false for a message that has come before. `prompt` is its id in the conversation's queue. */
    receive: (id: string, prompt: string) => receive.run(id, prompt, Date.now()).changes === 1,
    markAnswered: (id: string) => void markAnswered.run(id),
    unanswered: () => unanswered.all(),
    forgetOldMessages: () => void forgetOld.run(Date.now() - MESSAGES_KEPT_MS),
  };
}
