/*
 * Sorts the blocks of a prompt into words, reminders and images, and joins the words with blank
 * lines; blocks of other kinds are dropped.
 */
import { fileURLToPath } from "node:url";
import type { ContentBlock } from "@agentclientprotocol/sdk";

export interface Prompt {
  /** The user's words; a command stands at their beginning. */
  text: string;
  /** What the program adds for the model alone. */
  reminders: string[];
  images: { type: "image"; data: string; mimeType: string }[];
}

export function readPrompt(blocks: ContentBlock[]): Prompt {
  const prompt: Prompt = { text: "", reminders: [], images: [] };
  const words: string[] = [];
  const files: string[] = [];
  for (const block of blocks) {
    if (block.type === "image") {
      prompt.images.push({ type: "image", data: block.data, mimeType: block.mimeType });
    } else if (block.type === "resource_link") {
      files.push(block.uri.startsWith("file://") ? fileURLToPath(block.uri) : block.uri);
    } else if (block.type === "text") {
      // Only a text block that begins with the tag is a reminder; a tag further in stays among the
      // words.
      (block.text.startsWith("<system-reminder>") ? prompt.reminders : words).push(block.text);
    }
  }
  if (files.length > 0) words.push(`Attached files:\n${files.map((file) => `- ${file}`).join("\n")}`);
  prompt.text = words.join("\n\n");
  return prompt;
}
