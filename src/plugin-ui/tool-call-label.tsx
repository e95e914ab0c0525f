/** The one line of a tool call: what it does, to what, and what came of it. */
import type { ReactNode } from "react";

export function VerbLabel({ children }: { children: ReactNode }) {
  return <span className="shrink-0 font-medium text-foreground">{children}</span>;
}

export function ToolCallLabel({
  verb,
  name,
  detail,
  result,
}: {
  verb: ReactNode;
  name?: ReactNode;
  detail?: ReactNode;
  /** Stands at the end of the line. */
  result?: ReactNode;
}) {
  return (
    <span className="flex min-w-0 flex-1 items-center gap-2">
      <VerbLabel>{verb}</VerbLabel>
      {name && <span className="min-w-0 truncate font-medium text-foreground">{name}</span>}
      {detail && <span className="min-w-0 truncate">{detail}</span>}
      {result && <span className="ml-auto shrink-0 pl-2 text-xs tabular-nums">{result}</span>}
    </span>
  );
}
