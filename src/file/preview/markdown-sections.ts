/** Few enough letters to be drawn at once, and enough that no list or table is torn apart for nothing. */
const SECTION_LETTERS = 2000;

/** Cuts a long text at blank lines between its blocks, so that each piece means the same by itself. */
export function markdownSections(text: string): string[] {
  const sections: string[] = [];
  /** Addresses of links that name them by a word; any section may. */
  const definitions: string[] = [];
  let section = "";
  let fence = "";
  let isBetweenBlocks = false;
  for (const line of text.split("\n")) {
    if (section.length > SECTION_LETTERS && isBetweenBlocks && !fence && /^\S/.test(line)) {
      sections.push(section);
      section = "";
    }
    section += `${line}\n`;
    isBetweenBlocks = line.trim() === "";
    const [, marks = "", rest = ""] = /^ {0,3}(`{3,}|~{3,})(.*)$/.exec(line) ?? [];
    if (!fence) fence = marks;
    else if (marks.startsWith(fence) && rest.trim() === "") fence = "";
    if (!fence && /^ {0,3}\[[^^\]][^\]]*\]:\s*\S/.test(line)) definitions.push(line);
  }
  sections.push(section);
  return definitions.length === 0 ? sections : sections.map((each) => `${each}\n\n${definitions.join("\n")}`);
}
