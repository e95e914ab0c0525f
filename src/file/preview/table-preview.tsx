import type { ReactNode } from "react";
import { pathName } from "#rich-text/path-name.ts";
import { parseDelimitedTable } from "./delimited-table.ts";
import type { PreviewProps } from "./preview-props.ts";
import { TableGrid } from "./table-grid.tsx";
import { TextPreview } from "./text-preview.tsx";

const MAX_TABLE_LETTERS = 50_000_000;

export function TablePreview(props: PreviewProps) {
  return <TextPreview {...props} draw={drawTable} />;
}

function drawTable(text: string, { path, growing }: { path: string; growing: boolean }): ReactNode {
  if (growing || text.length > MAX_TABLE_LETTERS) return null;
  const table = parseDelimitedTable(text);
  return table.header.length < 2 ? null : <TableGrid table={table} label={pathName(path)} />;
}
