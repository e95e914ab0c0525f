import type { PermissionMessage } from "#service-api/messages.ts";
import { toolNameInWords } from "../agent-tools.ts";
import {
  ADDRESS_KEYS,
  diffsOf,
  firstLineOf,
  isCommandLine,
  pickCommand,
  pickPath,
  pickString,
  readInputs,
  type ToolCallDiff,
  type ToolCallView,
  type ToolInput,
} from "./readers.ts";

/** What an agent wants to do, as far as its request tells. */
export interface AskedFor {
  toolKind: string;
  /** In words. */
  title?: string;
  /** Word for word: the command, the address. */
  detail?: string;
  /** Of a tool that nobody knows. */
  inputs?: ToolInput[];
  diffs: (ToolCallDiff & { firstLine: number | null })[];
}

/** Whoever allows something must see it, so what will really happen comes before what the agent calls it. */
export function readAskedFor(
  request: Pick<PermissionMessage, "toolKind" | "title" | "rawInput" | "locations" | "content">,
): AskedFor {
  const { toolKind = "other", title, rawInput } = request;
  const locations = request.locations as ToolCallView["locations"];
  const diffs = diffsOf(request.content as ToolCallView["content"]).map((diff) => ({
    ...diff,
    firstLine: firstLineOf(diff, { rawInput, locations }),
  }));
  const command = pickCommand(rawInput);
  if (command && (toolKind === "execute" || isCommandLine(rawInput))) {
    // The title is mostly the command itself, or the name of the tool.
    const purpose = pickString(rawInput, ["description", "reason"]);
    return { toolKind: "execute", title: purpose, detail: command, diffs };
  }
  const path = pickPath(rawInput, locations) ?? diffs[0]?.path;
  if (path && diffs.length > 0) return { toolKind, title: path, diffs };
  const place = path ?? pickString(rawInput, ADDRESS_KEYS) ?? command;
  const isPlain = toolKind !== "other" && place !== undefined;
  if (isPlain) return { toolKind, detail: place, diffs };
  // What a tool that nobody knows does with the rest may cost more than what looks familiar.
  const isAll = place !== undefined && Object.keys(Object(rawInput)).length <= 1;
  const told = isAll ? { detail: place } : { inputs: readInputs(rawInput) };
  return { toolKind, title: title && toolNameInWords(title), ...told, diffs };
}
