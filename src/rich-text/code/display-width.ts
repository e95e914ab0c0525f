const TAB_WIDTH = 4;

/** Code points that take two columns; both ends belong to their range. */
const CJK_WIDE_RANGES: readonly (readonly [number, number])[] = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe6f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1f300, 0x1f9ff],
  [0x1fa70, 0x1faff],
  [0x20000, 0x3fffd],
];

/** Most lines of most code; looking at each of their letters would take long. */
const PLAIN = /^[ -~]*$/;

/** The columns that `text` adds to a line that already has `startColumn` of them. */
export function displayWidth(text: string, startColumn = 0): number {
  if (PLAIN.test(text)) return text.length;
  let column = startColumn;
  for (const character of text) {
    const point = character.codePointAt(0) ?? 0;
    if (character === "\t") column += TAB_WIDTH - (column % TAB_WIDTH);
    else column += isWide(point) ? 2 : 1;
  }
  return column - startColumn;
}

function isWide(point: number): boolean {
  return point >= 0x1100 && CJK_WIDE_RANGES.some(([first, last]) => point >= first && point <= last);
}
