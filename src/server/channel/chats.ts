import { randomUUID } from "node:crypto";
import type { ChannelSettings } from "#service-api/channel.ts";
import type { Workspace } from "#service-api/conversations.ts";
import type { ConversationFrame } from "#service-api/events.ts";
import { deriveConversationName } from "#transcript/conversation-name.ts";
import type { Conversations } from "../conversations/conversations.ts";
import { failureWords } from "../http/failures.ts";
import type { Log } from "../process/log.ts";
import { userMessageId } from "../transcripts/transcript.ts";
import type { LiveConversation } from "../turns/live-conversation.ts";
import { failed, notices } from "./bot-words.ts";
import type { ChatChoice, ChatConnection, ChatMessage, ChatWords } from "./chat-platform.ts";
import { Reply } from "./reply.ts";
import type { ChannelStore } from "./store.ts";

export interface ChatsOptions {
  store: ChannelStore;
  /** Undefined while no chat can be reached. */
  connection(): ChatConnection | undefined;
  conversations: Pick<Conversations, "create" | "rename">;
  liveConversation(id: string): Pick<LiveConversation, "enqueue" | "steer" | "answer" | "pendingRequest">;
  findProject(id: string): Workspace | undefined;
  /** Takes a message out of the queue that was left by an earlier run of the program. */
  withdraw(queueItem: string): void;
  /** Windows don't know of the conversation yet. */
  onCreated(id: string): void;
  log: Log;
}

/** A message that the agent hasn't heard yet. */
interface Waiting {
  messageId: string;
  conversationId: string;
  /** Its id in the conversation's queue. */
  prompt: string;
}

const NEW_CONVERSATION = /^\/new(?:\s+|$)/;
const REQUEST_FRAMES = {
  permission: "session/request_permission",
  elicitation: "session/elicitation_create",
} as const;

export type Chats = ReturnType<typeof createChats>;

/**
 * Chats elsewhere and their conversations here. What somebody says there waits in the conversation's queue like anything
 * that is written ahead; when the agent hears it, its answer goes back, until the turn ends.
 */
export function createChats({ store, connection, conversations, log, ...options }: ChatsOptions) {
  /** By the id that the message will have in the conversation. */
  const waiting = new Map<string, Waiting>();
  /** By the conversation whose agent is at work on it. */
  const replies = new Map<string, Reply>();
  /** The same where the agent is at work on something else, and only its questions concern the chat. */
  const onlookers = new Map<string, Reply>();

  function isAdmitted({ feishu }: ChannelSettings["adapters"], sender: string): boolean {
    return feishu.allowedUsers.length === 0 || feishu.allowedUsers.includes(sender);
  }

  function isForUs({ sender, isGroup, mentionsBot }: ChatMessage): boolean {
    const { adapters } = store.readSettings();
    const { dmEnabled, groupEnabled, requireMention } = adapters.feishu;
    const isOpen = isGroup ? groupEnabled && (mentionsBot || !requireMention) : dmEnabled;
    return isOpen && isAdmitted(adapters, sender);
  }

  function conversationFor({ place, chatId, isGroup }: ChatMessage, text: string): string {
    const known = store.conversationOf(place);
    if (known) return known;
    const { defaultWorkspaceId } = store.readSettings();
    const project = defaultWorkspaceId ? options.findProject(defaultWorkspaceId) : undefined;
    const { id } = conversations.create({
      name: isGroup ? chatId : deriveConversationName(text),
      extra: defaultWorkspaceId
        ? { workspaceId: defaultWorkspaceId, workspace: project?.path ?? "" }
        : { noProject: true, workspace: "" },
    });
    store.setConversation(place, id);
    options.onCreated(id);
    if (isGroup) void nameAfterGroup(id, chatId);
    return id;
  }

  async function nameAfterGroup(id: string, chatId: string): Promise<void> {
    try {
      const name = await connection()?.groupName(chatId);
      if (name) conversations.rename(id, name);
    } catch (error) {
      log.warn({ conversation: id, error }, "channel.notNamed");
    }
  }

  function passOn(message: ChatMessage, text: string, prompt: string): void {
    const entryId = userMessageId(prompt);
    try {
      const conversationId = conversationFor(message, text);
      const conversation = options.liveConversation(conversationId);
      waiting.set(entryId, { messageId: message.id, conversationId, prompt });
      conversation.enqueue({ id: prompt, text });
      if (waiting.has(entryId) && !replies.has(conversationId)) lookOn(conversationId, message.id);
    } catch (error) {
      waiting.delete(entryId);
      tell(message.id, failed(failureWords(error)));
    }
  }

  /** The message waits for a turn that was begun elsewhere, and that may itself wait for somebody who is away. */
  function lookOn(conversationId: string, messageId: string): void {
    const onlooker = replyTo(messageId, conversationId, { allowsAll: false });
    if (!onlooker) return;
    onlookers.set(conversationId, onlooker);
    const request = options.liveConversation(conversationId).pendingRequest;
    if (request) onlooker.hear({ name: REQUEST_FRAMES[request.kind], payload: request } as ConversationFrame);
  }

  /** After a failure the program's user decides what becomes of the queue. Whoever waits in a chat can't. */
  async function goOn(conversation: string): Promise<void> {
    const next = waiting.values().find(({ conversationId }) => conversationId === conversation);
    try {
      if (next) await options.liveConversation(conversation).steer(next.prompt);
    } catch (error) {
      log.warn({ conversation, error }, "channel.notContinued");
    }
  }

  function replyTo(
    messageId: string,
    conversationId: string,
    { allowsAll }: { allowsAll: boolean },
  ): Reply | undefined {
    const chats = connection();
    return (
      chats &&
      new Reply({
        connection: chats,
        messageId,
        isStreamed: store.readSettings().adapters.feishu.streamEnabled,
        allowsAll,
        conversation: options.liveConversation(conversationId),
      })
    );
  }

  /** The agent hears what was said in a chat, or in the program. */
  function begin(conversationId: string, entryId: string): void {
    const { messageId } = waiting.get(entryId) ?? {};
    waiting.delete(entryId);
    if (!messageId) return;
    // Said in the middle of a turn, it has its answer there.
    if (replies.has(conversationId)) {
      store.markAnswered(messageId);
      return;
    }
    const allowsAll = store.readSettings().permissionPolicy === "auto-approve";
    const reply = replyTo(messageId, conversationId, { allowsAll });
    if (reply) replies.set(conversationId, reply);
  }

  /** What can't be said is in the log. */
  function tell(messageId: string, words: ChatWords): void {
    const told = connection()?.tell(messageId, words);
    told?.then(
      () => store.markAnswered(messageId),
      () => {},
    );
  }

  return {
    receive(message: ChatMessage): void {
      const prompt = randomUUID();
      if (!isForUs(message) || !store.receive(message.id, prompt)) return;
      const text = message.text?.replace(NEW_CONVERSATION, "");
      const isNew = text !== message.text;
      if (isNew) store.forgetConversation(message.place);
      const conversationId = store.conversationOf(message.place) ?? "";
      const asking = replies.get(conversationId) ?? onlookers.get(conversationId);
      if (text && asking?.takeWords(text)) store.markAnswered(message.id);
      else if (text) passOn(message, text, prompt);
      else tell(message.id, isNew ? notices.newConversation : notices.textOnly);
    },

    choose({ sender, requestId, optionId }: ChatChoice): boolean {
      if (!isAdmitted(store.readSettings().adapters, sender)) return false;
      for (const reply of [...replies.values(), ...onlookers.values()]) reply.choose(requestId, optionId);
      return true;
    },

    /** Hears everything that happens in conversations. */
    follow(conversationId: string, frame: ConversationFrame): void {
      if (frame.name === "session/user_message") begin(conversationId, frame.payload.message.id);
      if (isAboutRequest(frame)) onlookers.get(conversationId)?.hear(frame);
      else if (isEnd(frame)) onlookers.delete(conversationId);
      if (frame.name === "error") void goOn(conversationId);
      const reply = replies.get(conversationId);
      const told = reply?.hear(frame);
      if (!reply || !told) return;
      replies.delete(conversationId);
      told.then(
        () => store.markAnswered(reply.messageId),
        // The next start of the channel says so.
        () => {},
      );
    },

    /** The connection is gone, and with it the way back for what the agents are at work on. */
    letGo(): void {
      replies.clear();
      onlookers.clear();
    },

    /** Says of what nobody will answer any more that it is so; to be called when a new connection is open. */
    tellInterrupted(): void {
      const stillWaiting = new Set([
        ...waiting.values().map(({ messageId }) => messageId),
        ...replies.values().map(({ messageId }) => messageId),
      ]);
      store.forgetOldMessages();
      for (const { id, prompt } of store.unanswered()) {
        if (stillWaiting.has(id)) continue;
        options.withdraw(prompt);
        tell(id, notices.interrupted);
      }
    },
  };
}

function isAboutRequest({ name }: ConversationFrame): boolean {
  return Object.values(REQUEST_FRAMES).some((request) => name.startsWith(request));
}

function isEnd({ name }: ConversationFrame): boolean {
  return name === "session/prompt/complete" || name === "error";
}
