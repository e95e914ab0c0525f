/** A card may hold 30 KB, and a Chinese character takes three bytes. */
const CARD_TEXT_LENGTH = 8000;

interface Fence {
  mark: string;
  /** The line that opens the block again in the next piece. Agents may write any length there. */
  line: string;
}

/**
 * Cuts a text into what cards can hold, at ends of lines where there are some. A code block that is cut goes on in the
 * next piece. Text that is added at the end changes only the last piece.
 */
export function piecesOfMarkdown(text: string, limit = CARD_TEXT_LENGTH): string[] {
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > limit) {
    const lineEnd = rest.lastIndexOf("\n", limit);
    // Each piece must take a good part of the text along, or there would be no end of them.
    const isLineEnd = lineEnd > limit / 2;
    const end = isLineEnd ? lineEnd : wholeCharacters(rest, limit);
    const piece = rest.slice(0, end);
    const fence = openFence(piece);
    pieces.push(fence ? `${piece}\n${fence.mark}` : piece);
    rest = rest.slice(isLineEnd ? end + 1 : end);
    if (!fence) continue;
    const [next = ""] = rest.split("\n", 1);
    // Where the block ends anyway, the next piece would begin with an empty one.
    rest = next.trim() === fence.mark ? rest.slice(next.length + 1) : `${fence.line}\n${rest}`;
  }
  return rest || pieces.length === 0 ? [...pieces, rest] : pieces;
}

function openFence(text: string): Fence | undefined {
  let open: Fence | undefined;
  for (const [, mark = "", info = ""] of text.matchAll(/^ {0,3}(`{3,9}|~{3,9})(.*)$/gm)) {
    if (!open) open = { mark, line: mark + info.slice(0, 20) };
    else if (mark.startsWith(open.mark) && !info.trim()) open = undefined;
  }
  return open;
}

/** Half of an emoji is none. */
function wholeCharacters(text: string, end: number): number {
  return (text.codePointAt(end - 1) ?? 0) > 0xffff ? end - 1 : end;
}

/** The platform would call everybody in the group when an agent writes its tag for that. */
export const withoutCalls = (text: string) => text.replace(/<(?=\/?at\b)/gi, "&#60;");
