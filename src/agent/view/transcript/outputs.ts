/*
 * Gathers what the tool calls of a conversation have made into one list without duplicates.
 * `outputsOf` reads a single call, once for each message object, and turns edits, plug-in sources
 * and artifacts into items; `deriveOutputs` merges these by path or address.
 */
import { resolveArtifactUri } from "#plugin-ui/look-ups.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { pathName } from "#rich-text/path-name.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { extractArtifacts, pathOfFileAddress } from "#transcript/tool-calls/artifacts.ts";
import { pickPath } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { oncePerCall } from "./once-per-call.ts";

export type OutputItem =
  | { kind: "file"; path: string; name: string }
  | { kind: "pluginUri"; uri: string; name: string; description?: string };

/** What the agent has made, by its edits, by a plug-in's tools and by what it hands to the user; the latest last. */
export function deriveOutputs(messages: readonly ConversationMessage[]): OutputItem[] {
  const outputs = new Map<string, OutputItem>();
  for (const message of messages) {
    for (const item of message.type === "tool_call" ? outputsOf(message) : []) {
      const key = item.kind === "file" ? item.path : item.uri;
      // A map keeps the old place of a key that is set again, so it is deleted first: a, b, a ends
      // as b, a.
      outputs.delete(key);
      outputs.set(key, item);
    }
  }
  return [...outputs.values()];
}

const outputsOf = oncePerCall(({ raw }): OutputItem[] => {
  const { kind, status, title, toolName, rawInput, locations, content } = toToolCallView(raw);
  const call = { name: toolName ?? title ?? "", title, kind, status, rawInput };
  const paths = pluginUiRegistry.list("outputSource").map((source) => source.fileFromToolCall(call));
  // An edit counts while it still runs, just not once it has failed; its path goes before those of
  // the plug-ins.
  if (kind === "edit" && status !== "failed") paths.unshift(pickPath(rawInput, locations));
  const outputs = paths.flatMap((path) => (path ? [fileOutput(path)] : []));
  // Artifacts count only once the call has completed.
  if (status !== "completed") return outputs;
  for (const { uri, name, description } of extractArtifacts(content)) {
    // A file address becomes a plain file, so it shares its key with an edit of the same path.
    const path = pathOfFileAddress(uri);
    if (path) outputs.push(fileOutput(path));
    else if (resolveArtifactUri(uri)) outputs.push({ kind: "pluginUri", uri, name, description });
  }
  return outputs;
});

function fileOutput(path: string): OutputItem {
  return { kind: "file", path, name: pathName(path) };
}
