/*
 * Draws FASTA text as rows of coloured residues in a virtual list. The parsed records are
 * flattened by `rowsOf` into head rows and sequence rows, and `Sequences` draws those near the
 * screen. A row holds its record and an offset rather than letters, which are sliced out when it
 * is drawn. Parsing and flattening both pause on the way, so that a large file doesn't block the
 * page. For a growing text, or one without records, the drawing function gives null.
 */
import { useTranslation } from "react-i18next";
import { VirtualRows } from "#ui/virtual-rows.tsx";
import { type Fasta, type FastaRecord, parseFasta } from "./fasta.ts";
import type { SlicedWork } from "./in-slices.ts";
import type { PreviewProps } from "./preview-props.ts";
import { type DrawText, TextPreview } from "./text-preview.tsx";

/**
 * A multiple of the group size, because groups are counted from the start of each row: 60 residues
 * make six whole groups. With another number, the last group of a row would be cut short.
 */
const RESIDUES_PER_ROW = 60;
const RESIDUES_PER_GROUP = 10;
/**
 * The list is told that its heights are exact, so this must match the `h-5` of a sequence row,
 * which is 20 pixels at the usual root font size.
 */
const ROW_HEIGHT_PX = 20;
/** Above each record but the first. */
const GAP_PX = 12;
const ROW_WIDTH_PX = 540;
const ROWS_PER_STEP = 10_000;

/** By the letters that each holds. What is in none is muted. */
const COLOURS: Record<Fasta["kind"], Record<string, string>> = {
  nucleotide: { A: "text-success", C: "text-info", G: "text-warning", TU: "text-destructive" },
  protein: {
    AVLIMFW: "text-warning",
    STNQY: "text-success",
    DE: "text-destructive",
    KRH: "text-info",
    GPC: "text-high",
  },
};

export function FastaPreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawFasta} />;
}

/**
 * `yield*` hands on the pauses of both generators and takes their results, so that parsing and
 * flattening run as one piece of sliced work.
 */
const drawFasta: DrawText = function* (text, { growing }) {
  if (growing) return null;
  const fasta = yield* parseFasta(text);
  return fasta.records.length === 0 ? null : <Sequences fasta={fasta} rows={yield* rowsOf(fasta.records)} />;
};

interface Row {
  record: FastaRecord;
  /** Where its residues begin; absent for the record's head. */
  from?: number;
}

/**
 * Gives each record a head row and then a row for every 60 residues begun: a sequence of 130 makes
 * four rows, the head and those from 0, 60 and 120.
 */
function* rowsOf(records: FastaRecord[]): SlicedWork<Row[]> {
  const rows: Row[] = [];
  for (const record of records) {
    rows.push({ record });
    // One without a sequence shows an empty row.
    let from = 0;
    do {
      rows.push({ record, from });
      from += RESIDUES_PER_ROW;
      // Tested inside the inner loop, since one long sequence alone can make most of the rows.
      if (rows.length % ROWS_PER_STEP === 0) yield;
    } while (from < record.sequence.length);
  }
  return rows;
}

function Sequences({ fasta: { kind, records }, rows }: { fasta: Fasta; rows: Row[] }) {
  const { t, i18n } = useTranslation("file");
  const unit = t(kind === "nucleotide" ? "fasta.bp" : "fasta.aa");
  const format = new Intl.NumberFormat(document.documentElement.lang || i18n.language).format;
  // Letters of all records together, gap signs included, since the parser keeps them in the
  // sequence.
  const total = records.reduce((sum, { sequence }) => sum + sequence.length, 0);
  return (
    <>
      <p className="shrink-0 border-b px-3 py-1.5 text-muted-foreground text-xs">
        {t("fasta.records", { count: records.length })} · {format(total)} {unit}
      </p>
      <VirtualRows
        rows={rows}
        rowKey={(_, index) => index}
        rowHeight={({ from }, index) => ROW_HEIGHT_PX + (from === undefined && index > 0 ? GAP_PX : 0)}
        rowWidth={ROW_WIDTH_PX}
        exactHeight
        overscan={20}
        className="flex-1 bg-code font-mono text-xs leading-5"
      >
        {({ record, from }, index) =>
          from === undefined ? (
            <div className="flex items-end" style={{ height: ROW_HEIGHT_PX + (index > 0 ? GAP_PX : 0) }}>
              <div className="sticky left-0 flex w-60 gap-2 pl-3">
                <span className="max-w-[20ch] shrink-0 truncate font-medium" title={record.id}>
                  {record.id}
                </span>
                <span className="min-w-0 truncate text-muted-foreground" title={record.description}>
                  {record.description}
                </span>
                <span className="ml-auto shrink-0 text-muted-foreground">
                  {format(record.sequence.length)} {unit}
                </span>
              </div>
            </div>
          ) : (
            <div className="flex h-5">
              <span className="sticky left-0 w-16 shrink-0 select-none bg-code pr-3 text-right text-muted-foreground">
                {record.sequence && format(from + 1)}
              </span>
              <SequenceTextSpans
                residues={record.sequence.slice(from, from + RESIDUES_PER_ROW)}
                kind={kind}
              />
            </div>
          )
        }
      </VirtualRows>
    </>
  );
}

/** Neighbours of one colour share an element. Groups of ten stand apart without a letter between them to be copied. */
function SequenceTextSpans({ residues, kind }: { residues: string; kind: Fasta["kind"] }) {
  // A few spans in place of one element per letter keep the drawn rows light.
  const spans: { text: string; colour: string; gap: boolean }[] = [];
  for (const [index, residue] of [...residues].entries()) {
    const colour = colourOf(residue, kind);
    // Within a full row, gaps come before the indexes 10, 20, 30, 40 and 50. Index 0 has none, so
    // rows stay flush on the left.
    const gap = index > 0 && index % RESIDUES_PER_GROUP === 0;
    const last = spans.at(-1);
    // A gap starts a new span even where the colour goes on, because the margin stands at a span's
    // left edge. Twelve times A becomes a span of ten and, set apart, one of two.
    if (last && last.colour === colour && !gap) last.text += residue;
    else spans.push({ text: residue, colour, gap });
  }
  return (
    <span className="whitespace-pre">
      {spans.map(({ text, colour, gap }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: residues have no identity beyond their place
        <span key={index} className={gap ? `${colour} ml-[0.6ch]` : colour}>
          {text}
        </span>
      ))}
    </span>
  );
}

/**
 * Case doesn't matter: `u` is looked up as U and found in the key `TU`, while N is in no
 * nucleotide key and stays muted. A letter put into two keys would take the colour of the first.
 */
function colourOf(residue: string, kind: Fasta["kind"]): string {
  const letter = residue.toUpperCase();
  const group = Object.entries(COLOURS[kind]).find(([letters]) => letters.includes(letter));
  return group?.[1] ?? "text-muted-foreground";
}
