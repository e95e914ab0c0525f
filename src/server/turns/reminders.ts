/** What an agent is told beside the user's words. */

const SUMMARY_LENGTH = 20_000;

export function timeReminder(now: Date, timeZone: string | undefined): string {
  const zone = isTimeZone(timeZone) ? timeZone : Intl.DateTimeFormat().resolvedOptions().timeZone;
  const time = new Intl.DateTimeFormat("en", {
    dateStyle: "full",
    timeStyle: "short",
    timeZone: zone,
  }).format(now);
  return `It is ${time}. The user's time zone is ${zone}.`;
}

function isTimeZone(name: string | undefined): name is string {
  if (!name) return false;
  try {
    Intl.DateTimeFormat("en", { timeZone: name });
    return true;
  } catch {
    return false;
  }
}

/** For an agent that has lost its memory of the conversation. The texts come newest first, and the newest win. */
export function conversationSummary(texts: { type: string; text: string }[]): string | undefined {
  const lines: string[] = [];
  let left = SUMMARY_LENGTH;
  for (const { type, text } of texts) {
    if (left <= 0) break;
    const shown = text.length > left ? `${text.slice(0, left)}…` : text;
    lines.unshift(`${type === "user" ? "User" : "You"}: ${shown}`);
    left -= shown.length;
  }
  if (lines.length === 0) return undefined;
  return `This conversation began in an earlier session that is no longer available. This is what was said last:\n\n${lines.join("\n\n")}`;
}
