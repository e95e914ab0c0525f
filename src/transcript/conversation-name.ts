import { SYSTEM_TAGS, stripTaggedBlocks } from "./system-tags.ts";

const LONGEST_NAME = 30;

/** Names a conversation after its first prompt; empty when the prompt holds no words of the user's. */
export function deriveConversationName(text: string): string {
  const name = stripTaggedBlocks(text, SYSTEM_TAGS.systemReminder, " ")
    .trim()
    .replace(/\s+/g, " ")
    .replace(/^\/[^\s/]+\s/, "");
  return name.length > LONGEST_NAME ? `${name.slice(0, LONGEST_NAME)}…` : name;
}
