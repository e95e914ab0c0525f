/** What a plug-in can add to the pages. A part that its record lacks is a thing that it doesn't do. */
import type { ComponentType, ReactNode } from "react";
import type { PluginInfo } from "#service-api/plugins.ts";
import type { PluginPolicy } from "#service-client/app-config.tsx";
import type { ToolCallView } from "#transcript/tool-calls/readers.ts";

export interface PluginUi {
  id: string;
  /** Stands for the plug-in wherever it is listed. */
  Icon?: IconComponent;
  toolUi?: {
    presenters?: McpToolPresenter[];
    /** Draws every tool of one server. What it leaves out is drawn by the kind of the call. */
    serverPresenter?: McpServerPresenter;
    /** For calls that neither the tool's name nor its server tells. */
    sniffer?: ToolSniffer;
  };
  uiSlots?: {
    envRow?: EnvRow;
    referenceRows?: ReferenceRows;
    composerSlot?: ComposerSlot;
    composerShortcut?: ComposerShortcut;
    composerShortcuts?: ComposerShortcut[];
    conversationTail?: { Component: ComponentType<{ conversationId: string }> };
    /** Draws a message that the plug-in itself sent in the user's name. */
    userMessage?: { Component: ComponentType<{ content: unknown; defaultMessage: ReactNode }> };
    turnObserver?: { useTurnObserver(turn: ObservedTurn): void };
    eventObserver?: { useEventObserver(): PluginEventObserver };
  };
  appUi?: { Provider?: ComponentType<ClientProviderProps>; entries: PluginAppEntry[] };
  setupUi?: SetupUi;
  outputs?: OutputSource;
  fileUi?: { viewers: PluginFileViewer[] };
  artifactUri?: ArtifactUriHandler;
}

type IconComponent = ComponentType<{
  className?: string;
  strokeWidth?: number | string;
  "aria-hidden"?: boolean;
}>;
type ToolCallPart = ComponentType<{ view: ToolCallView }>;

export interface ToolPresenter {
  Icon: IconComponent;
  Body: ToolCallPart;
  /** One line. */
  Label: ToolCallPart;
  collapsible?: boolean;
  stayOpen?: boolean;
  /** Keeps its own card even when the call holds a sub-agent's work. */
  ownsCard?: boolean;
}

export interface McpToolPresenter {
  /** As agents see it, for example "orvek-monitor". */
  server: string;
  tool: string;
  Icon: IconComponent;
  Body: ToolCallPart;
  Label?: ComponentType<{ view: ToolCallView; entry: McpToolPresenter }>;
  collapsible?: boolean;
  stayOpen?: boolean;
  /** Whether the call draws something whose height only the page can tell. */
  visual?(view: ToolCallView): boolean;
  /** A call without a tool's name whose input holds a text in each of these is taken for one of this tool. */
  sniffFields?: string[];
  /** With their namespace: while the call runs, and afterwards. */
  labelKey: string;
  doneLabelKey: string;
}

export interface McpServerPresenter extends Partial<Omit<ToolPresenter, "Icon" | "ownsCard">> {
  server: string;
  Icon: IconComponent;
}

export interface ToolSniffer {
  match(view: ToolCallView): boolean;
  presenter: ToolPresenter;
}

export interface EnvRow {
  useRow(place: { conversationId: string; cwd: string }): ComponentType<{
    conversationId: string;
    cwd: string;
  }> | null;
}

export interface ReferenceRows {
  useRows(place: { conversationId: string }): {
    labelKey: string;
    rows: { id: string; title: string; url?: string; hint?: string }[];
  } | null;
}

export interface ComposerSlot {
  Component: ComponentType<{ conversationId?: string }>;
  /** "end" moves it, and all after it, to the right end of the bar. */
  align?: "end";
  useOnConversationCreated?(): ((conversationId: string) => void) | undefined;
}

/** Writes the command of a skill into the prompt. */
export interface ComposerShortcut {
  skill: string;
  labelKey: string;
  icon: IconComponent;
}

export interface ToolCallSummary {
  name?: string;
  title?: string;
  kind?: string;
  status?: string;
  rawInput?: unknown;
}

export interface ObservedTurn {
  conversationId: string;
  isProcessing: boolean;
  /** Those since the user's last message. */
  toolCalls: ToolCallSummary[];
  toWorkspaceRelative(path: string): string;
  /** Runs the function unless it already ran for this plug-in in this turn. */
  turnOnce(run: () => void): void;
  /** Both open only while the viewer shows nothing. */
  autoOpenApp(route: string): void;
  autoOpenFile(path: string): void;
}

export interface PluginEventObserver {
  onEvent(event: { name: string; payload: unknown }): void;
  onReconnect?(): void;
}

export interface ClientProviderProps {
  /** Address of the service; empty for the page's own. */
  baseUrl: string;
  host: {
    openApp(route: string, options?: { remount?: boolean }): void;
    openConversation?(id: string): void;
  };
  policy?: PluginPolicy;
  children: ReactNode;
}

/** One page of a plug-in, at /apps/<plug-in>/<id>. */
export interface PluginAppEntry {
  id: string;
  /** With its namespace. */
  titleKey: string;
  icon: IconComponent;
  Title?: ComponentType<{ title: string }>;
  showInMenu?: boolean;
  pinnedInMenu?: boolean;
  showAddInPanel?(): boolean;
  newConversationInput?: { placeholderKey: string };
  Component: ComponentType<PluginAppProps>;
}

export interface PluginAppProps {
  onOpenSetup(): void;
  onOpenPlugins(): void;
  /** The route's rest after the entry. */
  subPath: string;
  conversationId?: string;
  onAddToConversation(item: { id: string; label: string; text: string }): void;
  /** Inside a tab beside the conversation; the two below belong to the full page. */
  embedded?: true;
  topbar?: ReactNode;
  newConversationInput?: ReactNode;
}

export interface SetupUi {
  SetupDialog: ComponentType<SetupDialogProps>;
  Provider?: ComponentType<ClientProviderProps>;
}

export interface SetupDialogProps {
  /** Closed while there is none. */
  plugin: PluginInfo | null;
  name: string;
  description: string;
  icon: ReactNode;
  onOpenChange(open: boolean): void;
  onToggleEnabled(enabled: boolean): void;
}

export interface OutputSource {
  /** The workspace path of a file that the call has produced. */
  fileFromToolCall(call: ToolCallSummary): string | undefined;
}

export interface PluginFileViewer {
  /** Names of file kinds. */
  kinds: string[];
  Component: ComponentType<{ path: string; fileName: string }>;
}

export interface ArtifactUriHandler {
  pluginId: string;
  /** How the addresses begin, with the colon. */
  scheme: string;
  Icon: IconComponent;
  toRoute(uri: string): string | null;
}
