/** The one line of a tool call: what it does, to what, and what came of it. */
import type { ReactNode } from "react";
import { classNames } from "#ui/class-names.ts";
import { usePresentation } from "./presentation.tsx";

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

/** Text that does something of its own inside a card that can be opened. */
export function ClickableText({ onClick, children }: { onClick?: () => void; children: ReactNode }) {
  if (!onClick) return children;
  return (
    <button
      type="button"
      className="pointer-events-auto underline-offset-3 hover:underline"
      onClick={onClick}
    >
      {children}
    </button>
  );
}

/** Which command it is, as long as the card doesn't show it in full. */
export function CommandHint({ command }: { command: string }) {
  return <span className="font-mono text-xs group-data-open/step:hidden">{command}</span>;
}

export function FileLink({
  path,
  name,
  toolCallId,
  failed = false,
}: {
  path: string;
  name: string;
  toolCallId?: string;
  failed?: boolean;
}) {
  const { openFile, canOpenFile } = usePresentation();
  const opens = openFile && path && canOpenFile?.(path) !== false;
  return (
    <span className={classNames(failed && "text-destructive")} title={path}>
      <ClickableText
        onClick={opens ? () => openFile(path, toolCallId ? { toolCallId } : undefined) : undefined}
      >
        {name}
      </ClickableText>
    </span>
  );
}
