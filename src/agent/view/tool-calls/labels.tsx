/** What stands in the one line of a tool call. */
import type { ReactNode } from "react";
import { classNames } from "#ui/class-names.ts";
import { usePresentation } from "./presentation.tsx";

export { ToolCallLabel, VerbLabel } from "#plugin-ui/tool-call-label.tsx";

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
