/** Tags in which the program and its agents wrap what the user didn't write. */
export const SYSTEM_TAGS = {
  systemReminder: "system-reminder",
  taskNotification: "task-notification",
  taskId: "task-id",
  taskType: "task-type",
  taskStatus: "status",
  taskSummary: "summary",
  taskReason: "reason",
} as const;

export function wrapSystemReminder(text: string, { label }: { label?: string } = {}): string {
  const tag = SYSTEM_TAGS.systemReminder;
  // A quote right before ">" would end the opening tag early.
  const attribute = label === undefined ? "" : ` aria-label="${label.replaceAll('">', "'>")}"`;
  return `<${tag}${attribute}>${text}</${tag}>`;
}

export function stripTaggedBlocks(text: string, tag: string, replacement = ""): string {
  const block = new RegExp(`${openingTagPattern(tag).source}[\\s\\S]*?</${escapeRegExp(tag)}>`, "g");
  return text.replace(block, () => replacement);
}

/** Matches the tag with any attributes, but no tag whose name only begins with this one. */
export function openingTagPattern(tag: string): RegExp {
  return new RegExp(`<${escapeRegExp(tag)}(?![\\w-])[^>]*>`);
}

export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, "\\$&");
}
