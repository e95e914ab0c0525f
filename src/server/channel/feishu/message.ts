/*
 * Turns a raw chat event into the ChatMessage that the channel works with. Events without a sender
 * id, or from a sender whose type isn't user, end as undefined before their content is parsed. The
 * content is first flattened into one string, and only then are mention keys replaced in it, so
 * plain and rich messages share that step.
 */
import type { ChatMessage } from "../chat-platform.ts";

/** As the platform tells it; only what is read here. */
export interface MessageEvent {
  sender: { sender_id?: { open_id?: string }; sender_type?: string };
  message: {
    message_id: string;
    chat_id: string;
    thread_id?: string;
    chat_type: string;
    message_type: string;
    /** JSON. */
    content: string;
    mentions?: { key: string; name?: string; id?: { open_id?: string } }[];
  };
}

/** Undefined for what no person has written. */
export function readMessage({ sender, message }: MessageEvent, botId: string): ChatMessage | undefined {
  const { message_id: id, chat_id: chatId, thread_id: topic, mentions = [] } = message;
  const person = sender.sender_id?.open_id;
  if (!person || (sender.sender_type && sender.sender_type !== "user")) return undefined;
  const words = readWords(message);
  const text = words?.replace(/@_user_\d+/g, (key) => {
    const named = mentions.find((mention) => mention.key === key);
    return named?.id?.open_id === botId ? "" : `@${named?.name ?? key}`;
  });
  return {
    id,
    chatId,
    place: topic ? `${chatId}/${topic}` : chatId,
    isGroup: message.chat_type !== "p2p",
    mentionsBot: mentions.some((mention) => mention.id?.open_id === botId),
    sender: person,
    text: text?.trim(),
  };
}

type Part = { tag: string; text?: string; href?: string; user_id?: string; language?: string };

/**
 * Message types other than text and post yield undefined, not "", so the message itself still gets
 * through, with its mentions but without text.
 */
function readWords({ message_type, content }: MessageEvent["message"]): string | undefined {
  const said = JSON.parse(content);
  if (message_type === "text") return said.text;
  if (message_type !== "post") return undefined;
  const lines = (said.content as Part[][]).map((parts) => parts.map(readPart).join(""));
  return [said.title, ...lines].filter((line) => line !== undefined && line !== "").join("\n");
}

/**
 * What an at part gives here is replaced by a name in readMessage, if it has the form of a mention
 * key.
 */
function readPart({ tag, text, href, user_id, language }: Part): string {
  if (tag === "at") return user_id ?? "";
  if (tag === "a") return `[${text}](${href})`;
  if (tag === "code_block") return `\`\`\`${(language ?? "").toLowerCase()}\n${text?.trimEnd()}\n\`\`\``;
  // The agent should know that there was a picture.
  return text ?? `[${tag}]`;
}
