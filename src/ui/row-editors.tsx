/*
 * Edits lists of rows whose data the caller owns. Both editors hand their rows to the private
 * `Rows`, which draws the fields with their remove buttons and the add button, and a function
 * child decides which fields a row has. Each edit goes back as a complete new array, and the
 * screen changes once the caller passes that array in again. Two helpers turn a record into rows
 * and back.
 */
import { Minus, Plus } from "lucide-react";
import { type ReactNode, useEffect, useRef } from "react";
import { Button } from "./button.tsx";
import { IconButton } from "./icon-button.tsx";
import { TextInput } from "./text-input.tsx";

interface RowLabels {
  addLabel: string;
  removeLabel: string;
}

/** A list of texts, one field each, for example the arguments of a command */
export function StringListEditor({
  values,
  onValuesChange,
  placeholder,
  "aria-label": ariaLabel,
  ...labels
}: RowLabels & {
  values: readonly string[];
  /**
   * Gets the whole list after each key press, addition or removal. Empty texts are passed on as
   * they are.
   */
  onValuesChange: (values: string[]) => void;
  placeholder?: string;
  "aria-label"?: string;
}) {
  return (
    <Rows rows={values} emptyRow="" onRowsChange={onValuesChange} label={ariaLabel} {...labels}>
      {(value, change) => (
        <TextInput
          className="font-mono text-xs"
          aria-label={ariaLabel}
          placeholder={placeholder}
          value={value}
          onValueChange={change}
        />
      )}
    </Rows>
  );
}

export interface KeyValueRow {
  key: string;
  value: string;
}

/** Names with their values, for example environment variables (`=`) or headers (`:`) */
export function KeyValueRowsEditor({
  rows,
  onRowsChange,
  separator,
  keyPlaceholder,
  valuePlaceholder,
  "aria-label": ariaLabel,
  ...labels
}: RowLabels & {
  rows: readonly KeyValueRow[];
  onRowsChange: (rows: KeyValueRow[]) => void;
  /**
   * Drawn between the two fields only; it never becomes part of the key or the value.
   */
  separator?: string;
  keyPlaceholder?: string;
  valuePlaceholder?: string;
  "aria-label"?: string;
}) {
  return (
    <Rows
      rows={rows}
      emptyRow={{ key: "", value: "" }}
      onRowsChange={onRowsChange}
      label={ariaLabel}
      {...labels}
    >
      {(row, change) => (
        <>
          <TextInput
            className="w-2/5 font-mono text-xs"
            aria-label={keyPlaceholder}
            placeholder={keyPlaceholder}
            value={row.key}
            onValueChange={(key) => change({ ...row, key })}
          />
          {separator && <span className="text-muted-foreground">{separator}</span>}
          <TextInput
            className="flex-1 font-mono text-xs"
            aria-label={valuePlaceholder}
            placeholder={valuePlaceholder}
            value={row.value}
            onValueChange={(value) => change({ ...row, value })}
          />
        </>
      )}
    </Rows>
  );
}

/** A stored record as rows, in its order */
export function recordToRows(record: Readonly<Record<string, string>> | undefined): KeyValueRow[] {
  // JavaScript lists integer-like names first, in ascending order: a record written as `b`, then
  // `2`, gives the row `2` first.
  return Object.entries(record ?? {}).map(([key, value]) => ({ key, value }));
}

/** Back to a record: trimmed, without unnamed rows; of two rows with the same name the later one holds */
export function rowsToRecord(rows: readonly KeyValueRow[]): Record<string, string> {
  // Trimming comes before the filter, so a name of spaces alone is dropped too. The rows " A
  // "/"1", ""/"x" and "A"/" 2 " give { A: "2" }. An empty value stays if its row has a name.
  return Object.fromEntries(
    rows.map(({ key, value }) => [key.trim(), value.trim()] as const).filter(([key]) => key !== ""),
  );
}

/**
 * Knows nothing of what a row contains. It builds the changed arrays by copying, so the caller's
 * `rows` are never mutated.
 */
function Rows<Row>({
  rows,
  emptyRow,
  onRowsChange,
  label,
  addLabel,
  removeLabel,
  children,
}: RowLabels & {
  rows: readonly Row[];
  /**
   * The same object is appended every time, so an editor must replace a row, as `{ ...row, key }`
   * does, and not write into it.
   */
  emptyRow: Row;
  onRowsChange: (rows: Row[]) => void;
  label?: string;
  /**
   * `change` puts the given row in the place of the one being drawn.
   */
  children: (row: Row, change: (row: Row) => void) => ReactNode;
}) {
  const list = useRef<HTMLFieldSetElement>(null);
  // Set by the add button and read by the effect after the next render. As a ref it causes no
  // render of its own.
  const added = useRef(false);

  // A new row is there to be typed into.
  useEffect(() => {
    // The effect also runs on mount, after a removal and when the caller loads other rows; none of
    // these may take the focus.
    if (!added.current) return;
    added.current = false;
    // Finds the first input of the last row, which is the name field in a key and value row.
    list.current?.querySelector<HTMLInputElement>(`[data-row="${rows.length - 1}"] input`)?.focus();
  }, [rows.length]);

  return (
    <fieldset ref={list} aria-label={label} className="flex min-w-0 flex-col gap-2">
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: rows have no identity beyond their place, and hold no state
        <div key={index} data-row={index} className="flex items-center gap-2">
          {children(row, (changed) => onRowsChange(rows.with(index, changed)))}
          <IconButton
            icon={Minus}
            iconSize={14}
            label={removeLabel}
            onClick={() => onRowsChange(rows.toSpliced(index, 1))}
          />
        </div>
      ))}
      <Button
        variant="ghost"
        size="sm"
        icon={Plus}
        className="-ml-2 w-fit"
        onClick={() => {
          // Must be set before the caller is told, since the effect looks at it once the longer
          // list has rendered.
          added.current = true;
          onRowsChange([...rows, emptyRow]);
        }}
      >
        {addLabel}
      </Button>
    </fieldset>
  );
}
