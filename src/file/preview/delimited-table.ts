export interface Table {
  header: string[];
  rows: string[][];
}

const DELIMITERS = [",", "\t", ";", "|"];

/** A table's first record names its columns; all others get their width. */
export function parseDelimitedTable(text: string): Table {
  const body = text.replace(/^\uFEFF/, "");
  if (body.trim() === "") return { header: [], rows: [] };
  const records = parseDelimited(body, sniffDelimiter(body));
  if (records.length > 1 && records.at(-1)?.join("") === "" && records.at(-1)?.length === 1) records.pop();
  const width = records.reduce((widest, record) => Math.max(widest, record.length), 0);
  for (const record of records) while (record.length < width) record.push("");
  const [header = [], ...rows] = records;
  return { header, rows };
}

/** Whichever stands most often in the first record, outside of quotes. */
export function sniffDelimiter(text: string): string {
  const counts = new Map(DELIMITERS.map((delimiter) => [delimiter, 0]));
  let quoted = false;
  for (const letter of text) {
    if (letter === '"') quoted = !quoted;
    else if (quoted) continue;
    else if (letter === "\n" || letter === "\r") break;
    else if (counts.has(letter)) counts.set(letter, (counts.get(letter) ?? 0) + 1);
  }
  return DELIMITERS.reduce((best, each) => ((counts.get(each) ?? 0) > (counts.get(best) ?? 0) ? each : best));
}

function parseDelimited(text: string, delimiter: string): string[][] {
  const records: string[][] = [];
  let record: string[] = [];
  let field = "";
  let at = 0;
  const next = new RegExp(`["\\r\\n${delimiter === "|" ? "\\|" : delimiter}]`, "g");
  while (true) {
    next.lastIndex = at;
    const stop = next.exec(text)?.index ?? text.length;
    field += text.slice(at, stop);
    if (text[stop] === '"') {
      at = stop + 1;
      while (true) {
        const end = text.indexOf('"', at);
        field += text.slice(at, end < 0 ? text.length : end);
        at = end < 0 ? text.length : end + 1;
        if (text[at] !== '"' || end < 0) break;
        field += '"';
        at += 1;
      }
      continue;
    }
    record.push(field);
    field = "";
    if (text[stop] !== delimiter) {
      records.push(record);
      record = [];
      if (stop === text.length) return records;
    }
    at = stop + (text[stop] === "\r" && text[stop + 1] === "\n" ? 2 : 1);
  }
}
