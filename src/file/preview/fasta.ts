/*
 * Parses FASTA text into records and judges by their letters whether they are nucleotides or
 * protein. One pass over the lines gathers the pieces of a sequence, which are joined when the
 * next head line or the end of the text is reached. The kind is then told from a sample across the
 * records.
 */
import type { SlicedWork } from "./in-slices.ts";

export interface FastaRecord {
  id: string;
  description: string;
  sequence: string;
}

export interface Fasta {
  kind: "nucleotide" | "protein";
  records: FastaRecord[];
}

/** So many letters tell what all are. */
const SAMPLED_RESIDUES = 10_000;
const NUCLEOTIDE_SHARE = 0.9;
const LINES_PER_STEP = 1000;

export function* parseFasta(text: string): SlicedWork<Fasta> {
  const records: FastaRecord[] = [];
  let pieces: string[] = [];
  const close = () => {
    const record = records.at(-1);
    if (record) record.sequence = pieces.join("");
    pieces = [];
  };
  let lines = 0;
  for (let at = 0; at < text.length; ) {
    const end = text.indexOf("\n", at);
    const line = text.slice(at, end < 0 ? text.length : end).trim();
    at = end < 0 ? text.length : end + 1;
    if (++lines % LINES_PER_STEP === 0) yield;
    if (line.startsWith(">")) {
      close();
      // `>seq1 my gene` gives the id `seq1` and the description `my gene`; a lone `>` leaves both
      // empty.
      const [, id = "", description = ""] = /^(\S*)\s*(.*)$/.exec(line.slice(1).trim()) ?? [];
      records.push({ id, description, sequence: "" });
    } else if (!line.startsWith(";")) pieces.push(/\s/.test(line) ? line.replace(/\s+/g, "") : line);
    // What stands before the first record belongs to none.
    if (records.length === 0) pieces = [];
  }
  close();
  return { kind: kindOf(records), records };
}

function kindOf(records: FastaRecord[]): Fasta["kind"] {
  let sample = "";
  for (const { sequence } of records) {
    sample += sequence.slice(0, SAMPLED_RESIDUES - sample.length);
    if (sample.length === SAMPLED_RESIDUES) break;
  }
  // Bases are counted by what their removal takes away. Of 100 sampled letters, 92 bases make
  // nucleotides and 85 make protein, as does an empty sample.
  const bases = sample.length - sample.replace(/[ACGTUN-]/gi, "").length;
  return sample && bases >= sample.length * NUCLEOTIDE_SHARE ? "nucleotide" : "protein";
}
