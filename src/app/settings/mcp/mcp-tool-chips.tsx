/*
 * Lays tools out as one row of buttons that scrolls sideways, with the details of each tool in a
 * tooltip, or shows the caller's text when there are none.
 */
import { Wrench } from "lucide-react";
import type { McpTool } from "#service-api/mcp.ts";
import { Badge } from "#ui/badge.tsx";
import { Icon } from "#ui/icon.tsx";
import { Tooltip } from "#ui/tooltip.tsx";

/** What a server's tools are called; the pointer or the focus on one tells what it does and takes. */
export function McpToolChips({
  tools,
  emptyText,
  countLabel,
}: {
  /**
   * Names serve as React keys, so they must be unique within one list.
   */
  tools: McpTool[];
  emptyText: string;
  countLabel?: string;
}) {
  // An empty list also drops the count label.
  if (tools.length === 0) return <p className="text-muted-foreground text-xs">{emptyText}</p>;
  return (
    <div className="flex items-center gap-2 overflow-x-auto py-1 text-xs">
      {countLabel && <Badge>{countLabel}</Badge>}
      <ul className="flex items-center divide-x">
        {tools.map((tool) => (
          <li key={tool.name} className="px-2 first:pl-0">
            <Tooltip content={<ToolDetails {...tool} />} side="bottom">
              <button
                type="button"
                className="flex cursor-default items-center gap-1 whitespace-nowrap rounded-xs text-muted-foreground hover:text-foreground"
              >
                <Icon of={Wrench} size={12} />
                {tool.name}
              </button>
            </Tooltip>
          </li>
        ))}
      </ul>
    </div>
  );
}

/**
 * The name stands in when description is null or undefined, but not when it is an empty string. A
 * schema is printed with an indent of two; only undefined leaves the block out.
 */
function ToolDetails({ name, description, inputSchema }: McpTool) {
  return (
    <>
      <p className="whitespace-pre-line">{description ?? name}</p>
      {inputSchema !== undefined && (
        <pre className="mt-1 whitespace-pre-wrap font-mono text-2xs">
          {JSON.stringify(inputSchema, null, 2)}
        </pre>
      )}
    </>
  );
}
