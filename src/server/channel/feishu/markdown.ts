/** A card may hold 30 KB, and a Chinese character takes three bytes. */
const CARD_TEXT_LENGTH = 8000;

/**
 * Cuts a text into what cards can hold, at ends of lines. A code block that is cut goes on in the next piece. Text that
 * is added at the end changes only the last piece.
 */
export function piecesOfMarkdown(text: string, limit = CARD_TEXT_LENGTH): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > limit) {
    const lineEnd = rest.lastIndexOf("\n", limit);
    const end = lineEnd > 0 ? lineEnd : wholeCharacters(rest, limit);
    const piece = rest.slice(0, end);
    const fence = openFence(piece);
    pieces.push(fence ? `${piece}\n${fence.mark}` : piece);
    rest = (fence ? `${fence.line}\n` : "") + rest.slice(lineEnd > 0 ? end + 1 : end);
  }
  return [...pieces, rest];
}

function openFence(text: string): { line: string; mark: string } | undefined {
  let open: { line: string; mark: string } | undefined;
  for (const [line, mark = "", info] of text.matchAll(/^ {0,3}(`{3,}|~{3,})(.*)$/gm)) {
    if (!open) open = { line, mark };
    else if (mark.startsWith(open.mark) && !info?.trim()) open = undefined;
  }
  return open;
}

/** Half of an emoji is none. */
function wholeCharacters(text: string, end: number): number {
  return text.codePointAt(end - 1) === text.charCodeAt(end - 1) ? end : end - 1;
}

/** The platform would call everybody in the group when an agent writes its tag for that. */
export const withoutCalls = (text: string) => text.replace(/<(?=\/?at\b)/gi, "&#60;");
