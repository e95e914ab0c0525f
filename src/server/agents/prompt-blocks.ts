import { readFile, stat } from "node:fs/promises";
import { basename, extname } from "node:path";
import { pathToFileURL } from "node:url";
import type { ContentBlock } from "@agentclientprotocol/sdk";

export interface Prompt {
  reminders: string[];
  text: string;
  /** Absolute paths. */
  files: string[];
}

const IMAGE_TYPES: Record<string, string> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
};
/** Model providers refuse larger ones; the agent can still open them by their link. */
const LARGEST_IMAGE_BYTES = 5 * 1024 * 1024;

/** The user's words come last of the texts, so that agents take them for the task. */
export async function promptBlocks(
  prompt: Prompt,
  { takesImages, takesCommandsFirst }: { takesImages: boolean; takesCommandsFirst: boolean },
): Promise<ContentBlock[]> {
  const reminders = prompt.reminders.map(reminder);
  const texts =
    takesCommandsFirst && prompt.text.startsWith("/")
      ? [textBlock(`${prompt.text}\n`), ...reminders]
      : [...reminders, ...(prompt.text ? [textBlock(prompt.text)] : [])];
  const files = prompt.files.map(async (path) => {
    const image = takesImages ? await imageBlock(path) : undefined;
    // Some agents would follow a link and show the picture to the model a second time.
    return image ? [reminder(`The next picture is the file ${path}`), image] : [fileLink(path)];
  });
  return [...texts, ...(await Promise.all(files)).flat()];
}

function fileLink(path: string): ContentBlock {
  return { type: "resource_link", uri: pathToFileURL(path).href, name: basename(path) };
}

/** What isn't the user's own word. */
function reminder(text: string): ContentBlock {
  return textBlock(`<system-reminder>\n${text}\n</system-reminder>`);
}

function textBlock(text: string): ContentBlock {
  return { type: "text", text };
}

async function imageBlock(path: string): Promise<ContentBlock | undefined> {
  const mimeType = IMAGE_TYPES[extname(path).toLowerCase()];
  if (!mimeType) return undefined;
  const file = await stat(path).catch(() => undefined);
  if (!file?.isFile() || file.size > LARGEST_IMAGE_BYTES) return undefined;
  return { type: "image", mimeType, data: await readFile(path, "base64"), uri: pathToFileURL(path).href };
}
