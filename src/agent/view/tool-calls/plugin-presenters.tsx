import { type ComponentType, Suspense } from "react";
import { useTranslation } from "react-i18next";
import type {
  McpServerPresenter,
  McpToolPresenter,
  ToolPresenter as PluginToolPresenter,
} from "#plugin-ui/plugin-ui.ts";
import { type PluginUiRegistry, pluginUiRegistry } from "#plugin-ui/registry.ts";
import type { ToolCallMessage } from "#service-api/messages.ts";
import { MCP_TOOL_NAMING } from "#transcript/agent-tools.ts";
import { pickString, type ToolCallView } from "#transcript/tool-calls/readers.ts";
import { toToolCallView } from "#transcript/tool-calls/tool-call-view.ts";
import { kindPresenter } from "./kind-presenters.tsx";
import { ToolCallLabel } from "./labels.tsx";
import type { ToolPresenter } from "./presenters.tsx";

/** Who draws a call of a plug-in's tool. */
export function pluginPresenter(view: ToolCallView): ToolPresenter | undefined {
  const entry = findEntry(view);
  if (entry) return fromPlugin({ ...entry, Label: PluginLabel, ownsCard: true });
  const server = findServer(view);
  if (!server) return undefined;
  const { Icon, Label, Body, ...rest } = server;
  const ofKind = kindPresenter(view.kind);
  return Body
    ? fromPlugin({ ...rest, Icon, Body, Label: Label ?? ofKind.Label })
    : { ...ofKind, ...rest, Icon, Label: Label ?? ofKind.Label };
}

/** Whether the call shows something that stands in the conversation like an answer. */
export function isVisualToolCall({ raw }: ToolCallMessage): boolean {
  // Asked of every call whenever its turn is drawn, and hardly any plug-in has such a thing.
  if (!pluginUiRegistry.list("mcpToolPresenter").some(({ visual }) => visual)) return false;
  const view = toToolCallView(raw);
  return findEntry(view)?.visual?.(view) ?? false;
}

export function fromPlugin({ Body, collapsible = true, ...presenter }: PluginToolPresenter): ToolPresenter {
  return { ...presenter, ...(collapsible && { body: (view) => <PluginBody Body={Body} view={view} /> }) };
}

function PluginBody({ Body, view }: { Body: ComponentType<{ view: ToolCallView }>; view: ToolCallView }) {
  return (
    <Suspense>
      <Body view={view} />
    </Suspense>
  );
}

function PluginLabel({ view }: { view: ToolCallView }) {
  const { t } = useTranslation("harness-presentation");
  const entry = findEntry(view);
  if (entry?.Label) return <entry.Label view={view} entry={entry} />;
  return <ToolCallLabel verb={entry && t(view.streaming ? entry.labelKey : entry.doneLabelKey)} />;
}

/** Agents name the same tool differently, and some not at all. */
function findEntry(view: ToolCallView): McpToolPresenter | undefined {
  const byName = entriesOf(pluginUiRegistry);
  if (view.toolName) return byName.get(`toolName ${view.toolName}`);
  const sniffed = ({ sniffFields = [] }: McpToolPresenter) =>
    sniffFields.length > 0 && sniffFields.every((field) => pickString(view.rawInput, [field]));
  return byName.get(`title ${view.title}`) ?? pluginUiRegistry.list("mcpToolPresenter").find(sniffed);
}

/** A tool of a server whose plug-in draws them all alike. */
function findServer({ toolName, title = "" }: ToolCallView): McpServerPresenter | undefined {
  const name = toolName ?? title;
  const channel = toolName ? "toolName" : "title";
  const rules = MCP_TOOL_NAMING.filter((rule) => rule.channel === channel);
  return pluginUiRegistry
    .list("mcpServerPresenter")
    .find(({ server }) => rules.some((rule) => name.startsWith(rule.serverPrefix(server))));
}

/** Every call of a transcript is looked up at each draw, so the names are put together once. */
const known = new WeakMap<PluginUiRegistry, Map<string, McpToolPresenter>>();

function entriesOf(registry: PluginUiRegistry): Map<string, McpToolPresenter> {
  const present = known.get(registry);
  if (present) return present;
  const names = registry
    .list("mcpToolPresenter")
    .flatMap((entry) =>
      MCP_TOOL_NAMING.map(({ channel, toolName }) => [`${channel} ${toolName(entry)}`, entry] as const),
    );
  const byName = new Map(names);
  known.set(registry, byName);
  return byName;
}
