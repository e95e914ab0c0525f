/*
 * Shows a delimited text as a grid by giving `TextPreview` a `draw` that parses it. `TextPreview`
 * loads the text, runs the generator in slices and shows the source lines whenever it returns
 * null.
 */
import { useTranslation } from "react-i18next";
import { pathName } from "#rich-text/path-name.ts";
import { Disclosure, DisclosurePanel, DisclosureTrigger } from "#ui/disclosure.tsx";
import { fileExtension } from "../file-kinds.ts";
import { BIO_TABLE_FORMATS, parseDelimitedTable } from "./delimited-table.ts";
import type { PreviewProps } from "./preview-props.ts";
import { TableGrid } from "./table-grid.tsx";
import { type DrawText, TextPreview } from "./text-preview.tsx";

export function TablePreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawTable} />;
}

/**
 * Stands outside the component to stay the same function at every render; `TextPreview` makes its
 * work anew whenever `draw` changes.
 */
const drawTable: DrawText = function* (text, { path, growing }) {
  if (growing) return null;
  // `yield*` passes the parser's pauses on to whoever runs the slices, and gives the table at the
  // end.
  const table = yield* parseDelimitedTable(text, BIO_TABLE_FORMATS[fileExtension(path).toLowerCase()]);
  // A header with a single name leaves the source lines without a toggle; two names are enough for
  // a grid.
  if (table.header.length < 2) return null;
  return (
    <>
      {table.preamble.length > 0 && <Preamble lines={table.preamble} />}
      <TableGrid table={table} label={pathName(path)} />
    </>
  );
};

function Preamble({ lines }: { lines: string[] }) {
  const { t } = useTranslation("file");
  return (
    <Disclosure className="shrink-0 border-b bg-muted">
      <DisclosureTrigger chevron className="px-3 py-1.5 text-muted-foreground text-xs">
        {t("preamble", { count: lines.length })}
      </DisclosureTrigger>
      <DisclosurePanel className="max-h-40 overflow-auto whitespace-pre px-3 pb-2 font-mono text-xs">
        {lines.join("\n")}
      </DisclosurePanel>
    </Disclosure>
  );
}
