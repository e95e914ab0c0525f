import { resolveArtifactUri } from "#plugin-ui/look-ups.ts";
import { pluginUiRegistry } from "#plugin-ui/registry.ts";
import { pathName } from "#rich-text/path-name.ts";
import type { ConversationMessage } from "#service-api/messages.ts";
import { extractArtifacts, pathOfFileAddress } from "#transcript/tool-calls/artifacts.ts";
import { pickPath } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";

export type OutputItem =
  | { kind: "file"; path: string; name: string }
  | { kind: "pluginUri"; uri: string; name: string; description?: string };

/** What the agent has made, by its edits, by a plug-in's tools and by what it hands to the user; the latest last. */
export function deriveOutputs(messages: readonly ConversationMessage[]): OutputItem[] {
  const outputs = new Map<string, OutputItem>();
  const put = (key: string, item: OutputItem) => {
    outputs.delete(key);
    outputs.set(key, item);
  };
  const putFile = (path?: string) => path && put(path, { kind: "file", path, name: pathName(path) });

  for (const message of messages) {
    if (message.type !== "tool_call") continue;
    const { kind, status, title, toolName, rawInput, locations, content } = toToolCallView(message.raw);
    if (kind === "edit" && status !== "failed") putFile(pickPath(rawInput, locations));
    const call = { name: toolName ?? title ?? "", title, kind, status, rawInput };
    for (const source of pluginUiRegistry.list("outputSource")) putFile(source.fileFromToolCall(call));
    if (status !== "completed") continue;
    for (const { uri, name, description } of extractArtifacts(content)) {
      const path = pathOfFileAddress(uri);
      if (path) putFile(path);
      else if (resolveArtifactUri(uri)) put(uri, { kind: "pluginUri", uri, name, description });
    }
  }
  return [...outputs.values()];
}
