import { VantrelError } from "./errors.ts";

/**
 * Ids come from agents: unescaped, one with a slash would reach another resource, with DELETE as well. Address parsers
 * resolve "." and ".." even where they are escaped.
 */
export function pathSegment(name: string, value: unknown): string {
  const id = String(value ?? "");
  if (!["", ".", ".."].includes(id.trim())) return encodeURIComponent(id);
  throw new VantrelError("CONFIGURATION_ERROR", `${name} 不是有效的 ID`, { details: { field: name, value } });
}
